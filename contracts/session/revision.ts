/*
 * Defines the schemas and limits for branching a session's event history, continuing from a branch
 * and pruning old events. Records, requests and results draw on the small field schemas at the
 * top, so a change to one of those moves the bounds wherever it is used. Objects are strict: an
 * unknown key is refused, a nullable field must be present even when it is null, and only an
 * optional or defaulted one may be left out.
 */
import { z } from "zod";
import { BareDigest, hasControlCharacter, UtcTimestamp } from "../base/forms.ts";

export const SEED_COVERAGE_EVENT_LIMIT = 512;
/**
 * Counted in UTF-16 code units, as string length is, not in bytes.
 */
export const CONTINUATION_SEED_LIMIT = 262_144;
export const RETENTION_DAYS_MAX = 3650;

const Id = z.string().min(1).max(256);
/** Events of a session are numbered from 1. */
const Cursor = z.int().min(1);
/**
 * Unlike a cursor, an epoch may be 0, so a test for a missing epoch must not rely on truthiness.
 */
const Epoch = z.int().min(0);
const Path = z.string().max(4096);
/**
 * Starts at 1, so a prune record cannot carry the 0 days that RetentionPolicy accepts when
 * retention is disabled.
 */
const RetentionDays = z.int().min(1).max(RETENTION_DAYS_MAX);

/**
 * The + in the pattern refuses an empty key, and the anchors make it cover the whole key:
 * "job:1-a" passes, "a.b" does not.
 */
export const RetryKey = z
  .string()
  .max(200)
  .regex(/^[A-Za-z0-9:_-]+$/);

/** A label that is not normalised is refused rather than changed. */
export const RevisionLabel = z
  .string()
  .max(256)
  .refine(
    (label) => label.normalize("NFC") === label && !hasControlCharacter(label),
    "label must use NFC Unicode without control characters",
  );

/** "native" resumes the vendor's own session, "approximate" feeds the recorded events to a fresh one. */
export const ReplayMode = z.enum(["approximate", "native"]);
export type ReplayMode = z.infer<typeof ReplayMode>;

/**
 * Both cursors are at least 1 even when events is 0, so a coverage without events still needs two
 * valid positions.
 */
export const SeedCoverage = z.strictObject({
  fromCursor: Cursor,
  toCursor: Cursor,
  events: z.int().min(0).max(SEED_COVERAGE_EVENT_LIMIT),
  truncated: z.boolean(),
  horizon: Cursor.nullable(),
});
export type SeedCoverage = z.infer<typeof SeedCoverage>;

export const SessionRevision = z.strictObject({
  id: Id,
  sessionId: Id,
  vendorId: Id,
  createdBy: Id,
  kind: z.enum(["fork", "rewind"]),
  state: z.enum(["open", "archived"]),
  parentRevisionId: Id.nullable(),
  anchorCursor: Cursor,
  anchorGeneration: z.int().min(1),
  anchorSnapshotDigest: BareDigest,
  anchorRecordDigest: BareDigest,
  anchorVendorSessionId: Id.nullable(),
  sourceJobId: Id.nullable(),
  workspacePath: Path.nullable(),
  executionPath: Path.nullable(),
  label: RevisionLabel.nullable(),
  createdAt: UtcTimestamp,
  active: z.boolean(),
});
export type SessionRevision = z.infer<typeof SessionRevision>;

/**
 * States are free text of up to 64 characters here, not the enum of SessionRevision, so parsing
 * does not prove that a state is "open" or "archived".
 */
export const RevisionTransition = z.strictObject({
  id: Id,
  revisionId: Id,
  sessionId: Id,
  verb: z.enum(["activate", "archive", "restore", "deactivate"]),
  fromState: z.string().max(64).nullable(),
  toState: z.string().max(64).nullable(),
  fromEpoch: Epoch.nullable(),
  toEpoch: Epoch.nullable(),
  createdAt: UtcTimestamp,
});
export type RevisionTransition = z.infer<typeof RevisionTransition>;

export const SessionContinuation = z.strictObject({
  sessionId: Id,
  revisionId: Id,
  jobId: Id,
  generation: z.int().min(1),
  replay: ReplayMode,
  seedDigest: BareDigest,
  seedCoverage: SeedCoverage,
  createdAt: UtcTimestamp,
});
export type SessionContinuation = z.infer<typeof SessionContinuation>;

