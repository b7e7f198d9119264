/*
 * Defines a versioned snapshot of running jobs and fleet seats, and the request by which an agent
 * waits for a peer or a message. Each row combines presence, liveness with the evidence for it,
 * claims, budget and blockers; the view adds its own status, completeness and totals. Snapshot
 * objects are strict and mark unknown facts with null, which must be written out. The wait request
 * is looser and drops unknown keys.
 */
import { z } from "zod";
import { OffsetTimestamp, trimmedText } from "../base/forms.ts";
import { PEER_WAIT_MAX_MS } from "../delegation/limits.ts";
import { ReadinessBlockerKind, ReadinessRecovery } from "./objective.ts";

export const LIVE_AGENTS_VIEW = "live-agents";
export const LIVE_AGENTS_VIEW_VERSION = 1;
/**
 * `as const` keeps the exact type "live-agents/1". The id and the view's `version` literal both
 * follow the version constant, so raising it makes the schema refuse snapshots of the older
 * version.
 */
export const LIVE_AGENTS_VIEW_ID = `${LIVE_AGENTS_VIEW}/${LIVE_AGENTS_VIEW_VERSION}` as const;
/**
 * This limit and the two below are checked, not applied: a list that is too long fails the parse,
 * so the producer must cut it first. With 40 claims held, a row lists at most 32 ids and still
 * gives `activeClaimCount` as 40.
 */
export const LIVE_AGENTS_ROW_LIMIT = 500;
export const LIVE_AGENT_CLAIM_LIMIT = 32;
export const LIVE_AGENT_BLOCKER_LIMIT = 16;

/**
 * Also used for `workspacePath`, so a path in a row is held to the same 1024 characters and may
 * not be empty.
 */
const LedgerId = z.string().min(1).max(1024);
const Label = z.string().min(1).max(64);
const Count = z.int().min(0);

/**
 * Separate from liveness: presence says where the subject is in its run, liveness whether it is
 * judged to be alive. The schema accepts any pairing of the two.
 */
export const LiveAgentPresence = z.enum(["idle", "queued", "active", "terminal"]);
export type LiveAgentPresence = z.infer<typeof LiveAgentPresence>;

export const LiveAgentLiveness = z.enum(["live", "dead", "stale", "unknown", "not_applicable"]);
export type LiveAgentLiveness = z.infer<typeof LiveAgentLiveness>;

/** What a judgement of liveness rests on. */
export const LiveEvidenceKind = z.enum([
  "seat_idle",
  "queued_unstarted",
  "source_contradiction",
  "conflicting_generation",
  "terminal_status",
  "feed_gap",
  "no_process_authority",
  "generation_mismatch",
  "supervision_lost",
  "runner_lease_expired",
  "generation_ended",
  "runner_lease",
  "supervised_generation",
]);
export type LiveEvidenceKind = z.infer<typeof LiveEvidenceKind>;

/**
 * The readiness kinds are spread in from their own enum, so a kind added there is accepted here
 * without an edit, and code that switches over blocker kinds has to handle it.
 */
export const LiveBlockerKind = z.enum([
  "approval_pending",
  "question_open",
  "claim_conflict",
  "supervision_lost",
  "replay_gap",
  "coordination_uncertain",
  ...ReadinessBlockerKind.options,
]);
export type LiveBlockerKind = z.infer<typeof LiveBlockerKind>;

export const LiveViewStatus = z.enum(["ready", "rebuilding", "failed", "missing"]);
export type LiveViewStatus = z.infer<typeof LiveViewStatus>;

export const LiveViewCompleteness = z.enum(["complete", "partial", "unknown"]);
export type LiveViewCompleteness = z.infer<typeof LiveViewCompleteness>;

/**
 * `recovery` may be absent but not null, unlike the unknown facts in a row, which are null and not
 * absent.
 */
export const LiveAgentBlocker = z.strictObject({
  kind: LiveBlockerKind,
  sourceId: LedgerId,
  recovery: ReadinessRecovery.optional(),
});
export type LiveAgentBlocker = z.infer<typeof LiveAgentBlocker>;

