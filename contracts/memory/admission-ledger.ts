/*
 * Builds the strict schemas by which ledger rows are cited: proposals, policies, confirmations,
 * supports, and the invalidations that end them. Field groups for the row, for its time of
 * validity and for its fence are spread into the schemas, so a change to a group reaches all that
 * use it. Refinements then compare fields with one another, and a row that carries its
 * invalidation is checked against it. Verdicts are put together from these pieces.
 */
import { z } from "zod";
import { addIssue, OffsetTimestamp, PrefixedDigest, typedId } from "../base/forms.ts";
import { isAfter } from "./admission-subject.ts";
import { validateChildInvalidation, validateD12CCorroborationEvidence } from "./ledger-rules.ts";

// The coordinates by which rows of the append-only admission ledger are cited.

const MemoryNoteId = typedId("memory note id").refine(
  (id) => id.startsWith("mem-"),
  "memory note id must use the mem- namespace",
);
const PrincipalId = typedId("principal id");
const DecisionId = typedId("decision id");
const Version = typedId("version", 128);
const LedgerId = typedId("ledger id");
const AppendSequence = z.int().positive();

export const LedgerTime = OffsetTimestamp.max(64);

export const AdmissionTenant = z.strictObject({
  kind: z.enum(["local_install", "organization"]),
  id: typedId("tenant id"),
});
export type AdmissionTenant = z.infer<typeof AdmissionTenant>;

export const AdmissionMission = z.strictObject({ kind: z.enum(["chat", "task"]), id: typedId("mission id") });
export type AdmissionMission = z.infer<typeof AdmissionMission>;

/**
 * Binds a record to one tenant, workspace and mission. sameFence compares these three by name, so
 * a member added here goes uncompared until it is added there too.
 */
const fence = {
  tenant: AdmissionTenant,
  workspaceFingerprint: PrefixedDigest,
  mission: AdmissionMission,
};

/**
 * The claim identity stands beside the note id: the same note with another claim is another
 * subject, and evidence for the one does not serve the other.
 */
export const AdmissionSubject = z.strictObject({ noteId: MemoryNoteId, ...fence, claimIdentity: PrefixedDigest });
export type AdmissionSubject = z.infer<typeof AdmissionSubject>;

/** Whom a note is admitted for. */
export const RecipientScope = z.discriminatedUnion("kind", [
  z.strictObject({
    kind: z.enum(["job", "role", "crew", "operator"]),
    id: typedId("recipient id"),
    ...fence,
  }),
  z.strictObject({ kind: z.literal("mission"), ...fence }),
]);
export type RecipientScope = z.infer<typeof RecipientScope>;

/**
 * A job principal has jobId where the other two have id; the rule that supports come from
 * different jobs reads jobId.
 */
const HumanPrincipal = z.strictObject({ kind: z.literal("human"), id: PrincipalId });
const OrchestratorPrincipal = z.strictObject({ kind: z.literal("orchestrator"), id: PrincipalId });
const ExactJobPrincipal = z.strictObject({ kind: z.literal("exact_job"), jobId: PrincipalId });

/**
 * Common to all five coordinates. appendSequence gives the ledger order even when two rows were
 * recorded at the same instant.
 */
const row = {
  rowId: LedgerId,
  eventId: LedgerId,
  appendSequence: AppendSequence,
  recordedAt: LedgerTime,
  contentDigest: PrefixedDigest,
  authorityRef: typedId("authority reference"),
};

/**
 * An invalidation cannot tell by itself whether targetRowId is right; that is checked where its
 * parent row is parsed.
 */
export const InvalidationCoordinate = z
  .strictObject({
    kind: z.literal("invalidation_ledger_coordinate"),
    ...row,
    targetRowId: LedgerId,
    effectiveAt: LedgerTime,
    reason: z.enum(["reject", "supersede", "revoke", "policy_changed"]),
  })
  .superRefine(({ effectiveAt, recordedAt }, context) => {
    // Equal instants pass. Recorded at 12:00Z, an invalidation may take effect at 12:00Z or later,
    // but 11:59Z is refused, so it never reaches back over time already judged.
    if (isAfter(recordedAt, effectiveAt)) {
      addIssue(context, ["effectiveAt"], "invalidation cannot become effective before it was recorded");
    }
  });
export type InvalidationCoordinate = z.infer<typeof InvalidationCoordinate>;

/** A row that holds from some instant until it is invalidated. */
const revocableRow = { ...row, effectiveFrom: LedgerTime, invalidation: InvalidationCoordinate.nullable() };

