/*
 * Builds the version 2 envelopes out of the field sets shared with version 1: one for a memory
 * note with its claimed lineage, one for a projection of code coordinates. The two unions at the
 * end decide which envelopes a caller accepts, either notes alone or notes and projections.
 */
import { z } from "zod";
import { BareDigest } from "../base/forms.ts";
import { CoordinateProducer, CoordinateProducerOmission, CoordinateSnapshot } from "../graph/code-coordinates.ts";
import {
  EdgeProposal,
  EdgeProposalEnvelope,
  noteSource,
  queuedEnvelope,
  WorkspaceFingerprint,
} from "./edge-envelope.ts";

/**
 * Null says that the id is unknown; leaving the key out is refused. An id has 1 to 128 characters
 * and starts with a letter or digit, so "_1" fails.
 */
const LineageId = z
  .string()
  .regex(/^[A-Za-z0-9][A-Za-z0-9_.:-]{0,127}$/)
  .nullable();

/** Where a note came from, as the installation claims it. */
export const EdgeProposalLineage = z.strictObject({
  claim: z.literal("edge_asserted"),
  jobId: LineageId,
  taskId: LineageId,
  sessionId: LineageId,
  chatId: LineageId,
});
export type EdgeProposalLineage = z.infer<typeof EdgeProposalLineage>;

const Version = z.literal(2);

/**
 * Lineage may be null but must be present.
 */
export const EdgeProposalEnvelopeV2 = z.strictObject({
  version: Version,
  ...queuedEnvelope,
  source: z.strictObject({ ...noteSource, lineage: EdgeProposalLineage.nullable() }),
  proposal: EdgeProposal,
});
export type EdgeProposalEnvelopeV2 = z.infer<typeof EdgeProposalEnvelopeV2>;

/**
 * Being strict, the header refuses a complete envelope because of its projection key; it fits the
 * envelope without its payload.
 */
export const CoordinateProjectionEnvelopeHeader = z.strictObject({
  version: Version,
  ...queuedEnvelope,
  source: z.strictObject({
    kind: z.literal("coordinate_projection"),
    workspaceFingerprint: WorkspaceFingerprint,
    snapshotDigest: BareDigest,
    producer: CoordinateProducer,
    omissions: z.array(CoordinateProducerOmission).max(32),
  }),
});
export type CoordinateProjectionEnvelopeHeader = z.infer<typeof CoordinateProjectionEnvelopeHeader>;

/** Publishes a repository's code coordinates instead of a note. */
export const CoordinateProjectionEnvelope = CoordinateProjectionEnvelopeHeader.extend({
  projection: CoordinateSnapshot,
});
export type CoordinateProjectionEnvelope = z.infer<typeof CoordinateProjectionEnvelope>;

export const PublishableEdgeEnvelope = z.union([EdgeProposalEnvelope, EdgeProposalEnvelopeV2]);
export type PublishableEdgeEnvelope = z.infer<typeof PublishableEdgeEnvelope>;

/**
 * Version 2 alone does not identify an envelope here: notes and projections share it and differ in
 * source.kind.
 */
export const AnyEdgeEnvelope = z.union([EdgeProposalEnvelope, EdgeProposalEnvelopeV2, CoordinateProjectionEnvelope]);
export type AnyEdgeEnvelope = z.infer<typeof AnyEdgeEnvelope>;
