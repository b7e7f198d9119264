import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

const clockTime = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/, "must be a time such as 07:30");

/** When a schedule falls due: at a time of this machine's day, on all days or on some (0 is Sunday), or after each period. */
export const ScheduleRule = z.discriminatedUnion("kind", [
  z.strictObject({
    kind: z.literal("daily"),
    at: clockTime,
    weekdays: z.array(z.int().min(0).max(6)).min(1).max(7).optional(),
  }),
  z.strictObject({ kind: z.literal("every"), minutes: z.int().min(15).max(10_080) }),
]);
export type ScheduleRule = z.infer<typeof ScheduleRule>;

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
