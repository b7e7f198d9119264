/*
 * Checks what a submitter reports about a frame, its delivery or a condensation, and reads
 * exposures back from storage. Submitted exposures are checked one by one and then as a set, for
 * repeated evaluations and gaps in the ordinals. Stored ones pass through a transform that
 * rebuilds the admission label and compares it with the artifact's kind and source digest. The two
 * forms differ on purpose of ownership: members such as the label and the allocation outcome are
 * refused on submission and readable only from storage.
 */
import { z } from "zod";
import { addIssue, BareDigest } from "../base/forms.ts";
import { type MemoryAdmissionLabel, parseOptionalMemoryAdmissionLabel } from "../memory/admission-label.ts";
import { PeerOriginClass } from "../peer/message.ts";
import {
  AllocationOutcome,
  CONTEXT_MAX_ARTIFACTS,
  CONTEXT_MAX_CONDENSED_MEMBERS,
  CONTEXT_TEXT_MAX,
  ContextAllocationClass,
  ContextAllocationReason,
  ContextAllocationRecord,
  ContextArtifactKind,
  ContextBand,
  ContextSource,
  ContextTrustTier,
} from "./allocation.ts";
import { BoundedContextOrderingReceipt } from "./ordering.ts";

/**
 * Bounds the length only; ContextArtifactId in allocation.ts also restricts the characters.
 */
const Id = z.string().min(1).max(512);
const Reason = z.string().min(1).max(80);

/** The brain derives these; a submitter may not claim them. */
const derivedByBrain = z.undefined().optional();

/** What a submitted frame says of one artifact that was weighed for it. */
export const ContextExposureInput = z
  .object({
    artifactKind: ContextArtifactKind,
    artifactId: Id,
    eligible: z.boolean(),
    included: z.boolean(),
    reason: Reason,
    ordinal: z
      .int()
      .min(0)
      .max(CONTEXT_MAX_ARTIFACTS - 1)
      .optional(),
    charCount: z.int().min(0).max(CONTEXT_TEXT_MAX).optional(),
    trustTier: ContextTrustTier.optional(),
    allocationClass: ContextAllocationClass.optional(),
    sourceTextDigest: BareDigest.optional(),
    admissionTier: derivedByBrain,
    admissionReason: derivedByBrain,
    visibilityMode: derivedByBrain,
    admissionEvidence: derivedByBrain,
    allocationOutcome: derivedByBrain,
    allocationReason: derivedByBrain,
    allocatedChars: derivedByBrain,
    allocationBand: derivedByBrain,
    peerOriginClass: derivedByBrain,
  })
  .superRefine(({ artifactKind, sourceTextDigest, included, eligible, ordinal }, context) => {
    // The kind alone decides, so a note that was weighed and left out may still name its source
    // text.
    if (sourceTextDigest !== undefined && artifactKind !== "memory_note") {
      addIssue(context, ["sourceTextDigest"], "Only memory-note inputs carry a source body digest");
    }
    // Holds in one direction: an eligible artifact may be left out, but an ineligible one may not
    // be included.
    if (included && !eligible) {
      addIssue(context, ["included"], "An included artifact must also be prompt-eligible.");
    }
    // Comparing two booleans catches both breaks, an included artifact without an ordinal and an
    // ordinal on one left out. The test against undefined matters because 0, the first ordinal, is
    // falsy.
    if (included !== (ordinal !== undefined)) {
      addIssue(context, ["ordinal"], "Only included artifacts carry a render ordinal.");
    }
  });
export type ContextExposureInput = z.infer<typeof ContextExposureInput>;

/** A note's text is named twice, by the exposure and by its admission evidence: both must mean the same text. */
export function contextExposureSourceDigestMatches(
  exposure: { artifactKind: string; sourceTextDigest?: string | null },
  label?: MemoryAdmissionLabel | null,
): boolean {
  const digest = exposure.sourceTextDigest;
  // Without a digest the exposure claims nothing about the text, so nothing can contradict the
  // evidence.
  if (digest === undefined || digest === null) return true;
  // A digest on another kind, or one in a bad form, is a mismatch even without a label. The form
  // is tested here because the parameter accepts any string.
  if (exposure.artifactKind !== "memory_note" || !BareDigest.safeParse(digest).success) return false;
  // Not every label has to have evidence, so the member is looked up before it is read.
  const evidence = label && "admissionEvidence" in label ? label.admissionEvidence : undefined;
  // With no evidence there is no second digest to compare, and the exposure's own digest is
  // accepted.
  return !evidence || evidence.noteTextDigest === digest;
}

