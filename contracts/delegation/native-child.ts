/*
 * Describes the whole exchange about native children. A report carries observed facts, the answer
 * carries one state per decision, and a descendant record keeps the child's state together with
 * its grant, refusal, enforcement and end. The grant schema is nested in the descendant schema, so
 * its narrowing rules are checked again whenever a stored child is parsed. Signals, states and
 * reasons are closed lists, so a new value must be added here before any of these schemas accepts
 * it.
 */
import { z } from "zod";
import { addIssue, BareDigest, OffsetTimestamp, trimmedText } from "../base/forms.ts";
import { PROPAGATABLE_TOOLS } from "../tools/tiers.ts";
import { DELEGATION_CHILD_WALL_MAX_MS, DELEGATION_MAX_DEPTH } from "./limits.ts";
import { forbiddenAuthority } from "./manifest.ts";

// Sub-agents that a vendor's own tool starts inside a session: seen by the runner, judged by the brain.

export const NATIVE_CHILD_OBSERVED_KIND = "native_child_observed";
/**
 * Counted after trimming, so spaces around an id don't use up its length.
 */
export const NATIVE_CHILD_ID_MAX = 256;
export const NATIVE_TOOL_NAME_MAX = 128;
/**
 * A report needs at least one fact and is refused whole with a seventeenth, so a longer run of
 * facts has to be split over several reports.
 */
export const NATIVE_FACTS_PER_REPORT_MAX = 16;

export const NativeChildId = trimmedText(NATIVE_CHILD_ID_MAX);

export const NativeChildSignal = z.enum([
  "tool_started",
  "tool_completed",
  "tool_failed",
  "session_spawned",
  "session_ended",
]);
export type NativeChildSignal = z.infer<typeof NativeChildSignal>;

/**
 * The one place that says which signals end a child; "tool_started" and "session_spawned" don't. A
 * signal newly added to the enum counts as not terminal until it is named here.
 */
export function isTerminalNativeChildSignal(signal: NativeChildSignal): boolean {
  return signal === "tool_completed" || signal === "tool_failed" || signal === "session_ended";
}

/**
 * NativeDescendantSummary has one count for each of these states, so a new state needs a member
 * there as well.
 */
export const NativeChildState = z.enum(["observed", "adopted", "refused", "cancelled", "terminal"]);
export type NativeChildState = z.infer<typeof NativeChildState>;

/**
 * A closed list of codes. The free wording that may go with one belongs in a descendant's
 * refusalDetail.
 */
export const NativeChildRefusalReason = z.enum([
  "vendor_adoption_unproven",
  "signal_not_adoptable",
  "parent_cannot_delegate",
  "parent_terminal",
  "depth_exhausted",
  "children_full",
  "descendant_cap_spent",
  "budget_spent",
  "grant_not_subset",
  "reservation_contended",
]);
export type NativeChildRefusalReason = z.infer<typeof NativeChildRefusalReason>;

export const NativeChildEndReason = z.enum(["vendor_terminal", "parent_terminal", "root_terminal", "orphan_reclaimed"]);
export type NativeChildEndReason = z.infer<typeof NativeChildEndReason>;

/** "parent_turn_cancel": cancelling the parent's turn is the only way to stop the child. */
export const NativeChildEnforcement = z.enum(["parent_turn_cancel", "none"]);
export type NativeChildEnforcement = z.infer<typeof NativeChildEnforcement>;

/**
 * One fact about one child. `terminal` repeats what the signal already implies, and the refinement
 * below keeps the two from contradicting each other.
 */
export const NativeChildObservation = z
  .strictObject({
    kind: z.literal(NATIVE_CHILD_OBSERVED_KIND),
    vendorId: trimmedText(64),
    nativeChildId: NativeChildId,
    signal: NativeChildSignal,
    toolName: trimmedText(NATIVE_TOOL_NAME_MAX).optional(),
    observedAt: OffsetTimestamp,
    terminal: z.boolean(),
    detailDigest: BareDigest.optional(),
  })
  .superRefine(({ signal, terminal }, context) => {
    // Fails in both directions: "session_ended" with terminal false is refused, and so is
    // "tool_started" with terminal true. The issue is put on `terminal`, not on the signal.
    if (terminal !== isTerminalNativeChildSignal(signal)) {
      addIssue(context, ["terminal"], "`terminal` must agree with the signal's own terminality");
    }
  });
export type NativeChildObservation = z.infer<typeof NativeChildObservation>;

/** What the runner saw. */
export const NativeChildReport = z.strictObject({
  host: trimmedText(200),
  leaseToken: z.string().min(32).max(512),
  facts: z.array(NativeChildObservation).min(1).max(NATIVE_FACTS_PER_REPORT_MAX),
});
export type NativeChildReport = z.infer<typeof NativeChildReport>;

