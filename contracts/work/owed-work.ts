/*
 * Defines the requests that create and change items of owed work, with the participants, blockers
 * and artifacts they carry. An item starts with an enqueue request; each later change spreads the
 * shared transition members, so it names the revision it expects and a retry key. Some changes
 * also carry a token, which renew and release require and which wait and close may omit. The map
 * at the end gathers the request schemas by verb, so a caller can pick the schema from the verb's
 * name.
 */
import { z } from "zod";
import { ByteBoundedSummary, PrefixedDigest } from "../base/forms.ts";

/**
 * Shorter than the ids of objective.ts, which may have 1024 characters: a task id of 300
 * characters passes there and is refused here.
 */
const Id = z.string().min(1).max(256);

export const OwedWorkState = z.enum(["queued", "picked_up", "waiting", "closed"]);
export type OwedWorkState = z.infer<typeof OwedWorkState>;

export const OwedWorkKind = z.enum(["follow_on", "review", "repair", "escalation"]);
export type OwedWorkKind = z.infer<typeof OwedWorkKind>;

export const OwedWorkCondition = z.enum([
  "owner_unavailable",
  "assignment_required",
  "artifact_unavailable",
  "capacity",
  "authority_required",
  "feedback_unavailable",
]);
export type OwedWorkCondition = z.infer<typeof OwedWorkCondition>;

export const WorkClosureReason = z.enum([
  "handed_off_to",
  "blocked_on",
  "denied",
  "canceled",
  "no_follow_on",
  "escalation",
  "superseded",
]);
export type WorkClosureReason = z.infer<typeof WorkClosureReason>;

/** Records that work can wait on. */
export const blockingRecordKinds = ["owed_item", "task", "job", "approval", "question", "review_assignment"] as const;

/**
 * A missing memberId is read as null, so after parsing there is one way to say that no member is
 * named.
 */
export const OwedWorkParticipant = z.strictObject({
  laneId: Id,
  role: Id,
  memberId: Id.nullable().default(null),
});
export type OwedWorkParticipant = z.infer<typeof OwedWorkParticipant>;

/**
 * The kinds of the two members don't overlap, so at most one can match. A condition with the id
 * "mood" fails both, the first by its kind and the second by its id, and is reported as one
 * invalid_union at the blocker.
 */
export const OwedWorkBlocker = z.union([
  z.strictObject({ kind: z.enum(blockingRecordKinds), id: Id }),
  z.strictObject({ kind: z.literal("condition"), id: OwedWorkCondition }),
]);
export type OwedWorkBlocker = z.infer<typeof OwedWorkBlocker>;

export const OwedWorkArtifact = z.strictObject({
  captureId: Id,
  artifactDigest: PrefixedDigest,
  sourceCommit: Id.nullable(),
  baseCommit: Id,
  criteriaDigest: PrefixedDigest,
});
export type OwedWorkArtifact = z.infer<typeof OwedWorkArtifact>;

/**
 * Leaving the list out gives an empty one, but null is refused. More than 20 references fail
 * instead of being cut.
 */
const EvidenceRefs = z.array(Id).max(20).default([]);

/** Looser than `WorkClosureDisposition`: a condition may carry any id, and the evidence may be left out. */
export const OwedWorkCloseDisposition = z.strictObject({
  reason: WorkClosureReason,
  target: z.strictObject({ kind: z.enum([...blockingRecordKinds, "condition", "decision"]), id: Id }).nullable(),
  summary: ByteBoundedSummary,
  evidenceRefs: EvidenceRefs,
});
export type OwedWorkCloseDisposition = z.infer<typeof OwedWorkCloseDisposition>;

/**
 * A new item has no revision yet, so this doesn't spread the transition members, and the strict
 * object refuses an expectedRevision. Both keys are required: dedupeKey and retryKey are separate
 * values, and neither stands in for the other.
 */
export const OwedWorkEnqueueRequest = z.strictObject({
  taskId: Id,
  receiver: OwedWorkParticipant,
  kind: OwedWorkKind,
  summary: ByteBoundedSummary,
  evidenceRefs: EvidenceRefs,
  dedupeKey: Id,
  retryKey: Id,
  artifact: OwedWorkArtifact.optional(),
  predecessorItemId: Id.optional(),
});
export type OwedWorkEnqueueRequest = z.infer<typeof OwedWorkEnqueueRequest>;

/** What every change of an existing item carries: the revision that it expects, and the key of its retries. */
const transition = { expectedRevision: z.int().min(1), retryKey: Id };

/**
 * Takes the transition members alone: a token sent with a pickup is an unknown key and is refused.
 */
export const OwedWorkPickupRequest = z.strictObject(transition);
export type OwedWorkPickupRequest = z.infer<typeof OwedWorkPickupRequest>;

export const OwedWorkRenewRequest = z.strictObject({ ...transition, token: Id });
export type OwedWorkRenewRequest = z.infer<typeof OwedWorkRenewRequest>;

/**
 * The delay is at most 900,000 ms, which is 15 minutes, and is 0 when left out.
 */
export const OwedWorkReleaseRequest = z.strictObject({
  ...transition,
  token: Id,
  reason: ByteBoundedSummary,
  delayMs: z.int().min(0).max(900_000).default(0),
});
export type OwedWorkReleaseRequest = z.infer<typeof OwedWorkReleaseRequest>;

export const OwedWorkWaitRequest = z.strictObject({
  ...transition,
  token: Id.optional(),
  blocker: OwedWorkBlocker,
  reason: ByteBoundedSummary,
});
export type OwedWorkWaitRequest = z.infer<typeof OwedWorkWaitRequest>;

/**
 * Both explanations are optional and independent, so a wake with nothing but the transition
 * members parses.
 */
export const OwedWorkWakeRequest = z.strictObject({
  ...transition,
  resolutionRef: Id.optional(),
  retryReason: ByteBoundedSummary.optional(),
});
export type OwedWorkWakeRequest = z.infer<typeof OwedWorkWakeRequest>;

/**
 * The successor is a whole enqueue request with a retryKey and dedupeKey of its own, apart from
 * the retryKey of the close that carries it.
 */
export const OwedWorkCloseRequest = z.strictObject({
  ...transition,
  token: Id.optional(),
  disposition: OwedWorkCloseDisposition,
  successor: OwedWorkEnqueueRequest.optional(),
});
export type OwedWorkCloseRequest = z.infer<typeof OwedWorkCloseRequest>;

/**
 * Unlike wait and close, this shape has no place for a token, not even an optional one.
 */
export const OwedWorkReaddressRequest = z.strictObject({
  ...transition,
  receiver: OwedWorkParticipant,
  reason: ByteBoundedSummary,
});
export type OwedWorkReaddressRequest = z.infer<typeof OwedWorkReaddressRequest>;

/** The request of each verb that changes the ledger. */
export const owedWorkRequests = {
  enqueue: OwedWorkEnqueueRequest,
  pickup: OwedWorkPickupRequest,
  renew: OwedWorkRenewRequest,
  release: OwedWorkReleaseRequest,
  wait: OwedWorkWaitRequest,
  wake: OwedWorkWakeRequest,
  close: OwedWorkCloseRequest,
  readdress: OwedWorkReaddressRequest,
} as const;
