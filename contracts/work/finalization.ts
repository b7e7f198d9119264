/*
 * Defines the record that settles a task's work as landed or abandoned, the request to abandon it,
 * the state shown to readers and the refusals. The record has one flat shape for both outcomes, so
 * rules across its fields decide which facts each outcome must carry and which must be null. A
 * later binding can supersede a record, which is noted on the record itself. Checkout's disclosure
 * and teardown schemas are reused, so a change to them changes what parses here.
 */
import { z } from "zod";
import { addIssue, BareDigest, OffsetTimestamp } from "../base/forms.ts";
import { TeardownState, WorkspaceDisclosure } from "./checkout.ts";

/**
 * A longer history fails the parse; it is not cut. Whoever builds the state must take at most this
 * many entries.
 */
export const FINALIZATION_HISTORY_LIMIT = 100;

const Id = z.string().min(1).max(1024);
/**
 * Free text up to 256 characters. Only `expectLandedHead` in the request is stricter: 40 to 64
 * lower-case hex digits, so a shortened commit id is refused there.
 */
const Commit = z.string().min(1).max(256);
const Generation = z.int().min(1);
const Count = z.int().min(0);

export const FinalizationState = z.enum(["landed", "abandoned"]);
export type FinalizationState = z.infer<typeof FinalizationState>;

/** When a prerequisite counts as met: once its task is done, or only once it is finalized. */
export const DependencySatisfactionPolicy = z.enum(["task_done_v1", "finalized_v1"]);
export type DependencySatisfactionPolicy = z.infer<typeof DependencySatisfactionPolicy>;

/**
 * Compares with null only, so undefined would count as set. That holds up because the fields
 * tested are nullable but not optional, and a missing key is already an error.
 */
const isNull = (fact: unknown) => fact === null;
const isSet = (fact: unknown) => fact !== null;

export const TaskFinalization = z
  .strictObject({
    id: Id,
    taskId: Id,
    decidedByPrincipalId: Id,
    state: FinalizationState,
    policyVersion: z.literal(1),
    checkoutId: Id.nullable(),
    checkoutGeneration: Generation.nullable(),
    approvalId: Id.nullable(),
    justificationDecisionId: Id.nullable(),
    supersededByBindingId: Id.nullable(),
    artifactDigest: BareDigest.nullable(),
    verifiedWorktreeHead: Commit.nullable(),
    mergeCommit: Commit.nullable(),
    disclosure: WorkspaceDisclosure.nullable(),
    recordDigest: BareDigest,
    createdAt: OffsetTimestamp,
    supersededAt: OffsetTimestamp.nullable(),
  })
  .superRefine((record, context) => {
    const { checkoutId, checkoutGeneration, approvalId, artifactDigest, disclosure, justificationDecisionId } = record;
    // True when exactly one of the two is null. An id with a null generation gives false !== true
    // and is refused; a generation alone fails likewise, since neither identifies a checkout state
    // without the other.
    if (isNull(checkoutId) !== isNull(checkoutGeneration)) {
      addIssue(context, ["checkoutId"], "checkout coordinates are both present or both absent");
    }
    // Landing needs an approval and an artifact digest, and must have no disclosure or decision.
    // The worktree head, merge commit and checkout coordinates are left out of this test, so a
    // landed record may hold null in them.
    const carriesMergeEvidenceOnly =
      [approvalId, artifactDigest].every(isSet) && [disclosure, justificationDecisionId].every(isNull);
    if (record.state === "landed" && !carriesMergeEvidenceOnly) {
      addIssue(context, ["state"], "landed finalization carries merge evidence only");
    }
    // The reverse of landing, and stricter: checkout coordinates are required, and the head and
    // merge commit must be null along with the approval and digest. An abandoned record that names
    // a merge commit is therefore refused.
    const carriesDecisionOnly =
      [checkoutId, checkoutGeneration, disclosure, justificationDecisionId].every(isSet) &&
      [approvalId, artifactDigest, record.verifiedWorktreeHead, record.mergeCommit].every(isNull);
    if (record.state === "abandoned" && !carriesDecisionOnly) {
      addIssue(context, ["state"], "abandoned finalization carries decision and disclosure only");
    }
    // Holds for both outcomes: the time and the superseding binding are either both null, for a
    // record still in force, or both set.
    if (isNull(record.supersededAt) !== isNull(record.supersededByBindingId)) {
      addIssue(context, ["supersededAt"], "supersession fields are one write-once fact");
    }
  });
export type TaskFinalization = z.infer<typeof TaskFinalization>;

/** Abandons a task's work. What the working tree still holds must be acknowledged as it stands. */
export const FinalizationRequest = z.strictObject({
  justificationDecisionId: Id,
  expectedCheckoutGeneration: Generation.nullable(),
  acknowledgeDisclosure: WorkspaceDisclosure,
  expectLandedHead: z
    .string()
    .regex(/^[a-f0-9]{40,64}$/)
    .optional(),
});
export type FinalizationRequest = z.infer<typeof FinalizationRequest>;

/**
 * `active` and the history entries go through the full `TaskFinalization` rules, so one
 * inconsistent old record fails the whole state. Inside `teardown` each key must be present, with
 * null for an unknown fact, whereas the checkout record lets such fields be absent.
 */
export const TaskFinalizationState = z.strictObject({
  taskId: Id,
  active: TaskFinalization.nullable(),
  history: z.array(TaskFinalization).max(FINALIZATION_HISTORY_LIMIT),
  lastAcknowledgedDisclosure: WorkspaceDisclosure.nullable(),
  teardown: z
    .strictObject({
      status: TeardownState,
      attemptId: Id.nullable(),
      generation: Generation.nullable(),
      occurredAt: OffsetTimestamp.nullable(),
      commandCount: Count.nullable(),
      problemCount: Count.nullable(),
      errorCode: z.string().min(1).max(128).nullable(),
    })
    .nullable(),
});
export type TaskFinalizationState = z.infer<typeof TaskFinalizationState>;

export const FinalizationRefusalCode = z.enum([
  "finalization.conflict",
  "finalization.owner_active",
  "finalization.dirty_acknowledgement_required",
  "finalization.stale_revision",
  "finalization.evidence_missing",
  "finalization.already_superseded",
  "finalization.no_workspace",
  "finalization.teardown_in_progress",
  "finalization.merge_pending",
]);
export type FinalizationRefusalCode = z.infer<typeof FinalizationRefusalCode>;

export const FinalizationRecovery = z.enum([
  "refresh_finalization_state",
  "wait_for_owner_terminal",
  "acknowledge_current_disclosure",
  "refresh_review_and_merge",
  "refresh_checkout_binding",
  "create_workspace_task",
  "retry_teardown",
  "wait_for_merge_finalization",
]);
export type FinalizationRecovery = z.infer<typeof FinalizationRecovery>;

/**
 * No rule ties `retryable` to the code here, unlike `CheckoutRefusal`, so the producer decides it.
 * `inspectedDisclosure` may be left out but not null.
 */
export const FinalizationRefusal = z.strictObject({
  code: FinalizationRefusalCode,
  retryable: z.boolean(),
  message: z.string().min(1).max(1024),
  recovery: FinalizationRecovery,
  inspectedDisclosure: WorkspaceDisclosure.optional(),
});
export type FinalizationRefusal = z.infer<typeof FinalizationRefusal>;
