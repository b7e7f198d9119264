/*
 * Checks a verdict on one memory note against the ledger rows it cites. The tier picks a strict
 * shape; then the rules common to all tiers run, followed by those of the one tier. Two instants
 * matter throughout: evaluatedAt, when the evidence must be in force, and the resolver's
 * resolvedAt, after which no cited row may have been recorded. A broken rule is added to the
 * context as an issue and checking goes on, so one parse can report several.
 */
import { z } from "zod";
import { addIssue } from "../base/forms.ts";
import {
  AdmissionResolverRow,
  AdmissionSubject,
  ConfirmationCoordinate,
  D12CCorroborationEvidence,
  LedgerTime,
  LegacyPolicyEvidence,
  PolicyCoordinate,
  ProposalCoordinate,
  RecipientScope,
} from "./admission-ledger.ts";
import { activeAt, isAfter, sameFence, sameSubject } from "./admission-subject.ts";

/**
 * Even a pending verdict cites a proposal and a policy. That no policy admits the note is said by
 * a policy row of mode "none", not by leaving the member out.
 */
const common = {
  version: z.literal(2),
  server: AdmissionResolverRow,
  evaluatedAt: LedgerTime,
  subject: AdmissionSubject,
  recipientScope: RecipientScope,
  proposal: ProposalCoordinate,
  policy: PolicyCoordinate,
};

const PendingVerdict = z.strictObject({
  ...common,
  tier: z.literal("pending"),
  reason: z.literal("no_admission_evidence"),
  admissionEvidence: z.null(),
});

/**
 * Verdicts take only the legacy reasons for the two crew tiers: "floor_passed" and
 * "independence_proven", which a label may carry, do not parse here.
 */
const VisibleVerdict = z.strictObject({
  ...common,
  tier: z.literal("crew_visible_unvouched"),
  reason: z.literal("legacy_same_chat_visibility"),
  admissionEvidence: LegacyPolicyEvidence,
  visibilityMode: z.literal("legacy_ambient"),
});

const CrewVouchedVerdict = z.strictObject({
  ...common,
  tier: z.literal("crew_vouched"),
  reason: z.literal("legacy_vouch_independence_unproven"),
  admissionEvidence: D12CCorroborationEvidence,
});

const HumanConfirmedVerdict = z.strictObject({
  ...common,
  tier: z.literal("human_confirmed"),
  reason: z.literal("human_confirmation"),
  admissionEvidence: ConfirmationCoordinate,
});

/** For one note and one recipient at one moment: how far the note is admitted, and the ledger rows that prove it. */
export const AdmissionVerdict = z
  .discriminatedUnion("tier", [PendingVerdict, VisibleVerdict, CrewVouchedVerdict, HumanConfirmedVerdict])
  .superRefine(validateG0Verdict);
export type AdmissionVerdict = z.infer<
  typeof PendingVerdict | typeof VisibleVerdict | typeof CrewVouchedVerdict | typeof HumanConfirmedVerdict
>;

/** The rows that a verdict cites belong to its subject, were on record when it was made, and prove its tier. */
export function validateG0Verdict(verdict: AdmissionVerdict, context: z.RefinementCtx): void {
  validateCommonVerdict(verdict, context);
  if (verdict.tier === "pending") validatePending(verdict, context);
  if (verdict.tier === "crew_visible_unvouched") validateVisible(verdict, context);
  if (verdict.tier === "crew_vouched") validateCrewVouchedVerdict(verdict, context);
  if (verdict.tier === "human_confirmed") validateHumanConfirmationVerdict(verdict, context);
}

function validateCommonVerdict(verdict: AdmissionVerdict, context: z.RefinementCtx): void {
  const { subject, recipientScope, proposal, policy, server, evaluatedAt } = verdict;
  // The recipient's own kind and id play no part in this: a note may be admitted for another job
  // or role, but not across tenant, workspace or mission.
  if (!sameFence(recipientScope, subject)) {
    addIssue(context, ["recipientScope"], "recipient fence must match subject");
  }
  if (!sameSubject(proposal.subject, subject)) {
    addIssue(context, ["proposal", "subject"], "proposal must match subject");
  }
  if (!sameFence(policy, subject)) addIssue(context, ["policy"], "policy fence must match subject");
  validateResolverCut(verdict, context);
  // Stricter than the resolver cut. With a cut at 12:00Z and an evaluation at 11:00Z, a proposal
  // recorded at 11:30Z passes the cut but fails here. Whether the policy is active is left to the
  // tier rules, because a verdict may rightly cite one that is not.
  const reachesBeyondCut =
    isAfter(evaluatedAt, server.resolvedAt) ||
    isAfter(proposal.recordedAt, evaluatedAt) ||
    isAfter(policy.recordedAt, evaluatedAt) ||
    !activeAt(proposal, evaluatedAt);
  if (reachesBeyondCut) {
    addIssue(context, ["evaluatedAt"], "verdict uses evidence outside its evaluation cut");
  }
}

type CitedRow = Pick<ProposalCoordinate, "recordedAt" | "invalidation">;

