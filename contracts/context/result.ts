/*
 * Describes what an allocation yields and how it is kept and shown. Decisions on artifacts and
 * fill rows of classes make up the result. The audit row stores that result with its input, their
 * digests and the replay verdict, while the explanation presents one frame to a reader, with null
 * where there is no value to give. The same fill row serves all three, so a change to it affects
 * results, stored rows and explanations together.
 */
import { z } from "zod";
import { BareDigest } from "../base/forms.ts";
import { PeerOriginClass } from "../peer/message.ts";
import { allocationRefusalCodes } from "../refusals/rules.ts";
import {
  ALLOCATION_FILL_ROWS,
  AllocationMode,
  AllocationOutcome,
  CONTEXT_ESTIMATOR_ID,
  CONTEXT_MAX_ARTIFACTS,
  CONTEXT_TEXT_MAX,
  ContextAllocationClass,
  ContextAllocationInput,
  ContextAllocationReason,
  ContextArtifactKind,
  ContextBand,
} from "./allocation.ts";

const ArtifactId = z.string().min(1).max(512);
/**
 * Has no cap of its own, but z.int() still refuses fractions and numbers outside the safe integer
 * range.
 */
const Count = z.int().min(0);
/**
 * Zero is allowed, so a result can report a budget of 0, which an input's budget may not be.
 */
const CharCount = Count.max(CONTEXT_TEXT_MAX);
const Text = z.string();
const EstimatorId = z.literal(CONTEXT_ESTIMATOR_ID);
/**
 * Leaves shadow and applied. The explanation makes the mode nullable, so a frame without one can
 * still be described.
 */
const Mode = AllocationMode.exclude(["off"]);

/**
 * The optional step runs from 0 to 256 inclusive, and 257 is refused. The class must be one of the
 * five real ones; policy, mission and headroom exist only as fill rows.
 */
export const AllocationArtifactDecision = z.strictObject({
  artifactKind: ContextArtifactKind,
  artifactId: ArtifactId,
  allocationClass: ContextAllocationClass,
  outcome: AllocationOutcome,
  reason: ContextAllocationReason,
  allocatedChars: CharCount,
  band: ContextBand,
  step: Count.max(CONTEXT_MAX_ARTIFACTS).optional(),
  summaryId: ArtifactId.optional(),
});
export type AllocationArtifactDecision = z.infer<typeof AllocationArtifactDecision>;

/** How one class filled against its floor and its cap. */
export const AllocationClassFill = z.strictObject({
  allocationClass: z.enum(ALLOCATION_FILL_ROWS),
  demandChars: Count.max(CONTEXT_TEXT_MAX * CONTEXT_MAX_ARTIFACTS),
  floorChars: Count,
  capChars: Count,
  allocatedChars: Count,
  included: Count,
  withheld: Count,
  condensed: Count,
  floorShortfallChars: Count,
  fill: z.enum(["no_candidates", "filled", "limited", "fixed", "reserved"]),
});
/**
 * Demand may reach 256 × 262144 = 67108864 characters, enough for a full list of candidates at
 * their largest size. The other amounts are bounded only by Count.
 */
export type AllocationClassFill = z.infer<typeof AllocationClassFill>;

/**
 * Takes its limit of eight from the list of row names, so it grows with that list.
 */
const ClassFill = z.array(AllocationClassFill).max(ALLOCATION_FILL_ROWS.length);

/**
 * A refused allocation keeps the same shape: refusal is added, but the amounts and both lists stay
 * required. The schema does not derive feasible from refusal or compare the two, so whoever builds
 * a result must keep them in agreement.
 */
export const ContextAllocationResult = z.strictObject({
  allocatorVersion: z.literal(1),
  estimatorId: EstimatorId,
  taintSource: z.literal("admission-signals-only"),
  feasible: z.boolean(),
  refusal: z.enum(["input_invalid", "candidates_overflow", "budget_infeasible"]).optional(),
  budgetChars: CharCount,
  headroomChars: CharCount,
  spentChars: CharCount,
  tokenEstimate: Count,
  classFill: ClassFill,
  artifacts: z.array(AllocationArtifactDecision).max(CONTEXT_MAX_ARTIFACTS),
});
export type ContextAllocationResult = z.infer<typeof ContextAllocationResult>;

/**
 * Built from the shared refusal rules; adding a code there also widens what an audit row accepts
 * in shadowViolations.
 */
export const AllocationViolationCode = z.enum(allocationRefusalCodes);
export type AllocationViolationCode = z.infer<typeof AllocationViolationCode>;

/**
 * Names an artifact with its class but without outcome or amount, which is all that a divergence
 * list needs.
 */