export const ProposalCoordinate = z
  .strictObject({
    kind: z.literal("proposal_ledger_coordinate"),
    ...revocableRow,
    sourceKind: z.enum(["memory_note", "extractor", "handoff", "review", "deterministic_observer", "import", "human"]),
    sourceId: typedId("source id"),
    subject: AdmissionSubject,
  })
  .superRefine(validateChildInvalidation)
  .superRefine(({ contentDigest, subject }, context) => {
    // Ties the row to its claim: without this, a proposal could cite one content and count for a
    // subject with another.
    if (contentDigest !== subject.claimIdentity) {
      addIssue(context, ["contentDigest"], "proposal content digest must equal the subject claim identity");
    }
  });
export type ProposalCoordinate = z.infer<typeof ProposalCoordinate>;

/**
 * A policy carries the fence itself and no subject, since it speaks for a mission and not for a
 * single note.
 */
const policy = {
  kind: z.literal("policy_ledger_coordinate"),
  ...revocableRow,
  decisionId: DecisionId,
  policyVersion: Version,
  ...fence,
};

/**
 * The mode decides the coverage: "none" goes with no coverage and "legacy_ambient" with the
 * mission, so a mix of the two does not parse. The invalidation rule is attached to the union and
 * thus holds for both modes.
 */
export const PolicyCoordinate = z
  .discriminatedUnion("mode", [
    z.strictObject({
      ...policy,
      mode: z.literal("none"),
      coverage: z.strictObject({ kind: z.literal("none") }),
    }),
    z.strictObject({
      ...policy,
      mode: z.literal("legacy_ambient"),
      coverage: z.strictObject({ kind: z.literal("mission") }),
    }),
  ])
  .superRefine(validateChildInvalidation);
export type PolicyCoordinate = z.infer<typeof PolicyCoordinate>;

/**
 * Both kinds of principal parse here. The user of the row narrows it: corroboration asks for an
 * orchestrator, the human_confirmed tier for a human.
 */
export const ConfirmationCoordinate = z
  .strictObject({
    kind: z.literal("confirmation_ledger_coordinate"),
    ...revocableRow,
    confirmationId: DecisionId,
    principal: z.discriminatedUnion("kind", [HumanPrincipal, OrchestratorPrincipal]),
    subject: AdmissionSubject,
    decision: z.literal("confirm"),
  })
  .superRefine(validateChildInvalidation);
export type ConfirmationCoordinate = z.infer<typeof ConfirmationCoordinate>;

export const CorroborationSupportCoordinate = z
  .strictObject({
    kind: z.literal("corroboration_support_ledger_coordinate"),
    ...revocableRow,
    principal: ExactJobPrincipal,
    subject: AdmissionSubject,
  })
  .superRefine(validateChildInvalidation);
export type CorroborationSupportCoordinate = z.infer<typeof CorroborationSupportCoordinate>;

/**
 * The kind literals differ, so a row fits at most one member and their order here does not matter.
 */
export const AdmissionLedgerCoordinate = z.union([
  InvalidationCoordinate,
  ProposalCoordinate,
  PolicyCoordinate,
  ConfirmationCoordinate,
  CorroborationSupportCoordinate,
]);
export type AdmissionLedgerCoordinate = z.infer<typeof AdmissionLedgerCoordinate>;

/**
 * The least evidence is three rows, one confirmation and two supports; the refinement makes sure
 * that they are distinct and share one subject.
 */
export const D12CCorroborationEvidence = z
  .strictObject({
    kind: z.literal("d12_c_corroboration_evidence"),
    confirmation: ConfirmationCoordinate,
    supports: z.array(CorroborationSupportCoordinate).min(2).max(32),
  })
  .superRefine(validateD12CCorroborationEvidence);
export type D12CCorroborationEvidence = z.infer<typeof D12CCorroborationEvidence>;

/** The resolver's own row; `resolvedAt` is where it cut its view of the ledger. */
export const AdmissionResolverRow = z.strictObject({
  resolutionRowId: LedgerId,
  eventId: LedgerId,
  appendSequence: AppendSequence,
  resolverId: typedId("resolver id"),
  resolverVersion: Version,
  resolvedAt: LedgerTime,
});
export type AdmissionResolverRow = z.infer<typeof AdmissionResolverRow>;

/**
 * Cites a policy by copied members instead of embedding the row. The verdict holds the full policy
 * and compares the copies with it.
 */
export const LegacyPolicyEvidence = z.strictObject({
  kind: z.literal("legacy_policy_evidence"),
  policyRowId: LedgerId,
  policyContentDigest: PrefixedDigest,
  decisionId: DecisionId,
  policyVersion: Version,
});
export type LegacyPolicyEvidence = z.infer<typeof LegacyPolicyEvidence>;