/** What an adopted child may do: read, within a share of its parent's time. */
export const NativeChildGrant = z.strictObject({
  version: z.literal(1),
  rootJobId: z.string().min(1).max(128),
  parentJobId: z.string().min(1).max(128),
  nativeChildId: NativeChildId,
  /** A job at the deepest level may still have children of its vendor's own. */
  depth: z
    .int()
    .min(1)
    .max(DELEGATION_MAX_DEPTH + 1),
  maxDepth: z.int().min(1).max(DELEGATION_MAX_DEPTH),
  workspacePath: z.string().min(1).max(4096),
  budget: z.strictObject({ maxWallMs: z.int().min(1).max(DELEGATION_CHILD_WALL_MAX_MS) }),
  deadlineAt: OffsetTimestamp,
  authority: z.literal("work"),
  forbiddenAuthority,
  canDelegate: z.literal(false),
  fileAuthority: z.literal("read"),
  propagatedTools: z.array(z.enum(PROPAGATABLE_TOOLS)).max(PROPAGATABLE_TOOLS.length),
  narrowingAttested: z.literal(true),
});
export type NativeChildGrant = z.infer<typeof NativeChildGrant>;

/**
 * Not trimmed, unlike the ids made with `trimmedText`: a text of spaces alone passes here.
 */
const text = z.string().min(1);
/**
 * Zero is allowed, unlike in the grant, where the wall budget starts at 1.
 */
const count = z.int().min(0);

/**
 * The record of one child over its whole life. Nullable members must still be present, as null,
 * because a strict object without optional members refuses a missing key. The schema doesn't tie
 * them to `state`: it won't notice a refused child without a reason. Times are plain strings here,
 * whereas an observation's time must be an OffsetTimestamp.
 */
export const NativeDescendant = z.strictObject({
  id: text,
  parentJobId: text,
  rootJobId: text,
  nativeChildId: NativeChildId,
  vendorId: z.string(),
  toolName: z.string().nullable(),
  state: NativeChildState,
  depth: count,
  grant: NativeChildGrant.nullable(),
  grantDigest: z.string().nullable(),
  reservedMs: count,
  consumedMs: count,
  refusalReason: NativeChildRefusalReason.nullable(),
  refusalDetail: z.string().nullable(),
  enforcement: NativeChildEnforcement.nullable(),
  enforcementDetail: z.string().nullable(),
  /** The control request that acted on the child. */
  controlIntentId: z.string().nullable(),
  observationDigest: z.string(),
  observedAt: z.string(),
  adoptedAt: z.string().nullable(),
  cancelledAt: z.string().nullable(),
  endedAt: z.string().nullable(),
  endedReason: NativeChildEndReason.nullable(),
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type NativeDescendant = z.infer<typeof NativeDescendant>;

/**
 * Five counts by state and two sums of milliseconds. Nothing here compares them with the list of
 * descendants they accompany.
 */
export const NativeDescendantSummary = z.strictObject({
  observed: count,
  adopted: count,
  refused: count,
  cancelled: count,
  terminal: count,
  reservedMs: count,
  consumedMs: count,
});
export type NativeDescendantSummary = z.infer<typeof NativeDescendantSummary>;

/**
 * What became of one reported child. A null refusalReason or grantDigest is written out, never
 * left out.
 */
export const NativeChildDecision = z.strictObject({
  nativeChildId: NativeChildId,
  state: NativeChildState,
  /** The report moved the child's state. */
  advanced: z.boolean(),
  refusalReason: NativeChildRefusalReason.nullable(),
  grantDigest: z.string().nullable(),
});
export type NativeChildDecision = z.infer<typeof NativeChildDecision>;

/**
 * `decisions` has no limit of its own and may be empty. Whoever reads it should match a decision
 * to its fact by nativeChildId, as the schema promises no order or equal length.
 */
export const NativeChildReportAnswer = z.strictObject({
  jobId: text,
  nativeDescendantsIssued: count,
  decisions: z.array(NativeChildDecision),
});
export type NativeChildReportAnswer = z.infer<typeof NativeChildReportAnswer>;

/** All native children of one job. */
export const GovernedDescendants = z.strictObject({
  jobId: text,
  rootJobId: text,
  nativeDescendantsIssued: count,
  enforcement: NativeChildEnforcement,
  enforcementDetail: z.string(),
  /** The vendor's adoption of native children is proven for this job. */
  adoptionProven: z.boolean(),
  summary: NativeDescendantSummary,
  descendants: z.array(NativeDescendant),
  truncated: z.boolean(),
});
export type GovernedDescendants = z.infer<typeof GovernedDescendants>;
