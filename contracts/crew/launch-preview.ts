/*
 * Describes a crew before it is launched: its seats and their proofs, where the plan came from,
 * its shape, budget and consent. The plain object schema checks each field, and crewLaunchBlockers
 * derives from the seats, topology and refusals what stands in the way of a start. The exported
 * preview schema calls that function, so a preview can't claim to be startable while a blocker
 * remains. The evaluation of an automatic plan shares its fields with the preview's origin.
 */
import { z } from "zod";
import { addIssue, BareDigest, valuesAreUnique } from "../base/forms.ts";
import { AGENT_POSTURES, PostureId } from "../tools/posture-registry.ts";

export const CREW_LAUNCH_MAX_SEATS = 64;
/**
 * Limits each list of reasons, refusals, omissions, gaps and required consents, not their sum.
 */
export const CREW_LAUNCH_MAX_ENTRIES = 256;

const shortText = z.string().min(1).max(256);
const longText = z.string().min(1).max(512);
const count = z.int().min(0);
const shortTexts = z.array(shortText).max(CREW_LAUNCH_MAX_ENTRIES);
const longTexts = z.array(longText).max(CREW_LAUNCH_MAX_ENTRIES);

/**
 * Only "proven" lets a seat start. "missing" and "unknown" both block, and the word itself becomes
 * part of the blocker's code.
 */
export const CrewLaunchProof = z.enum(["proven", "missing", "unknown"]);
export type CrewLaunchProof = z.infer<typeof CrewLaunchProof>;

/**
 * A posture is named by id and version together, and the version must equal the registry's current
 * one. After a registry entry moves from 1 to 2, a preview that still says 1 is refused.
 */
const RegisteredPosture = z
  .strictObject({ id: PostureId, version: z.int().min(1) })
  .superRefine(({ id, version }, context) => {
    if (AGENT_POSTURES[id].version !== version) {
      addIssue(context, ["version"], "posture version is not in the registry");
    }
  });

/** One place of the crew, and what is proven of the lane that would fill it. */
export const CrewLaunchSeat = z.strictObject({
  seatId: shortText,
  /** The seat that delegates to this one. */
  parentSeatId: shortText.nullable(),
  /** The member of the crew package that it fills. */
  memberKey: shortText.nullable(),
  role: shortText.nullable(),
  roleContract: z.strictObject({ contractId: shortText, version: z.int().min(1) }).nullable(),
  lane: shortText.nullable(),
  model: shortText.nullable(),
  effort: shortText.nullable(),
  unknownFields: z.array(z.enum(["role", "roleContract", "lane", "model", "effort", "capability"])).max(6),
  laneProof: CrewLaunchProof,
  roleProof: CrewLaunchProof,
  capability: z.strictObject({
    verdict: z.enum(["supported", "unsupported", "unknown"]),
    source: z.enum(["conformance_ledger", "topology_readiness", "none"]),
    evidenceDigest: z.string().min(1).max(128).nullable(),
  }),
  defaultPosture: RegisteredPosture.optional(),
});
export type CrewLaunchSeat = z.infer<typeof CrewLaunchSeat>;

/**
 * An unknown coverage has to give its reason, and may not carry a confidence or omissions, since
 * both shapes are strict.
 */
const RepoMapCoverage = z.discriminatedUnion("status", [
  z.strictObject({
    status: z.literal("available"),
    confidence: z.enum(["full", "partial", "coarse"]),
    clustersTruncated: z.boolean(),
    omissions: longTexts,
  }),
  z.strictObject({ status: z.literal("unknown"), reason: longText }),
]);

/** What was known when a crew was planned automatically. */
const planFacts = {
  candidateCount: count.nullable(),
  searchTruncated: z.boolean().nullable(),
  diagnosticsOmitted: count.nullable(),
  rolePlanStatus: shortText.nullable(),
  fleetAgents: count.nullable(),
  readinessVendors: count.nullable(),
};

/**
 * Spread into both the "auto_plan" origin and CrewCandidateEvaluation, so a change here alters
 * both contracts. The reason's key is required even after a successful evaluation, where it can be
 * null.
 */
const evaluation = {
  evaluationStatus: z.enum(["evaluated", "evaluation_unavailable"]),
  unavailableReason: shortText.nullable(),
};

export const CrewLaunchOrigin = z.discriminatedUnion("kind", [
  z.strictObject({
    kind: z.literal("package"),
    packageDigest: z.string().min(1).max(128),
    sourcePreviewDigest: BareDigest,
    memberCount: count,
  }),
  z.strictObject({
    kind: z.literal("auto_plan"),
    ...evaluation,
    candidateId: shortText.nullable(),
    ...planFacts,
    repoMap: RepoMapCoverage,
  }),
]);
export type CrewLaunchOrigin = z.infer<typeof CrewLaunchOrigin>;

