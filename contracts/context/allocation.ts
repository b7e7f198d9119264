/*
 * Describes what goes into an allocation and what is kept of it. The class and kind lists feed the
 * candidate, candidates and condensations feed the input, and the record embeds that input whole
 * beside the digests of policy and result. A directive carries the mode, budget and policy under
 * which a frame is to be allocated. The schemas check shapes, sizes and the pairing of class with
 * kind; they do not choose or weigh anything themselves.
 */
import { z } from "zod";
import { BareDigest } from "../base/forms.ts";
import { AdmissionTier } from "../memory/admission-label.ts";
import { CrewRole } from "../roles/crew-role.ts";
import { ContextOrderingProjection } from "./ordering.ts";

// Before a job's turn, candidate artifacts are weighed against a budget of characters, class by class.

export const CONTEXT_TEXT_MAX = 256 * 1024;
/**
 * Caps the candidates and the condensations of an input, each list on its own. The exposures of a
 * frame share the limit, so their ordinals end at 255.
 */
export const CONTEXT_MAX_ARTIFACTS = 256;
export const CONTEXT_MAX_CONDENSED_MEMBERS = 2048;
export const CONTEXT_ESTIMATOR_ID = "zova_chars_div_4_v1";
/**
 * Stored as a literal in inputs and directives: after a change of this name, data that carries the
 * old one no longer parses.
 */
export const CONTEXT_POLICY_ID = "zova_context_portfolio_v1";

/**
 * The const assertion keeps the literal names from which the enum and its union are built. A class
 * added here also needs a row in ALLOCATION_CLASS_PRODUCERS, or that Record stops type-checking.
 */
export const ALLOCATION_CLASSES = ["canon", "memory", "coordination", "continuity", "code_docs"] as const;
/**
 * Five classes plus policy, mission and headroom give eight rows. The result schemas take both the
 * permitted row names and the maximum length of a fill table from this list.
 */
export const ALLOCATION_FILL_ROWS = ["policy", "mission", ...ALLOCATION_CLASSES, "headroom"] as const;

export const ContextAllocationClass = z.enum(ALLOCATION_CLASSES);
export type ContextAllocationClass = z.infer<typeof ContextAllocationClass>;

export const ContextSource = z.enum(["dispatch", "loop", "steer", "tool_result"]);
export type ContextSource = z.infer<typeof ContextSource>;

/**
 * A new kind cannot be used in a candidate until at least one class in the table below lists it.
 */
export const ContextArtifactKind = z.enum([
  "memory_note",
  "peer_message",
  "event",
  "stream_chunk",
  "condensation_summary",
]);
export type ContextArtifactKind = z.infer<typeof ContextArtifactKind>;

/** Which kinds of artifact may fill a class. Nothing produces code documents yet. */
export const ALLOCATION_CLASS_PRODUCERS: Readonly<Record<ContextAllocationClass, readonly ContextArtifactKind[]>> = {
  canon: ["memory_note"],
  memory: ["memory_note"],
  coordination: ["peer_message", "event"],
  continuity: ["stream_chunk", "condensation_summary"],
  code_docs: [],
};

export const ContextBand = z.enum(["canonical", "clean", "held", "warning"]);
export type ContextBand = z.infer<typeof ContextBand>;

/**
 * A directive may say off, while the record below and the modes in result.ts exclude it.
 */
export const AllocationMode = z.enum(["off", "shadow", "applied"]);
export type AllocationMode = z.infer<typeof AllocationMode>;

export const AllocationOutcome = z.enum(["included", "withheld", "condensed"]);
export type AllocationOutcome = z.infer<typeof AllocationOutcome>;

export const ContextTrustTier = z.enum(["human_confirmed", "crew_vouched", "trust_floor"]);
export type ContextTrustTier = z.infer<typeof ContextTrustTier>;

export const ContextAllocationReason = z.enum([
  "admitted_floor",
  "admitted_marginal",
  "budget_exhausted",
  "exceeds_class_cap",
  "demoted_band",
  "demoted_trust",
  "demoted_admission",
  "stale",
  "substituted_by_condensation",
  "ineligible",
  "legacy_only",
]);
export type ContextAllocationReason = z.infer<typeof ContextAllocationReason>;

/**
 * The first character must be a letter or digit, so the empty string fails as well. "note/7#a"
 * passes; "#a" and "note 7" do not.
 */
