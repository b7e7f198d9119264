/*
 * Describes how an ordering is asked for and how its outcome is attested. A projection carries the
 * relations read at one source cut, the input pairs included artifacts with relations, and a
 * receipt gives the resulting sequence with digests. The receipt has two derived forms, one with a
 * byte limit for submitters and one with replay findings for storage. Nothing here sorts; the
 * schemas check shapes and bounds.
 */
import { z } from "zod";
import { addIssue, BareDigest, OffsetTimestamp } from "../base/forms.ts";
import { opaqueText } from "../base/opaque-text.ts";
import { orderingInputRefusalCodes, orderingRefusalCodes } from "../refusals/rules.ts";

// Artifacts that enter a context stand in an order that respects their relations.

export const CONTEXT_ORDERING_VERSION = 1;
/**
 * Bounds the input's artifacts and the receipt's sequence alike, so that an ordering of the
 * largest input still fits its receipt.
 */
const MAX_ARTIFACTS = 512;
/**
 * Also caps appliedRelations, so a receipt cannot count more relations than an input can hold.
 */
const MAX_RELATIONS = 4096;
const MAX_ORDERED_BYTES = 262_144;

const Version = z.literal(CONTEXT_ORDERING_VERSION);
const Coverage = z.enum(["complete", "unavailable"]);

/**
 * The kind is free text here, not the enum of allocation.ts, so references to other kinds parse as
 * well.
 */
export const ContextArtifactRef = z.strictObject({
  artifactKind: opaqueText(64),
  artifactId: opaqueText(512),
});
export type ContextArtifactRef = z.infer<typeof ContextArtifactRef>;

export const ContextOrderingRelation = z.strictObject({
  kind: z.enum(["task_dependency", "decision_supersedes", "condensation_member", "frame_predecessor"]),
  predecessor: ContextArtifactRef,
  dependent: ContextArtifactRef,
  sourceRef: z.string().min(1).max(512),
});
export type ContextOrderingRelation = z.infer<typeof ContextOrderingRelation>;

const Relations = z.array(ContextOrderingRelation).max(MAX_RELATIONS);

/**
 * Extending the reference keeps it strict: the ordinal is added, and other unknown keys are still
 * refused.
 */
export const ContextOrderingInput = z.strictObject({
  included: z.array(ContextArtifactRef.extend({ ordinal: z.int().min(0) })).max(MAX_ARTIFACTS),
  relations: Relations,
});
export type ContextOrderingInput = z.infer<typeof ContextOrderingInput>;

/** The state of the sources from which the relations were read. */
export const ContextSourceCut = z.strictObject({ at: OffsetTimestamp, digest: BareDigest });
export type ContextSourceCut = z.infer<typeof ContextSourceCut>;

export const ContextOrderingMode = z.enum(["off", "shadow", "required"]);
export type ContextOrderingMode = z.infer<typeof ContextOrderingMode>;

/** The relations that an ordering has to respect. */
export const ContextOrderingProjection = z
  .strictObject({
    algorithmVersion: Version,
    mode: ContextOrderingMode.exclude(["off"]),
    sourceCut: ContextSourceCut,
    coverage: Coverage,
    relations: Relations,
  })
  .superRefine(({ coverage, relations }, context) => {
    // Complete coverage with an empty list is valid, so an empty list alone does not mean that the
    // sources were unavailable.
    if (coverage === "unavailable" && relations.length > 0) {
      addIssue(context, ["relations"], "An unavailable projection carries no relations.");
    }
  });
export type ContextOrderingProjection = z.infer<typeof ContextOrderingProjection>;

export const ContextOrderingReceipt = z.strictObject({
  algorithmVersion: Version,
  sourceCut: ContextSourceCut,
  coverage: Coverage,
  relationsDigest: BareDigest,
  selectedSetDigest: BareDigest,
  ordered: z.array(ContextArtifactRef).max(MAX_ARTIFACTS),
  orderedDigest: BareDigest,
  appliedRelations: z.int().min(0).max(MAX_RELATIONS),
});
export type ContextOrderingReceipt = z.infer<typeof ContextOrderingReceipt>;

/** The receipt as a submitter sends it, bounded in bytes too. */
export const BoundedContextOrderingReceipt = ContextOrderingReceipt.superRefine(({ ordered }, context) => {
  // Measures the JSON in UTF-8 bytes, keys and punctuation included, because string length counts
  // UTF-16 units and would understate wide characters. Exactly 262144 bytes still pass.
  if (new TextEncoder().encode(JSON.stringify(ordered)).length > MAX_ORDERED_BYTES) {
    addIssue(context, ["ordered"], `ordered exceeds ${MAX_ORDERED_BYTES} serialized bytes`);
  }
});

/**
 * Built from the plain receipt, so the submitter's byte limit does not apply. The verified digests
 * stand beside the claimed ones, which keeps both values readable after a mismatch.
 */
export const StoredContextOrderingReceipt = ContextOrderingReceipt.extend({
  id: z.string().min(1),
  frameId: z.string().min(1),
  jobId: z.string().min(1),
  taskId: z.string().min(1),
  mode: ContextOrderingMode,
  replayVerdict: z.enum(["match", "mismatch"]),
  verifiedRelationsDigest: BareDigest,
  verifiedOrderedDigest: BareDigest,
  recordDigest: BareDigest,
  createdAt: z.string(),
});
export type StoredContextOrderingReceipt = z.infer<typeof StoredContextOrderingReceipt>;

/**
 * The codes come from the shared refusal rules, so a new one is added there.
 */
export const ContextOrderingInputRefusal = z.enum(orderingInputRefusalCodes);
export type ContextOrderingInputRefusal = z.infer<typeof ContextOrderingInputRefusal>;

export const ContextOrderingRefusalCode = z.enum(orderingRefusalCodes);
export type ContextOrderingRefusalCode = z.infer<typeof ContextOrderingRefusalCode>;
