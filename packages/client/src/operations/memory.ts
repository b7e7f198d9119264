import { MemoryNote } from "@zova/contracts/memory/memory-note";
import { z } from "zod";
import { operation } from "./operation.ts";

const anchors = z.array(z.string().trim().min(1).max(512)).max(32).default([]);

export const memoryOperations = {
  /** An agent's note lies in its own chat and is trusted at most halfway. */
  addMemoryNote: operation({
    method: "POST",
    path: "/api/memory/notes",
    access: "either",
    needs: "job",
    args: [],
    pick: "note",
    input: MemoryNote.pick({ kind: true, trust: true }).extend({
      text: z.string().trim().min(1).max(10_000),
      taskId: z.string().optional(),
      modules: anchors,
      symbols: anchors,
      topics: anchors,
      /** A label, such as "zova-quickstart"; agents are named from their token. */
      createdBy: z.string().min(1).max(100).optional(),
    }),
    answer: z.strictObject({ note: MemoryNote }),
  }),
  /** The task's own notes, then those of its chat; newest first, at most 20. */
  recallRelatedToTask: operation({
    method: "GET",
    path: "/api/tasks/:taskId/related-memory",
    access: "either",
    args: ["taskId"],
    pick: "notes",
    input: z.strictObject({ taskId: z.string() }),
    answer: z.strictObject({ notes: z.array(MemoryNote) }),
  }),
};