/**
 * The literal refuses "native", although SessionContinuation accepts both modes.
 */
export const ContinuationSeed = z.strictObject({
  revisionId: Id,
  replay: z.literal("approximate"),
  text: z.string().max(CONTINUATION_SEED_LIMIT),
  digest: BareDigest,
  coverage: SeedCoverage,
});
export type ContinuationSeed = z.infer<typeof ContinuationSeed>;

/**
 * The comparison binds tighter than the equality, so the rule reads enabled === (days > 0). With
 * 30 days and enabled false, false === true fails and the issue is reported at enabled; 0 days
 * with false passes.
 */
export const RetentionPolicy = z
  .strictObject({ days: z.int().min(0).max(RETENTION_DAYS_MAX), enabled: z.boolean() })
  .refine(({ days, enabled }) => enabled === days > 0, {
    path: ["enabled"],
    error: "retention is enabled exactly when days is positive",
  });
export type RetentionPolicy = z.infer<typeof RetentionPolicy>;

export const RetentionPruneRecord = z.strictObject({
  version: z.literal(1),
  policyDays: RetentionDays,
  eventCount: z.int().min(1),
  prunedAt: UtcTimestamp,
});
export type RetentionPruneRecord = z.infer<typeof RetentionPruneRecord>;

export const RetentionPruneStatus = z.strictObject({
  prunedThroughCursor: Cursor,
  pinnedSnapshotWatermarks: z.array(Cursor).max(2048),
  policyDays: RetentionDays.nullable(),
  metadataStatus: z.enum(["verified", "missing", "malformed"]),
  lastPrunedAt: UtcTimestamp,
});
export type RetentionPruneStatus = z.infer<typeof RetentionPruneStatus>;

export const SessionForkRequest = z.strictObject({
  at: Cursor.optional(),
  label: RevisionLabel.optional(),
  retryKey: RetryKey,
});
export type SessionForkRequest = z.infer<typeof SessionForkRequest>;

export const SessionRewindRequest = z.strictObject({
  to: Cursor,
  label: RevisionLabel.optional(),
  retryKey: RetryKey,
  expectedEpoch: Epoch,
});
export type SessionRewindRequest = z.infer<typeof SessionRewindRequest>;

export const RevisionEpochRequest = z.strictObject({ retryKey: RetryKey, expectedEpoch: Epoch });
export type RevisionEpochRequest = z.infer<typeof RevisionEpochRequest>;

export const RevisionRetryRequest = z.strictObject({ retryKey: RetryKey });
export type RevisionRetryRequest = z.infer<typeof RevisionRetryRequest>;

/**
 * A missing replay becomes "approximate" during parsing, while null is refused. The inferred type
 * is the parsed form, so replay is always set in it.
 */
export const SessionContinueRequest = z.strictObject({
  brief: z.string().min(1).max(65_536),
  retryKey: RetryKey,
  replay: ReplayMode.default("approximate"),
});
export type SessionContinueRequest = z.infer<typeof SessionContinueRequest>;

export const SessionContinueResult = z.strictObject({
  jobId: z.string().min(1),
  replayed: z.boolean(),
  replay: ReplayMode,
});
export type SessionContinueResult = z.infer<typeof SessionContinueResult>;

/**
 * A closed set: a code that is not listed fails to parse, so a new one has to be added here before
 * this schema accepts it.
 */
export const RevisionErrorCode = z.enum([
  "revision.session_not_supervised",
  "revision.session_live",
  "revision.anchor_out_of_range",
  "revision.anchor_mid_turn",
  "revision.anchor_below_horizon",
  "revision.anchor_not_on_active_branch",
  "revision.anchor_not_earlier",
  "revision.not_open",
  "revision.active_cannot_archive",
  "revision.not_active",
  "revision.foreign_revision",
  "revision.activation_conflict",
  "revision.activation_moved",
  "revision.branch_head_mismatch",
  "revision.retry_divergence",
  "revision.continuation_in_flight",
  "revision.native_unproven",
  "revision.seed_pruned",
  "revision.retention_policy_unreadable",
]);
export type RevisionErrorCode = z.infer<typeof RevisionErrorCode>;
