/*
 * Defines how a piece of work is closed: what is being closed, the reason, what the closure points
 * at, and the codes for closures that fail. The disposition joins an imported reason with the
 * target, a summary bounded in bytes and up to 20 evidence ids.
 */
import { z } from "zod";
import { ByteBoundedSummary } from "../base/forms.ts";
import { blockingRecordKinds, OwedWorkCondition, WorkClosureReason } from "./owed-work.ts";

/**
 * Shorter than the 1024 characters that checkout and finalization ids may have, so a longer id
 * from there fails here.
 */
const Id = z.string().min(1).max(256);

export const WorkClosureSubject = z.strictObject({ kind: z.enum(["task", "job", "owed_item"]), id: Id });
export type WorkClosureSubject = z.infer<typeof WorkClosureSubject>;

/**
 * A "condition" target takes its id from a fixed set, the other kinds take free ids. Null is a
 * value of its own: a disposition with no target must say null, not leave the key out.
 */
export const WorkClosureTarget = z.union([
  z.strictObject({ kind: z.enum([...blockingRecordKinds, "decision"]), id: Id }),
  z.strictObject({ kind: z.literal("condition"), id: OwedWorkCondition }),
  z.null(),
]);
export type WorkClosureTarget = z.infer<typeof WorkClosureTarget>;

/** How a job's share of the work ended. */
export const WorkClosureDisposition = z.strictObject({
  reason: WorkClosureReason,
  target: WorkClosureTarget,
  summary: ByteBoundedSummary,
  evidenceRefs: z.array(Id).max(20),
});
export type WorkClosureDisposition = z.infer<typeof WorkClosureDisposition>;

export const WorkClosureCode = z.enum([
  "work_closure_disposition_required",
  "work_closure_disposition_invalid",
  "work_closure_conflict",
  "work_closure_retry_divergence",
  "work_closure_not_found_or_forbidden",
  "work_closure_unresolved",
  "work_closure_successor_invalid",
  "work_closure_capacity",
  "work_closure_ship_required",
  "work_closure_target_unsupported",
]);
export type WorkClosureCode = z.infer<typeof WorkClosureCode>;
