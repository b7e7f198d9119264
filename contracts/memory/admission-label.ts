/*
 * Parses the compact label that tells how far a memory note is admitted. The tier picks a branch
 * of the union, which fixes the reasons and members allowed beside it; the two crew tiers then
 * pass through a shared rule that ties evidence to the reason. A wider record can be handed in as
 * well: its label members are picked out first and then parsed by the same union.
 */
import { z } from "zod";
import { BareDigest } from "../base/forms.ts";
import { validateCompactAdmissionEvidence } from "./ledger-rules.ts";

/** Lowest first. */
export const AdmissionTier = z.enum(["pending", "crew_visible_unvouched", "crew_vouched", "human_confirmed"]);
export type AdmissionTier = z.infer<typeof AdmissionTier>;

/**
 * An artifact id has at most 128 characters: "ing-", one letter or digit, and up to 123 more.
 */
export const CompactAdmissionEvidence = z.strictObject({
  version: z.literal(2),
  artifactId: z.string().regex(/^ing-[A-Za-z0-9][A-Za-z0-9_.:-]{0,123}$/),
  noteTextDigest: BareDigest,
  recipientScopeDigest: BareDigest,
  policyVersion: z.string().regex(/^[A-Za-z0-9][A-Za-z0-9._-]{0,63}$/),
});
export type CompactAdmissionEvidence = z.infer<typeof CompactAdmissionEvidence>;

/** How far a memory note is admitted, and why. */
export const MemoryAdmissionLabel = z.discriminatedUnion("admissionTier", [
  z.strictObject({
    admissionTier: z.literal("pending"),
    admissionReason: z.literal("no_admission_evidence"),
  }),
  z
    .strictObject({
      admissionTier: z.literal("crew_visible_unvouched"),
      admissionReason: z.enum(["legacy_same_chat_visibility", "floor_passed"]),
      visibilityMode: z.enum(["legacy_ambient", "targeted"]),
      admissionEvidence: CompactAdmissionEvidence.optional(),
    })
    .superRefine(validateCompactAdmissionEvidence),
  z
    .strictObject({
      admissionTier: z.literal("crew_vouched"),
      admissionReason: z.enum(["legacy_vouch_independence_unproven", "independence_proven"]),
      admissionEvidence: CompactAdmissionEvidence.optional(),
    })
    .superRefine(validateCompactAdmissionEvidence),
  z.strictObject({
    admissionTier: z.literal("human_confirmed"),
    admissionReason: z.literal("human_confirmation"),
  }),
]);
export type MemoryAdmissionLabel = z.infer<typeof MemoryAdmissionLabel>;

/**
 * Must list each member that a branch of the union declares: one left out here would be dropped
 * before parsing instead of being checked.
 */
export const admissionLabelMembers = [
  "admissionTier",
  "admissionReason",
  "visibilityMode",
  "admissionEvidence",
] as const;

const NoLabel = z.strictObject({});

/** The label that a record's members form, or none when it has none of them. Throws when they don't fit together. */
export function parseOptionalMemoryAdmissionLabel(
  record: Partial<Record<(typeof admissionLabelMembers)[number], unknown>>,
): MemoryAdmissionLabel | undefined {
  // An explicit undefined counts as absent. Null is kept, and then fails the parse.
  const present = Object.fromEntries(
    admissionLabelMembers.filter((name) => record[name] !== undefined).map((name) => [name, record[name]]),
  );
  if ("admissionTier" in present) return MemoryAdmissionLabel.parse(present);
  // Without a tier no other member may stand: a lone visibilityMode is an unknown key to the empty
  // strict object, so this throws.
  NoLabel.parse(present);
  return undefined;
}