function validateRowAtResolverCut(row: CitedRow, cut: string, path: PropertyKey[], context: z.RefinementCtx): void {
  if (isAfter(row.recordedAt, cut)) addIssue(context, path, "ledger evidence postdates the resolver cut");
  // The invalidation is a row with its own recording time. Recorded after the cut, it could not
  // have been in the resolver's view, even if its parent was.
  if (row.invalidation && isAfter(row.invalidation.recordedAt, cut)) {
    addIssue(context, [...path, "invalidation"], "nested invalidation postdates the resolver cut");
  }
}

function validateResolverCut(verdict: AdmissionVerdict, context: z.RefinementCtx): void {
  const check = (row: CitedRow, path: PropertyKey[]) =>
    validateRowAtResolverCut(row, verdict.server.resolvedAt, path, context);
  check(verdict.proposal, ["proposal"]);
  check(verdict.policy, ["policy"]);
  // The other tiers need no check of their evidence: pending has none, and the visible tier only
  // cites the policy, which was checked above.
  if (verdict.tier === "human_confirmed") check(verdict.admissionEvidence, ["admissionEvidence"]);
  if (verdict.tier === "crew_vouched") {
    const { confirmation, supports } = verdict.admissionEvidence;
    check(confirmation, ["admissionEvidence", "confirmation"]);
    for (const [index, support] of supports.entries()) check(support, ["admissionEvidence", "supports", index]);
  }
}

/** Whether the policy makes the note visible to the recipient without any vouching. An operator is never covered. */
function legacyPolicyCovers({ policy, recipientScope, evaluatedAt }: AdmissionVerdict): boolean {
  // The span includes its start and excludes its end: a policy effective from 10:00Z and
  // invalidated at 12:00Z covers 10:00Z but no longer 12:00Z.
  return policy.mode === "legacy_ambient" && recipientScope.kind !== "operator" && activeAt(policy, evaluatedAt);
}

function validatePending(verdict: AdmissionVerdict, context: z.RefinementCtx): void {
  // The same test as in validateVisible, turned round, so the two tiers exclude each other. For an
  // operator, pending passes even under an active ambient policy.
  if (legacyPolicyCovers(verdict)) {
    addIssue(context, ["policy"], "pending cannot carry an active covering legacy policy");
  }
}

function validateVisible(verdict: z.infer<typeof VisibleVerdict>, context: z.RefinementCtx): void {
  if (!legacyPolicyCovers(verdict)) {
    addIssue(context, ["policy"], "legacy visibility requires an active covering policy");
  }
  const { policy, admissionEvidence: evidence } = verdict;
  // All four must agree: evidence that names another row fails even when decision and version are
  // the same.
  const namesThePolicy =
    evidence.policyRowId === policy.rowId &&
    evidence.policyContentDigest === policy.contentDigest &&
    evidence.decisionId === policy.decisionId &&
    evidence.policyVersion === policy.policyVersion;
  if (!namesThePolicy) {
    addIssue(context, ["admissionEvidence"], "legacy evidence must match policy row/digest/decision/version");
  }
}

/**
 * Shared by the two tiers that rest on a confirmation. The caller passes the principal its tier
 * asks for, as the row's schema accepts both, and the path under which issues are reported.
 */
function validateCurrentConfirmation(
  { subject, evaluatedAt }: Pick<AdmissionVerdict, "subject" | "evaluatedAt">,
  confirmation: ConfirmationCoordinate,
  principalKind: "human" | "orchestrator",
  path: PropertyKey[],
  context: z.RefinementCtx,
): void {
  if (!sameSubject(confirmation.subject, subject)) {
    addIssue(context, [...path, "subject"], "confirmation must match subject");
  }
  if (confirmation.principal.kind !== principalKind) {
    addIssue(context, [...path, "principal"], "confirmation principal does not match tier");
  }
  if (!inForceAt(confirmation, evaluatedAt)) {
    addIssue(context, path, "confirmation is not active at evaluation");
  }
}

function validateHumanConfirmationVerdict(
  verdict: z.infer<typeof HumanConfirmedVerdict>,
  context: z.RefinementCtx,
): void {
  validateCurrentConfirmation(verdict, verdict.admissionEvidence, "human", ["admissionEvidence"], context);
}

function validateCrewVouchedVerdict(verdict: z.infer<typeof CrewVouchedVerdict>, context: z.RefinementCtx): void {
  const { confirmation, supports } = verdict.admissionEvidence;
  validateCurrentConfirmation(verdict, confirmation, "orchestrator", ["admissionEvidence", "confirmation"], context);
  // The evidence schema has already matched the supports with the confirmation; here they are tied
  // to the verdict's own subject and moment. One lapsed support fails the verdict even if two
  // others still hold.
  const allHold = supports.every(
    (support) => sameSubject(support.subject, verdict.subject) && inForceAt(support, verdict.evaluatedAt),
  );
  if (!allHold) {
    addIssue(
      context,
      ["admissionEvidence", "supports"],
      "D12-C supports must match the subject and be active at evaluation",
    );
  }
}

/**
 * Asks that a row was known as well as effective: one effective from 09:00Z but recorded at 11:00Z
 * does not count at 10:00Z, though activeAt alone would accept it.
 */
function inForceAt(row: Parameters<typeof activeAt>[0] & { recordedAt: string }, instant: string): boolean {
  return !isAfter(row.recordedAt, instant) && activeAt(row, instant);
}
