/*
 * Defines what a local memory note must look like when it is proposed to the organization, up to
 * the version 1 envelope. Small schemas for coordinates, evidence and confirmations are assembled
 * into the proposal, and the envelope adds queue ids and the note's source. Lists that act as sets
 * must arrive sorted and free of duplicates, so that one set has just one accepted spelling. Two
 * field groups are plain objects, which lets another envelope version spread and extend them.
 */
import { z } from "zod";
import { addIssue, BareDigest, hasAsciiControl, OffsetTimestamp, opaqueId } from "../base/forms.ts";
import { RepositoryName } from "../graph/code-coordinates.ts";
import { MemoryAdmissionLabel } from "../memory/admission-label.ts";
import { MemoryNoteKind } from "../memory/note-kind.ts";

// A local memory note, proposed to the organization that the installation belongs to.

const LocalId = z.string().min(1).max(128);
const Principal = z.string().min(1).max(160);
const MAX_SELECTED = 64;

/**
 * The strict comparison with the predecessor settles order and uniqueness in one pass: ["a", "a"]
 * fails just as ["b", "a"] does. Empty and single-element lists pass. Strings compare by UTF-16
 * code units, so "B" comes before "a", and a sender that sorts by locale can be refused.
 */
export function sortedUnique(values: readonly string[]): boolean {
  return values.every((value, index) => index === 0 || value > values[index - 1]!);
}

/**
 * The issue has an empty relative path and therefore lands on the list itself, not on the element
 * out of order.
 */
export function addSortedUniqueIssue(values: readonly string[], context: z.RefinementCtx): void {
  if (!sortedUnique(values)) addIssue(context, [], "Values must be sorted and unique");
}

/**
 * The input is checked and never sorted here, so the caller has to send it in order. At most 64
 * values are taken.
 */
export function selectedStringSet(value: z.ZodType<string>) {
  return z.array(value).max(MAX_SELECTED).superRefine(addSortedUniqueIssue);
}

/** A workspace-relative path. */
export const CoordinatePath = z
  .string()
  .min(1)
  .max(512)
  .refine((path) => !path.startsWith("/"), "Coordinate must be relative")
  .refine((path) => !path.split(/[\\/]/).includes(".."), "Coordinate may not traverse above its repository")
  .refine((path) => !hasAsciiControl(path), "Coordinate may not contain control characters");

/** What the code graph said about a change, at one commit. */
export const ImpactClaim = z.strictObject({
  v: z.literal(1),
  target: z.string().min(1).max(200),
  module: z.string().min(1).max(512).optional(),
  direction: z.literal("upstream"),
  atCommit: z.string().min(4).max(64),
  summary: z.strictObject({
    directCallers: z.int().min(0),
    processes: z.int().min(0),
    risk: z.enum(["LOW", "MEDIUM", "HIGH", "CRITICAL"]),
  }),
});
export type ImpactClaim = z.infer<typeof ImpactClaim>;

export const LocalConfirmation = z.strictObject({
  id: LocalId,
  principal: Principal,
  decision: z.enum(["confirm", "reject"]),
  at: OffsetTimestamp,
});
export type LocalConfirmation = z.infer<typeof LocalConfirmation>;

/**
 * Checks are ordered by kind alone, so a kind can appear only once, even with two different
 * verdicts.
 */
export const GroundingEvidence = z.strictObject({
  kind: z.literal("grounding"),
  id: LocalId,
  verdict: z.enum(["holds", "mismatch", "nothing-checkable"]),
  checks: z
    .array(
      z.strictObject({
        kind: z.string().min(1).max(96),
        verdict: z.enum(["holds", "mismatch", "not-checkable"]),
      }),
    )
    .max(16)
    .superRefine((checks, context) =>
      addSortedUniqueIssue(
        checks.map((check) => check.kind),
        context,
      ),
    ),
  groundedBy: Principal,
  at: OffsetTimestamp,
});
export type GroundingEvidence = z.infer<typeof GroundingEvidence>;

/**
 * A commit is a full lowercase hash of 40 or 64 digits or null; abbreviations are refused. Symbols
 * follow the path rules as well, so one that starts with a slash fails.
 */
export const ProposalCoordinates = z.strictObject({
  repository: RepositoryName.nullable(),
  commit: z
    .string()
    .regex(/^(?:[a-f0-9]{40}|[a-f0-9]{64})$/)
    .nullable(),
  files: selectedStringSet(CoordinatePath),
  symbols: selectedStringSet(CoordinatePath),
  impactClaim: ImpactClaim.nullable(),
});
export type ProposalCoordinates = z.infer<typeof ProposalCoordinates>;

export const WorkspaceFingerprint = z.string().regex(/^ws-[a-f0-9]{16}$/);

/** What every envelope carries to be queued and sent once. */
export const queuedEnvelope = {
  id: opaqueId("edgeproposal"),
  queueItemId: opaqueId("edgequeue"),
  idempotencyKey: opaqueId("edgepublish"),
  selectedAt: z.int().positive(),
};

/**
 * Kept as a plain object and not as a schema, because version 2 spreads these fields and adds its
 * lineage.
 */
export const noteSource = {
  kind: z.literal("memory_note"),
  noteId: LocalId,
  workspaceFingerprint: WorkspaceFingerprint,
  snapshotDigest: BareDigest,
  createdBy: Principal,
  admission: MemoryAdmissionLabel,
  localConfirmation: LocalConfirmation.nullable(),
};

/**
 * Evidence is ordered by id alone, so two entries with the same id are refused even if their
 * contents differ.
 */
export const EdgeProposal = z.strictObject({
  kind: MemoryNoteKind,
  text: z.string().min(1).max(10_000),
  textDigest: BareDigest,
  topics: selectedStringSet(z.string().min(1).max(128)),
  coordinates: ProposalCoordinates,
  evidence: z
    .array(GroundingEvidence)
    .max(32)
    .superRefine((evidence, context) =>
      addSortedUniqueIssue(
        evidence.map((entry) => entry.id),
        context,
      ),
    ),
});
export type EdgeProposal = z.infer<typeof EdgeProposal>;

/**
 * The source is strict, so a lineage is an unknown key in version 1 and needs the other version.
 */
export const EdgeProposalEnvelope = z.strictObject({
  version: z.literal(1),
  ...queuedEnvelope,
  source: z.strictObject(noteSource),
  proposal: EdgeProposal,
});
export type EdgeProposalEnvelope = z.infer<typeof EdgeProposalEnvelope>;
