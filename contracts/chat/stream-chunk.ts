import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

export const StreamChunkKind = z.enum([
  "output",
  "output.message",
  "user.message",
  "activity",
  "reasoning",
  "milestone",
  "gate",
  "checkout.stage",
]);
export type StreamChunkKind = z.infer<typeof StreamChunkKind>;

/** What a tool was called with and what it gave back, cut to a size that a card can show. */
export const ToolCallDetail = z.object({
  args: z.string().max(2049).optional(),
  argsTruncated: z.boolean().optional(),
  result: z.string().max(8193).optional(),
  resultTruncated: z.boolean().optional(),
});
export type ToolCallDetail = z.infer<typeof ToolCallDetail>;

/** Under this name ZOVA itself and the operator speak in a stream. */
export const CHAT_LANE = "zova-chat";

/** One record of a task's stream. `seq` grows strictly within the task. */
export const StreamChunk = z.strictObject({
  seq: z.int().positive(),
  kind: StreamChunkKind,
  content: z.string(),
  laneId: z.string(),
  runId: z.string().optional(),
  taskId: z.string(),
  timestamp: IsoTime.optional(),
  detail: ToolCallDetail.optional(),
});
export type StreamChunk = z.infer<typeof StreamChunk>;
