import { z } from "zod";
import { DispatchJobStatus } from "./dispatch-job.ts";

const count = z.int().min(0);

export const ConsoleFrame = z.strictObject({ seq: z.int().positive(), data: z.string() });
export type ConsoleFrame = z.infer<typeof ConsoleFrame>;

/** A page of what a job's terminal shows. `available` is false when nothing was kept of it. */
export const JobConsole = z.strictObject({
  available: z.boolean(),
  jobStatus: DispatchJobStatus,
  frames: z.array(ConsoleFrame),
  firstSeq: z.int().positive().nullable(),
  lastSeq: count,
  /** Frames that were lost on the way or made room for newer ones. */
  dropped: count,
});
export type JobConsole = z.infer<typeof JobConsole>;