/** A stored exposure. Its admission members are read as one label, and left out where there is none. */
export const ContextExposure = z
  .object({
    id: z.string().min(1),
    frameId: z.string().min(1),
    artifactKind: ContextArtifactKind,
    artifactId: Id,
    eligible: z.boolean(),
    included: z.boolean(),
    reason: Reason,
    createdAt: z.string().min(1),
    ordinal: z.int().nullish(),
    charCount: z.int().min(0).nullish(),
    sourceTextDigest: BareDigest.nullish(),
    trustTier: ContextTrustTier.nullish(),
    allocationClass: ContextAllocationClass.nullish(),
    allocationOutcome: AllocationOutcome.nullish(),
    allocationReason: ContextAllocationReason.nullish(),
    allocatedChars: z.int().min(0).nullish(),
    allocationBand: ContextBand.nullish(),
    peerOriginClass: PeerOriginClass.nullish(),
    admissionTier: z.unknown().optional(),
    admissionReason: z.unknown().optional(),
    visibilityMode: z.unknown().optional(),
    admissionEvidence: z.unknown().optional(),
  })
  .transform((stored, context) => {
    // Takes the four raw members out, so that they can return to the result only through the
    // parsed label and not as unknown values.
    const { admissionTier, admissionReason, visibilityMode, admissionEvidence, ...exposure } = stored;
    let label: MemoryAdmissionLabel | undefined;
    // The parser throws on members that do not fit together. Catching that here turns it into an
    // ordinary issue, so that safeParse reports a refusal instead of throwing.
    try {
      label = parseOptionalMemoryAdmissionLabel({
        admissionTier,
        admissionReason,
        visibilityMode,
        admissionEvidence,
      });
    } catch {
      addIssue(
        context,
        ["admissionTier"],
        "Context exposure admission tier, reason, and visibility mode are inconsistent.",
      );
      // Stops here because the checks below need a label that could be read. The issue already
      // fails the parse; z.NEVER only satisfies the return type.
      return z.NEVER;
    }
    // This check and the two below do not exclude each other. Changing a labelled note's kind to
    // event yields this issue and the digest one, in that order.
    if (label && exposure.artifactKind !== "memory_note") {
      addIssue(context, ["admissionTier"], "Only memory-note context exposures may carry admission evidence.");
    }
    if (!contextExposureSourceDigestMatches(exposure, label)) {
      addIssue(context, ["sourceTextDigest"], "Context source digest does not match its memory evidence.");
    }
    // Tests for a truthy value, so a stored null passes for any kind.
    if (exposure.peerOriginClass && exposure.artifactKind !== "peer_message") {
      addIssue(context, ["peerOriginClass"], "Only peer-message exposures carry peer origin.");
    }
    // Spreading an undefined label adds nothing, so an exposure without one has no admission keys
    // at all.
    return { ...exposure, ...label };
  });
export type ContextExposure = z.infer<typeof ContextExposure>;

/**
 * An omitted exposures list becomes empty and passes both checks below: nothing repeats, and there
 * are no ordinals to be out of place.
 */
