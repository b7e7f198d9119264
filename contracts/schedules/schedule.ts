import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

/** A standing instruction to start a mission whenever an occurrence falls due. */
export const Schedule = z.strictObject({
  id: z.string(),
  title: z.string(),
  objective: z.string(),
  workspacePath: z.string(),
  vendor: z.string(),
  model: z.string().optional(),
  effort: z.string().optional(),
  status: z.enum(["active", "paused"]),
  maxWallMs: z.int().positive(),
  maxDescendantWallMs: z.int().positive(),
  nextDueAt: IsoTime.optional(),
  /** How the newest finished occurrence ended. */
  lastStatus: z.enum(["done", "failed"]).optional(),
  createdAt: IsoTime,
});
export type Schedule = z.infer<typeof Schedule>;

/** One due occurrence, handed to one desktop. */
export const ScheduleClaim = z.strictObject({ schedule: Schedule, occurrence: z.strictObject({ id: z.string() }) });
export type ScheduleClaim = z.infer<typeof ScheduleClaim>;
