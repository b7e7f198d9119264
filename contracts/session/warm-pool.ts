/*
 * Describes a pool member as a record, and the answers to a claim and to a release as unions keyed
 * by outcome. A claim yields either a member with a raised generation or a refusal with a detail
 * text. A release yields either the member, kept warm, or a close with its reason. The close
 * reasons are built on the refusals, so a refusal can be passed on as a reason for closing. The
 * objects are strict: an unknown key fails the parse instead of being dropped.
 */
import { z } from "zod";
import { PrefixedDigest, UtcTimestamp } from "../base/forms.ts";
import { LaunchText } from "./launch.ts";

// Finished sessions that are kept for the next job with the same launch fingerprint.

export const WARM_POOL_TTL_MS = 5 * 60_000;

export const WarmMemberState = z.enum(["leased", "warm", "archived"]);
export type WarmMemberState = z.infer<typeof WarmMemberState>;

/**
 * These values have two users: the fresh outcome of a claim carries one as its refusal, and
 * WarmPoolCloseReason spreads them all. A value added here therefore becomes a valid close reason
 * too, and code that switches over either type has to handle it.
 */
export const WarmPoolRefusal = z.enum([
  "non_poolable",
  "pool_disabled",
  "fingerprint_mismatch",
  "member_unavailable",
  "member_expired",
  "runner_mismatch",
  "job_mismatch",
  "bearer_denied",
  "generation_replay",
  "capacity_full",
  "turn_live",
  "session_uncertain",
  "revision_moved",
]);
export type WarmPoolRefusal = z.infer<typeof WarmPoolRefusal>;

/**
 * Spreads the 13 refusals and adds four reasons that apply to closing alone, 17 in all. The added
 * names must not be used as a claim's refusal, since WarmPoolRefusal rejects them.
 */
export const WarmPoolCloseReason = z.enum([
  ...WarmPoolRefusal.options,
  "ttl_expired",
  "lease_turnover",
  "job_archived",
  "job_retired",
]);
export type WarmPoolCloseReason = z.infer<typeof WarmPoolCloseReason>;

/**
 * Nullable fields must still be present: a record that leaves out leaseJobId or archivedAt fails,
 * while an explicit null passes. Each field is checked by itself, so whoever builds the record
 * keeps state, leaseJobId and the archive fields in agreement. The generation starts at 1 and
 * grows with a claim, which is why a claimed outcome demands at least 2: the first claim of a new
 * member turns 1 into 2.
 */
export const WarmPoolMember = z.strictObject({
  id: LaunchText,
  sessionId: LaunchText,
  /** Grows by one with each claim. */
  generation: z.int().min(1),
  revisionId: LaunchText.nullable(),
  revisionEpoch: z.int().min(0),
  runnerLeaseHash: LaunchText,
  vendorId: LaunchText,
  fingerprint: PrefixedDigest,
  state: WarmMemberState,
  leaseJobId: LaunchText.nullable(),
  expiresAt: UtcTimestamp,
  closeRequestedAt: UtcTimestamp.nullable(),
  archivedAt: UtcTimestamp.nullable(),
  archiveReason: z.string().max(500).nullable(),
});
export type WarmPoolMember = z.infer<typeof WarmPoolMember>;

/** "fresh": nothing fitted, and the job launches a session of its own. */
export const WarmPoolClaim = z.discriminatedUnion("outcome", [
  z.strictObject({
    outcome: z.literal("claimed"),
    member: WarmPoolMember,
    priorJobId: LaunchText,
    generation: z.int().min(2),
  }),
  z.strictObject({
    outcome: z.literal("fresh"),
    refusal: WarmPoolRefusal,
    detail: z.string().min(1).max(1000),
  }),
]);
export type WarmPoolClaim = z.infer<typeof WarmPoolClaim>;

/**
 * A close may have a null memberId, so a caller must not assume that there is a member record to
 * archive. The warm outcome carries the whole member.
 */
export const WarmPoolRelease = z.discriminatedUnion("outcome", [
  z.strictObject({ outcome: z.literal("warm"), member: WarmPoolMember }),
  z.strictObject({ outcome: z.literal("close"), memberId: LaunchText.nullable(), reason: WarmPoolCloseReason }),
]);
export type WarmPoolRelease = z.infer<typeof WarmPoolRelease>;
