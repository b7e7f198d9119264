import { z } from "zod";
import { DispatchJobStatus } from "./dispatch-job.ts";

const ms = z.int().min(0);

/** The time that the descendants of a root job may use together, and who holds how much of it. */
export const DispatchBudget = z.strictObject({
  poolMs: ms,
  reservedMs: ms,
  consumedMs: ms,
  remainingMs: ms,
  children: z.array(
    z.strictObject({
      jobId: z.string(),
      vendor: z.string(),
      status: DispatchJobStatus,
      depth: z.int().min(1),
      reservedMs: ms,
      consumedMs: ms,
    }),
  ),
});
export type DispatchBudget = z.infer<typeof DispatchBudget>;
