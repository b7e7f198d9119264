/*
 * Gives the shapes with which jobs claim coordinates, learn whose claims block or touch theirs,
 * publish findings and see the state of a mission. Claims and findings that come in are strict and
 * run their coordinates through ClaimCoordinate; answers about another job's claim share heldClaim
 * and check a coordinate's length only. List bounds refuse a longer list instead of cutting it, so
 * whoever builds an answer must shorten it first.
 */
import { z } from "zod";
import { OffsetTimestamp, trimmedText } from "../base/forms.ts";
import { MemoryNoteKind } from "../memory/note-kind.ts";
import { CrewRole } from "../roles/crew-role.ts";
import { ClaimCoordinate, CoordinateKind } from "./coordinate.ts";
import { PeerAddress, PeerCitations, PeerId } from "./message.ts";

/**
 * Half an hour, 1,800,000 ms. CoordinationClaim doesn't compare createdAt with expiresAt, so a
 * claim with another lifetime still parses.
 */
export const CLAIM_LIFETIME_MS = 30 * 60_000;

const Vendor = z.string().min(1).max(64);
const Name = z.string().min(1).max(64);
/** A coordinate in an answer, which was checked when it was claimed. */
const Coordinate = z.string().min(1).max(320);
const Count = z.int().min(0);

export const ClaimIntent = z.enum(["edit", "review", "investigate"]);
export type ClaimIntent = z.infer<typeof ClaimIntent>;

/**
 * Unknown keys are refused, not dropped. ClaimResult holds these claims whole, so one granted
 * claim with a coordinate such as "/lib" makes the entire result fail to parse.
 */
export const CoordinationClaim = z.strictObject({
  version: z.literal(1),
  id: PeerId,
  chatId: PeerId,
  missionId: PeerId,
  jobId: PeerId,
  workspacePath: z.string().min(1).max(1024),
  coordinateKind: CoordinateKind,
  coordinate: ClaimCoordinate,
  intent: ClaimIntent,
  role: CrewRole,
  vendor: Vendor,
  createdAt: OffsetTimestamp,
  expiresAt: OffsetTimestamp,
  releasedAt: OffsetTimestamp.optional(),
});
export type CoordinationClaim = z.infer<typeof CoordinationClaim>;

/**
 * A plain object of members, not a schema, so that it can be spread into ClaimConflict,
 * ClaimDependencyWarning and ClaimOverlap. A change here changes all three.
 */
const heldClaim = {
  coordinateKind: CoordinateKind,
  coordinate: Coordinate,
  heldByJobId: PeerId,
  heldByRole: CrewRole,
  heldByVendor: Vendor,
  heldByName: Name.optional(),
  expiresAt: OffsetTimestamp,
};

/** Another job's claim that blocks a request. */
export const ClaimConflict = z.object({
  ...heldClaim,
  /** What the requester asked for, where it differs. */
  requestedCoordinate: Coordinate.optional(),
});
export type ClaimConflict = z.infer<typeof ClaimConflict>;

/** Another job's claim on neighbouring code. */
export const ClaimDependencyWarning = z.object({
  ...heldClaim,
  class: z.literal("dependency"),
  requestedCoordinate: Coordinate,
  /** The coordinate through which the two claims touch. */
  neighbour: Coordinate,
});
export type ClaimDependencyWarning = z.infer<typeof ClaimDependencyWarning>;

/**
 * `neighbours` is required whatever the status, so an "unavailable" coverage must still give a
 * number, which may be 0. Nothing ties `reason` to `status`: "truncated" without a reason parses.
 */
export const ClaimDependencyCoverage = z.object({
  status: z.enum(["covered", "unavailable", "truncated"]),
  reason: z
    .enum([
      "graph-unavailable",
      "no-file-coordinates",
      "neighbour-cap",
      "claim-scan-cap",
      "no-partition",
      "empty-radius",
    ])
    .optional(),
  neighbours: Count,
  depth: Count.optional(),
});
export type ClaimDependencyCoverage = z.infer<typeof ClaimDependencyCoverage>;

/**
 * A result without dependencyWarnings parses to an empty list, but a missing dependencyCoverage
 * stays undefined. A reader must look at the coverage to tell "no warnings found" from "nothing
 * said about the search".
 */
export const ClaimResult = z.object({
  granted: z.array(CoordinationClaim).max(64),
  conflicts: z.array(ClaimConflict).max(64),
  dependencyWarnings: z.array(ClaimDependencyWarning).max(64).default([]),
  dependencyCoverage: ClaimDependencyCoverage.optional(),
});
export type ClaimResult = z.infer<typeof ClaimResult>;

export const ClaimOverlap = z.object({
  ...heldClaim,
  class: z.enum(["same-kind", "dependency"]),
  anchor: z.string().min(1).max(512),
});
export type ClaimOverlap = z.infer<typeof ClaimOverlap>;

/**
 * Unlike in ClaimResult, the coverage is required here, so an empty `items` always comes with its
 * status.
 */
export const ClaimOverlapView = z.object({
  items: z.array(ClaimOverlap).max(64),
  coverage: ClaimDependencyCoverage,
});
export type ClaimOverlapView = z.infer<typeof ClaimOverlapView>;

/**
 * A finding without `to` goes to the crew, and one without coordinates gets an empty list. `text`
 * may hold 4000 characters but `body` only 2000, so a text of 3000 can't simply be copied into the
 * body.
 */
export const FindingPublication = z.strictObject({
  text: trimmedText(4000),
  kind: MemoryNoteKind,
  coordinates: z.array(ClaimCoordinate).max(32).default([]),
  to: PeerAddress.default({ kind: "crew" }),
  subject: trimmedText(120),
  body: trimmedText(2000).optional(),
  outcome: z.enum(["worked", "abandoned", "superseded", "unknown"]).optional(),
  contradictsNoteId: z.string().min(1).max(128).optional(),
});
export type FindingPublication = z.infer<typeof FindingPublication>;

/** The memory note and the peer message that were made from a finding. */
export const FindingPublicationResult = z.object({
  noteId: PeerId,
  messageId: PeerId,
  citations: PeerCitations.optional(),
  contradictsNoteId: PeerId.optional(),
});
export type FindingPublicationResult = z.infer<typeof FindingPublicationResult>;

/**
 * `score` may be left out as a whole, but once present it needs every member, `truncated`
 * included. openConflicts is filled with an empty list when absent, so readers can loop over it
 * without a check.
 */
export const CoordinationSnapshot = z.object({
  version: z.literal(1),
  chatId: PeerId,
  missionId: PeerId,
  participants: z
    .array(
      z.object({
        jobId: PeerId,
        vendor: Vendor,
        role: CrewRole,
        name: Name.optional(),
        status: z.string().min(1).max(32),
        claimedPaths: Count,
        unreadMessages: Count,
      }),
    )
    .max(32),
  openConflicts: z.array(ClaimConflict).max(64).default([]),
  messageCount: Count,
  score: z
    .object({
      claimsTaken: Count,
      claimsActive: Count,
      claimsRefused: Count,
      findingsPublished: Count,
      findingsWithNoteLink: Count,
      findingDeliveries: Count,
      truncated: z.boolean(),
    })
    .optional(),
});
export type CoordinationSnapshot = z.infer<typeof CoordinationSnapshot>;
