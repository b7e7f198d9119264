/*
 * Describes how the data that flows into an action stands on each taint property, and the evidence
 * that may settle one. TaintRecord has one member for each TaintProperty, and TaintEvidence is
 * checked against TaintEvidenceScope, so evidence can only name a property that its kind may
 * satisfy.
 */
import { z } from "zod";
import { addIssue, BareDigest, OffsetTimestamp } from "../base/forms.ts";
import { opaqueText } from "../base/opaque-text.ts";

const OpaqueText = opaqueText(512);
/**
 * A list of 129 is refused, not cut, so the writer must shorten it and set `overflow`. The schema
 * doesn't check that the flag fits the list.
 */
const OpaqueTexts = z.array(OpaqueText).max(128);

/** What is weighed of the data that flows into an action. */
export const TaintProperty = z.enum([
  "origin",
  "verification",
  "confirmation",
  "authority",
  "sensitivity",
  "freshness",
  "injection",
  "secret",
  "tenant",
]);
export type TaintProperty = z.infer<typeof TaintProperty>;

export const TaintPropertyStatus = z.enum(["satisfied", "unknown", "failed"]);
export type TaintPropertyStatus = z.infer<typeof TaintPropertyStatus>;

/**
 * "unknown" is a level of its own: a record must state it, since `sensitivity` can't be left out.
 */
export const SensitivityLevel = z.enum(["public", "internal", "restricted", "unknown", "forbidden"]);
export type SensitivityLevel = z.infer<typeof SensitivityLevel>;

/** `overflow`: there were more sources or obligations than the list holds. */
export const TaintRecord = z.strictObject({
  origin: z.strictObject({ status: TaintPropertyStatus, sources: OpaqueTexts, overflow: z.boolean() }),
  verification: TaintPropertyStatus,
  confirmation: TaintPropertyStatus,
  authority: z.strictObject({ obligations: OpaqueTexts, overflow: z.boolean() }),
  sensitivity: SensitivityLevel,
  freshness: TaintPropertyStatus,
  injection: TaintPropertyStatus,
  secret: TaintPropertyStatus,
  tenant: z.strictObject({ binding: OpaqueText.nullable(), status: z.enum(["bound", "unknown", "foreign"]) }),
});
export type TaintRecord = z.infer<typeof TaintRecord>;

export const TaintEvidenceKind = z.enum(["grounding", "corroboration", "confirmation", "redaction", "policy"]);
export type TaintEvidenceKind = z.infer<typeof TaintEvidenceKind>;

/** The properties that each kind of evidence may satisfy. */
export const TaintEvidenceScope: Readonly<Record<TaintEvidenceKind, readonly TaintProperty[]>> = {
  grounding: ["verification", "freshness"],
  corroboration: [],
  confirmation: ["confirmation"],
  redaction: ["secret", "sensitivity"],
  policy: ["authority"],
};

/**
 * A failed result parses like a passed one, and expiresAt isn't compared with observedAt or the
 * clock. Whoever uses the evidence has to look at both.
 */
export const TaintEvidence = z
  .strictObject({
    evidenceId: OpaqueText,
    kind: TaintEvidenceKind,
    property: TaintProperty,
    inputDigest: BareDigest,
    outputDigest: BareDigest.nullable(),
    verifier: z.string().min(1).max(128),
    verifierVersion: z.string().min(1).max(64),
    satisfiedObligations: OpaqueTexts,
    measuredSensitivity: SensitivityLevel.nullable(),
    result: z.enum(["pass", "fail"]),
    observedAt: OffsetTimestamp,
    expiresAt: OffsetTimestamp.nullable(),
  })
  .superRefine(({ kind, property }, context) => {
    // Grounding that names "secret" is refused, since its scope is verification and freshness.
    // Corroboration has an empty scope and is refused whatever it names, and no kind covers
    // origin, injection or tenant.
    if (!TaintEvidenceScope[kind].includes(property)) {
      addIssue(context, ["property"], `${kind} cannot satisfy ${property}`);
    }
  });
export type TaintEvidence = z.infer<typeof TaintEvidence>;
