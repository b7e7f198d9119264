import { z } from "zod";

// A job owner's long poll for changes of control.

export const CONTROL_WAIT_MAX_MS = 25_000;
export const CONTROL_WAIT_DEFAULT_MS = 10_000;
export const CONTROL_WAIT_MAX_JOBS = 64;

const count = z.int().min(0);

/** Read from a query string; leave parameters out rather than send them empty. */
export const ControlWaitQuery = z.object({
  jobIds: z
    .string()
    .default("")
    .transform((ids) => [...new Set(ids.split(",").filter((id) => id !== ""))])
    .pipe(z.array(z.string()).max(CONTROL_WAIT_MAX_JOBS)),
  topics: z.literal("queue").optional(),
  cursor: z.string().max(128).optional(),
  waitMs: z.coerce
    .number()
    .default(CONTROL_WAIT_DEFAULT_MS)
    .transform((ms) => Math.min(Math.max(Math.trunc(ms), 0), CONTROL_WAIT_MAX_MS)),
});
export type ControlWaitQuery = z.infer<typeof ControlWaitQuery>;

export const ControlWaitJob = z.object({
  jobId: z.string(),
  status: z.string(),
  interruptRequested: z.boolean(),
  steerPending: count,
  controlPending: count,
  controlGeneration: count,
});
export type ControlWaitJob = z.infer<typeof ControlWaitJob>;

export const ControlWaitResult = z.object({
  cursor: z.string().regex(/^v1\.[a-f0-9]{16}\.(?:0|[1-9]\d*)$/),
  woke: z.enum(["change", "timeout", "resync", "closed"]),
  waitedMs: z.number().min(0),
  jobs: z.array(ControlWaitJob),
  /** Asked for, but not the caller's. */
  notOwned: z.array(z.string()),
  queue: z.object({ queuedCount: count }).optional(),
});
export type ControlWaitResult = z.infer<typeof ControlWaitResult>;
