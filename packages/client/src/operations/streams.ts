import { StreamChunk, StreamChunkKind } from "@zova/contracts/chat/stream-chunk";
import { z } from "zod";
import { waitMs } from "./forms.ts";
import { operation } from "./operation.ts";

export const streamOperations = {
  /** Always ascending. A page shorter than `limit` means that there is nothing more now. */
  listStreamChunks: operation({
    method: "GET",
    path: "/api/streams",
    access: "either",
    args: [],
    pick: "chunks",
    input: z
      .strictObject({
        taskId: z.string().optional(),
        runId: z.string().optional(),
        afterSeq: z.int().min(0).default(0),
        limit: z.int().min(1).max(300).default(300),
        /** The newest chunks instead of the first ones. */
        latest: z.boolean().default(false),
        /** Wait this long for a first chunk when there is none. */
        waitMs,
      })
      .refine(
        (input) => (input.taskId === undefined) !== (input.runId === undefined),
        "Name a task or a run, not both.",
      ),
    answer: z.strictObject({ chunks: z.array(StreamChunk) }),
  }),
  /** Writes the chunk unless the key was used before; only the first caller gets `claimed`. */
  claimStreamChunk: operation({
    method: "POST",
    path: "/api/streams/claim",
    access: "either",
    needs: "lease",
    args: [],
    input: z.strictObject({
      taskId: z.string(),
      laneId: z.string().min(1).max(200),
      claimKey: z.string().min(1).max(200),
      kind: StreamChunkKind,
      content: z.string().min(1).max(65_536),
    }),
    answer: z.strictObject({ claimed: z.boolean() }),
  }),
};