/**
 * A null `maxChildren` is distinct from 0, which is a valid number, so test for null and not for a
 * falsy value. The schema does not check that the millisecond figures add up.
 */
export const LiveAgentBudget = z.strictObject({
  poolMs: Count,
  reservedMs: Count,
  consumedMs: Count,
  remainingMs: Count,
  activeChildren: Count,
  maxChildren: Count.nullable(),
});
export type LiveAgentBudget = z.infer<typeof LiveAgentBudget>;

/** One executing job or one fleet seat. */
export const LiveAgentRow = z.strictObject({
  subjectKey: LedgerId,
  subjectKind: z.enum(["executing_job", "fleet_seat"]),
  agentId: LedgerId.nullable(),
  jobId: LedgerId.nullable(),
  taskId: LedgerId.nullable(),
  chatId: LedgerId.nullable(),
  rootJobId: LedgerId.nullable(),
  parentJobId: LedgerId.nullable(),
  workspacePath: LedgerId.nullable(),
  vendor: Label.nullable(),
  role: Label.nullable(),
  presence: LiveAgentPresence,
  liveness: LiveAgentLiveness,
  evidenceKind: LiveEvidenceKind,
  observedAt: OffsetTimestamp,
  nextTransitionAt: OffsetTimestamp.nullable(),
  sessionId: LedgerId.nullable(),
  sessionGeneration: z.int().min(1).nullable(),
  sessionLifecycle: Label.nullable(),
  sessionOwner: Label.nullable(),
  eventWatermark: Count.nullable(),
  contextFrameId: LedgerId.nullable(),
  contextTurnSeq: Count.nullable(),
  /** All claims held; `claimIds` may list fewer. */
  activeClaimCount: Count,
  claimIds: z.array(LedgerId).max(LIVE_AGENT_CLAIM_LIMIT),
  budget: LiveAgentBudget.nullable(),
  blockers: z.array(LiveAgentBlocker).max(LIVE_AGENT_BLOCKER_LIMIT),
  sourceRevision: Count,
  rowDigest: z.string().length(64),
});
export type LiveAgentRow = z.infer<typeof LiveAgentRow>;

/**
 * The counts use partial records because a full record over an enum would demand each of its keys;
 * here `{ active: 3 }` passes, and a reader should take a missing key as no entry given.
 * `counts.total` is not compared with the number of rows, which leaves room for a truncated list.
 */
export const LiveAgentsView = z.strictObject({
  view: z.literal(LIVE_AGENTS_VIEW),
  version: z.literal(LIVE_AGENTS_VIEW_VERSION),
  snapshotRevision: Count,
  capturedAt: OffsetTimestamp,
  status: LiveViewStatus,
  completeness: LiveViewCompleteness,
  truncated: z.boolean(),
  rows: z.array(LiveAgentRow).max(LIVE_AGENTS_ROW_LIMIT),
  counts: z.strictObject({
    total: Count,
    byPresence: z.partialRecord(LiveAgentPresence, Count),
    byLiveness: z.partialRecord(LiveAgentLiveness, Count),
  }),
});
export type LiveAgentsView = z.infer<typeof LiveAgentsView>;

/** What an agent waits for: a peer job in one of some states, or a message of some kind in its inbox. */
export const PeerWaitCondition = z.discriminatedUnion("kind", [
  z.object({
    kind: z.literal("peer_state"),
    jobId: trimmedText(128),
    states: z
      .array(z.enum(["working", "blocked", "done", "failed", "idle"]))
      .min(1)
      .max(5),
  }),
  z.object({ kind: z.literal("inbox_kind"), messageKind: z.enum(["answer", "review_verdict", "blocked"]) }),
]);
export type PeerWaitCondition = z.infer<typeof PeerWaitCondition>;

/**
 * A timeout of 0 is refused, so leaving the field out is the only way to state none. In a
 * "peer_state" condition an empty `states` list is refused too, since no state could ever meet it.
 */
export const PeerWaitRequest = z.object({
  condition: PeerWaitCondition,
  timeoutMs: z.int().min(1).max(PEER_WAIT_MAX_MS).optional(),
});
export type PeerWaitRequest = z.infer<typeof PeerWaitRequest>;
