import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";
import { LoopIteration, LoopKind, LoopState, MaxIterations } from "./loop.ts";

/** One run of a step that repeats until its checks pass. */
export const LoopRun = z.strictObject({
  id: z.string(),
  taskId: z.string(),
  dispatchJobId: z.string(),
  kind: LoopKind,
  status: LoopState,
  iterations: z.int().min(0),
  budget: z.strictObject({ maxIterations: MaxIterations }),
  /** The latest iteration. */
  progress: LoopIteration.nullable(),
  stopReason: z.string().nullable(),
  startedAt: IsoTime,
});
export type LoopRun = z.infer<typeof LoopRun>;