export const AllocationArtifactRef = z.strictObject({
  artifactKind: ContextArtifactKind,
  artifactId: ArtifactId,
  allocationClass: ContextAllocationClass,
});
export type AllocationArtifactRef = z.infer<typeof AllocationArtifactRef>;

/**
 * The cap of 256 applies to each side of a divergence separately.
 */
const ArtifactRefs = z.array(AllocationArtifactRef).max(CONTEXT_MAX_ARTIFACTS);

/** What only the composition before allocation included, and what only the allocator did. */
export const LegacyAllocationDivergence = z.strictObject({ legacyOnly: ArtifactRefs, allocatorOnly: ArtifactRefs });
/**
 * An artifact that both compositions included appears in neither list, so two empty lists mean
 * that they agreed.
 */
export type LegacyAllocationDivergence = z.infer<typeof LegacyAllocationDivergence>;

/** The brain's row for one allocation, with what its replay found. */
export const ContextAllocationAudit = z.object({
  id: Text,
  frameId: Text,
  jobId: Text,
  taskId: Text,
  missionId: Text,
  source: Text,
  jobKind: Text,
  policyId: Text,
  mode: Mode,
  allocatorVersion: z.literal(1),
  policyDigest: BareDigest,
  inputDigest: BareDigest,
  resultDigest: BareDigest,
  claimedResultDigest: BareDigest,
  requestDigest: BareDigest,
  recordDigest: BareDigest,
  estimatorId: EstimatorId,
  budgetChars: Count,
  headroomChars: Count,
  spentChars: Count,
  tokenEstimate: Count,
  feasible: z.boolean(),
  canonicalInput: ContextAllocationInput,
  canonicalResult: ContextAllocationResult,
  classFill: ClassFill,
  replayVerdict: z.enum(["match", "mismatch"]),
  shadowViolations: z.array(AllocationViolationCode),
  legacyDivergence: LegacyAllocationDivergence,
  violationCount: Count,
  admissionViolationCount: Count,
  degradation: Text.nullable(),
  createdAt: Text,
});
/**
 * The row schema is not strict, so unknown columns are dropped instead of refused. The nested
 * input and result stay strict and are parsed in full: one invalid candidate fails the whole row,
 * and omitted candidate defaults are filled in on reading.
 */
export type ContextAllocationAudit = z.infer<typeof ContextAllocationAudit>;

/**
 * Kinds, tiers and reasons are plain text rather than enums, so a recorded value outside the
 * current lists can still be explained. Absent values must be given as null, not left out;
 * freshness has its own word, unrecorded, instead.
 */
export const FrameArtifactExplanation = z.strictObject({
  artifactKind: Text,
  artifactId: Text,
  eligible: z.boolean(),
  included: z.boolean(),
  charCount: Count.nullable(),
  ordinal: Count.nullable(),
  trustTier: Text.nullable(),
  admissionTier: Text.nullable(),
  peerOriginClass: PeerOriginClass.nullable(),
  freshness: z.enum(["not_flagged", "stale", "unrecorded"]),
  allocationOutcome: AllocationOutcome.nullable(),
  allocationClass: Text.nullable(),
  allocationReason: Text.nullable(),
  explanation: Text,
});
export type FrameArtifactExplanation = z.infer<typeof FrameArtifactExplanation>;

/** One recorded frame, explained to a reader. */
export const ContextFrameExplanation = z.strictObject({
  status: z.enum(["recorded", "legacy", "unavailable"]),
  scope: z.literal("recorded_frame"),
  mode: Mode.nullable(),
  feasible: z.boolean().nullable(),
  degradation: Text.nullable(),
  estimatorId: EstimatorId,
  frameChars: Count,
  frameTokenEstimate: Count,
  delivery: z.enum(["delivered", "failed", "unrecorded"]),
  budgetChars: Count.nullable(),
  headroomChars: Count.nullable(),
  plannedChars: Count.nullable(),
  policyId: Text.nullable(),
  policyDigest: Text.nullable(),
  role: Text.nullable(),
  source: Text.nullable(),
  classFill: z.array(AllocationClassFill).nullable(),
  eligible: Count,
  included: Count,
  withheld: Count,
  condensed: Count,
  artifacts: z.array(FrameArtifactExplanation),
  limitations: z.array(Text),
});
/**
 * Policy, budget and classFill may be null, but the frame's size, its token estimate and the four
 * counts are required in each status. Here classFill has no limit on its rows, unlike in a result.
 * The object is strict, so an unknown key is refused.
 */
export type ContextFrameExplanation = z.infer<typeof ContextFrameExplanation>;