/**
 * The order is part of the contract, as the budget's check compares against it. Adding a name
 * makes every preview with the present four entries invalid.
 */
export const crewBudgetDimensions = ["wallMinutes", "descendants", "maxUsd", "maxTokens"] as const;

/**
 * Joining the names checks order, completeness and repeats in one comparison: the list must read
 * "wallMinutes,descendants,maxUsd,maxTokens". A limit that can't be enforced is still listed,
 * marked "unenforceable".
 */
const CrewLaunchBudget = z.strictObject({
  dimensions: z
    .array(
      z.strictObject({
        dimension: z.enum(crewBudgetDimensions),
        enforcement: z.enum(["enforced", "unenforceable", "unknown"]),
        detail: longText.nullable(),
      }),
    )
    .refine(
      (entries) => entries.map(({ dimension }) => dimension).join() === crewBudgetDimensions.join(),
      "budget dimensions must be listed once in canonical order",
    ),
  reportingGaps: longTexts,
});

/**
 * The shape without the rules that span several fields. LaunchFacts takes its types from here, and
 * CrewLaunchPreview adds those rules.
 */
const launchPreview = z.strictObject({
  version: z.literal(1),
  origin: CrewLaunchOrigin,
  seats: z.array(CrewLaunchSeat).max(CREW_LAUNCH_MAX_SEATS),
  topology: z.strictObject({
    status: z.enum(["selected", "refused", "unknown"]),
    candidateId: shortText.nullable(),
    seatCount: count,
    reasons: shortTexts,
  }),
  budget: CrewLaunchBudget,
  consent: z.strictObject({ status: z.enum(["known", "unknown"]), required: shortTexts }),
  refusals: longTexts,
  startable: z.boolean(),
  /** Of the preview without this member; a start request names the preview by it. */
  previewDigest: BareDigest,
});

/**
 * The parts of a preview that decide whether it can start. Budget and consent are left out, so
 * changes to them never alter the blockers.
 */
type LaunchFacts = Pick<z.infer<typeof launchPreview>, "seats" | "topology" | "refusals">;

/** Why a previewed crew can't start yet; empty when it can. */
export function crewLaunchBlockers({ seats, topology, refusals }: LaunchFacts): string[] {
  // Without this an empty crew would look ready, because the loop below has no seat to find fault
  // with.
  const blockers = seats.length === 0 ? ["no_seats"] : [];
  for (const { seatId, laneProof, roleProof } of seats) {
    // Seat "a" with a missing lane proof gives "a:lane_proof_missing". Both proofs are tested on
    // their own, so one seat can add two blockers.
    if (laneProof !== "proven") blockers.push(`${seatId}:lane_proof_${laneProof}`);
    if (roleProof !== "proven") blockers.push(`${seatId}:role_proof_${roleProof}`);
  }
  // Stops both a refused topology and one whose status is unknown.
  if (topology.status !== "selected") blockers.push(`topology_${topology.status}`);
  // One blocker however many refusals there are; their texts stay in the preview's own list.
  if (refusals.length > 0) blockers.push("refusals_present");
  return blockers;
}

/** What the operator confirms before a crew starts. */
export const CrewLaunchPreview = launchPreview.superRefine((preview, context) => {
  // Blockers name a seat by its id alone, so with repeated ids nobody could tell which seat is
  // meant.
  if (!valuesAreUnique(preview.seats.map(({ seatId }) => seatId))) {
    addIssue(context, ["seats"], "seat ids must be unique");
  }
  // Works in one direction: a preview with blockers must not be startable, but one without any may
  // still say false.
  if (preview.startable && crewLaunchBlockers(preview).length > 0) {
    addIssue(context, ["startable"], "startable requires every lane/role proof");
  }
});
export type CrewLaunchPreview = z.infer<typeof CrewLaunchPreview>;

/** How an automatic crew plan was chosen. */
export const CrewCandidateEvaluation = z.strictObject({
  ...evaluation,
  decision: z
    .strictObject({
      status: z.enum(["selected", "refused"]),
      candidateId: shortText.nullable(),
      reasons: shortTexts,
    })
    .nullable(),
  selectedCandidate: z
    .strictObject({
      candidateId: shortText,
      legality: z.enum(["legal", "illegal"]),
      readiness: z.enum(["ready", "not_ready"]),
      seats: z
        .array(
          z.strictObject({
            seatId: shortText,
            parentSeatId: shortText.nullable(),
            role: shortText,
            vendor: shortText,
            model: shortText,
          }),
        )
        .max(CREW_LAUNCH_MAX_SEATS),
    })
    .nullable(),
  ...planFacts,
});
export type CrewCandidateEvaluation = z.infer<typeof CrewCandidateEvaluation>;