export const ContextFrameSubmission = z
  .object({
    clientRequestId: z.uuid(),
    source: ContextSource,
    content: z.string().min(1).max(CONTEXT_TEXT_MAX),
    allocation: ContextAllocationRecord.optional(),
    ordering: BoundedContextOrderingReceipt.optional(),
    exposures: z.array(ContextExposureInput).max(CONTEXT_MAX_ARTIFACTS).default([]),
  })
  .superRefine(({ exposures }, context) => {
    const evaluated = new Set<string>();
    for (const [index, { artifactKind, artifactId, reason }] of exposures.entries()) {
      // The separator keeps the parts apart: without it, id "a1" with reason "2x" and id "a" with
      // reason "12x" would give the same key. The reason belongs to the key, so one artifact may
      // be weighed twice for different reasons.
      const key = [artifactKind, artifactId, reason].join("\0");
      if (evaluated.has(key)) {
        // The later entry gets the issue: if entries 0 and 2 are the same, it lands on index 2.
        addIssue(context, ["exposures", index], "A frame may evaluate one artifact/reason pair only once.");
      }
      evaluated.add(key);
    }
    const ordinals = exposures.filter((exposure) => exposure.included).map((exposure) => exposure.ordinal);
    // Sorts a copy and compares each ordinal with its place. Ordinals 1, 0 become 0, 1 and pass;
    // 0, 2 and 0, 0 both fail at place 1. An included exposure without an ordinal fails too, since
    // undefined equals no place. The zero defaults serve the types: sorting moves undefined to the
    // end without calling the comparator.
    const isContiguous = ordinals.toSorted((a = 0, b = 0) => a - b).every((ordinal, place) => ordinal === place);
    if (!isContiguous) {
      addIssue(context, ["exposures"], "Included exposure ordinals must be unique and contiguous from zero.");
    }
  });
export type ContextFrameSubmission = z.infer<typeof ContextFrameSubmission>;

/** Whether a frame reached the vendor's session. */
export const ContextDelivery = z
  .object({
    status: z.enum(["delivered", "failed"]),
    sessionId: Id.optional(),
    vendorSessionId: Id.optional(),
    failure: z.string().min(1).max(2000).optional(),
  })
  .superRefine(({ status, failure }, context) => {
    // Together with the next check, this makes failure present exactly when the status is failed.
    if (status === "failed" && failure === undefined) {
      addIssue(context, ["failure"], "A failed context delivery requires a bounded failure reason.");
    }
    if (status === "delivered" && failure !== undefined) {
      addIssue(context, ["failure"], "A delivered context frame cannot also claim failure.");
    }
  });
export type ContextDelivery = z.infer<typeof ContextDelivery>;

/** A session's history was condensed, by us or, as far as it says so, by the vendor. */
export const ContextCondensation = z
  .object({
    sourceResponseId: Id,
    origin: z.enum(["zova", "vendor_reported"]),
    inputFrameId: Id.optional(),
    outputFrameId: Id.optional(),
    summary: z.string().min(1).max(CONTEXT_TEXT_MAX).optional(),
    /** The byte at which the summary is inserted. */
    summaryOffset: z
      .int()
      .min(0)
      .max(4 * CONTEXT_TEXT_MAX)
      .optional(),
    /** The artifacts that were forgotten. */
    members: z
      .array(z.object({ artifactKind: ContextArtifactKind, artifactId: Id }))
      .max(CONTEXT_MAX_CONDENSED_MEMBERS)
      .default([]),
  })
  .superRefine((report, context) => {
    const { origin, inputFrameId, outputFrameId, summary, summaryOffset, members } = report;
    // A vendor's report may consist of its source response alone. The early return keeps the
    // demands below, which apply to our own condensations, from being made of it.
    if (origin === "vendor_reported") {
      if (summary !== undefined || members.length > 0) {
        addIssue(
          context,
          [],
          "Vendor-reported compaction may not invent a summary or forgotten members the vendor did not disclose.",
        );
      }
      return;
    }
    // Searches for undefined itself, so an offset of 0, a summary placed at the very start, counts
    // as given.
    if ([inputFrameId, outputFrameId, summary, summaryOffset].includes(undefined)) {
      addIssue(
        context,
        [],
        "A ZOVA condensation requires input/output frames, the exact summary, and its insertion byte offset.",
      );
    }
    // An omitted members list defaults to empty, so leaving it out is refused just like sending
    // none.
    if (members.length === 0) {
      addIssue(context, ["members"], "A ZOVA condensation must identify every forgotten artifact.");
    }
    // Without the first test, two absent ids would count as equal and be reported here, although
    // the check on required fields has already refused them.
    if (inputFrameId !== undefined && inputFrameId === outputFrameId) {
      addIssue(context, ["outputFrameId"], "A ZOVA condensation must produce a distinct output frame.");
    }
  });
export type ContextCondensation = z.infer<typeof ContextCondensation>;
