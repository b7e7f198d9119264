/*
 * Holds the rules between fields that the ledger and label schemas attach as Zod refinements. The
 * parameters are structural types, so nothing has to be imported from the schemas that import
 * these rules. A broken rule becomes an issue on the context, and the checks after it still run.
 */
import type { z } from "zod";
import { addIssue, valuesAreUnique } from "../base/forms.ts";
import { type AdmissionSubjectKeys, isAfter, sameSubject } from "./admission-subject.ts";

interface LedgerRow {
  rowId: string;
  appendSequence: number;
  recordedAt: string;
}

/** An invalidation is a ledger row of its own: it names the row that it ends and comes after it. */
export function validateChildInvalidation(
  row: LedgerRow & { invalidation: (LedgerRow & { targetRowId: string }) | null },
  context: z.RefinementCtx,
): void {
  const { invalidation } = row;
  if (!invalidation) return;
  if (invalidation.targetRowId !== row.rowId) {
    addIssue(context, ["invalidation", "targetRowId"], "invalidation must target its parent ledger row");
  }
  // The sequence must rise, but the recording times may be equal: a parent with sequence 7 and an
  // invalidation with 8, both at 12:00Z, pass; an invalidation with 7 does not.
  if (invalidation.appendSequence <= row.appendSequence || isAfter(row.recordedAt, invalidation.recordedAt)) {
    addIssue(context, ["invalidation", "appendSequence"], "invalidation must follow its parent in ledger order");
  }
}

interface LedgerCoordinate {
  rowId: string;
  eventId: string;
  appendSequence: number;
  subject: AdmissionSubjectKeys;
}

/** A vouched note rests on an orchestrator's confirmation and on supports of other jobs for the same subject. */
export function validateD12CCorroborationEvidence(
  evidence: {
    confirmation: LedgerCoordinate & { principal: { kind: string } };
    supports: readonly (LedgerCoordinate & { principal: { jobId: string } })[];
  },
  context: z.RefinementCtx,
): void {
  const { confirmation, supports } = evidence;
  if (confirmation.principal.kind !== "orchestrator") {
    addIssue(context, ["confirmation", "principal"], "D12-C corroboration requires an orchestrator confirmation");
  }
  if (!supports.every((support) => sameSubject(support.subject, confirmation.subject))) {
    addIssue(context, ["supports"], "D12-C supports must bind the confirmation subject");
  }
  const rows = [confirmation, ...supports];
  // Job ids are compared among the supports only, ledger coordinates across the confirmation and
  // supports together. Two supports of one job fail even with rows of their own, so no job counts
  // twice.
  const allDistinct = [
    supports.map((support) => support.principal.jobId),
    rows.map((row) => row.rowId),
    rows.map((row) => row.eventId),
    rows.map((row) => row.appendSequence),
  ].every(valuesAreUnique);
  if (!allDistinct) {
    addIssue(
      context,
      ["supports"],
      "D12-C confirmation/support ledger coordinates and exact-job principals must be distinct",
    );
  }
}

const reasonsWithEvidence = new Set(["floor_passed", "independence_proven"]);

export function validateCompactAdmissionEvidence(
  label: { admissionReason: string; visibilityMode?: string; admissionEvidence?: unknown },
  context: z.RefinementCtx,
): void {
  // Catches both mistakes at once: "floor_passed" without evidence gives true against false, a
  // legacy reason with evidence false against true.
  if (reasonsWithEvidence.has(label.admissionReason) !== (label.admissionEvidence !== undefined)) {
    addIssue(context, ["admissionEvidence"], "V2 reasons require exact evidence; legacy labels carry none");
  }
  // Holds in one direction only: "floor_passed" may go with either visibility mode.
  if (label.admissionReason === "legacy_same_chat_visibility" && label.visibilityMode !== "legacy_ambient") {
    addIssue(context, ["visibilityMode"], "Legacy visibility is legacy_ambient");
  }
}