export const ContextArtifactId = z
  .string()
  .max(512)
  .regex(/^[A-Za-z0-9][A-Za-z0-9_.:/@#-]*$/);

/**
 * Zero is allowed and 262144 is the last value accepted. The limit holds for one field, not for a
 * sum over candidates.
 */
const CharCount = z.int().min(0).max(CONTEXT_TEXT_MAX);
/**
 * Raises the lower bound to 1, so a budget of 0 is refused as too small while 262144 still passes.
 */
const Budget = CharCount.min(1);
const RiskClass = z.enum(["standard", "elevated"]);
const Role = z.union([CrewRole, z.literal("default")]);

/**
 * Looks the kind up in the row of the candidate's class. A memory_note passes for canon and memory
 * but fails for coordination; code_docs has an empty row, so no kind passes there.
 */
function validArtifactClass(candidate: {
  allocationClass: ContextAllocationClass;
  artifactKind: ContextArtifactKind;
}): boolean {
  return ALLOCATION_CLASS_PRODUCERS[candidate.allocationClass].includes(candidate.artifactKind);
}

/**
 * Parsing fills in the defaults: a candidate without band, trustTier, freshnessRank, stale and arm
 * comes out with clean, trust_floor, 0, false and other. admissionTier has no default and stays
 * absent.
 */
export const ContextAllocationCandidate = z
  .strictObject({
    artifactKind: ContextArtifactKind,
    artifactId: ContextArtifactId,
    allocationClass: ContextAllocationClass,
    charCount: CharCount,
    /** May enter a prompt at all. */
    eligible: z.boolean(),
    /** The composition before allocation included it. */
    legacyIncluded: z.boolean(),
    band: ContextBand.default("clean"),
    trustTier: ContextTrustTier.default("trust_floor"),
    admissionTier: AdmissionTier.optional(),
    freshnessRank: z.int().min(0).max(3).default(0),
    stale: z.boolean().default(false),
    /** The part of the composer that proposed it. */
    arm: z
      .enum([
        "institutional_pack",
        "standing_memory",
        "memory_slice",
        "peer_message",
        "event",
        "stream_chunk",
        "condensation_summary",
        "other",
      ])
      .default("other"),
  })
  .refine(validArtifactClass, {
    path: ["allocationClass"],
    error: "This artifact kind has no producer for that allocation class.",
  });
export type ContextAllocationCandidate = z.infer<typeof ContextAllocationCandidate>;

/** A summary that may stand in for its members. */
export const ContextInputCondensation = z.strictObject({
  summaryId: ContextArtifactId,
  origin: z.literal("zova"),
  members: z
    .array(z.strictObject({ artifactKind: ContextArtifactKind, artifactId: ContextArtifactId }))
    .min(1)
    .max(CONTEXT_MAX_CONDENSED_MEMBERS),
});
export type ContextInputCondensation = z.infer<typeof ContextInputCondensation>;

/** All that an allocation depends on, so that it can be replayed. */
export const ContextAllocationInput = z.strictObject({
  version: z.literal(1),
  policyId: z.literal(CONTEXT_POLICY_ID),
  role: Role,
  source: ContextSource,
  riskClass: RiskClass,
  budgetChars: Budget,
  policyChars: CharCount,
  missionChars: CharCount,
  candidates: z.array(ContextAllocationCandidate).max(CONTEXT_MAX_ARTIFACTS),
  condensations: z.array(ContextInputCondensation).max(CONTEXT_MAX_ARTIFACTS).default([]),
});
/**
 * This is the parsed form, so condensations is present as an empty list even where the sender left
 * it out.
 */
export type ContextAllocationInput = z.infer<typeof ContextAllocationInput>;

/** How a frame is to be allocated. */
export const ContextAllocationDirective = z.strictObject({
  mode: AllocationMode,
  allocatorVersion: z.literal(1),
  policyId: z.literal(CONTEXT_POLICY_ID),
  policyDigest: BareDigest,
  budgetChars: Budget,
  riskClass: RiskClass,
  role: Role,
  ordering: ContextOrderingProjection.optional(),
});
export type ContextAllocationDirective = z.infer<typeof ContextAllocationDirective>;

/** Attached to a submitted frame. */
export const ContextAllocationRecord = z.strictObject({
  allocatorVersion: z.int().min(1),
  mode: AllocationMode.exclude(["off"]),
  policyId: ContextArtifactId,
  policyDigest: BareDigest,
  resultDigest: BareDigest,
  estimatorId: z.literal(CONTEXT_ESTIMATOR_ID),
  input: ContextAllocationInput,
  /** Why the frame fell back to the composition before allocation. */
  degradation: z
    .enum([
      "budget_infeasible_legacy",
      "allocator_error_legacy",
      "candidates_overflow_legacy",
      "composition_unstable_legacy",
      "ordering_unavailable_legacy",
    ])
    .optional(),
});
/**
 * The record's own allocatorVersion and policyId are looser than those of the nested input, which
 * still demands version 1 and the one policy id.
 */
export type ContextAllocationRecord = z.infer<typeof ContextAllocationRecord>;
