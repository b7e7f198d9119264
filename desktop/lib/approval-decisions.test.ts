/*
 * Checks which combinations of decision, review, receipt and grant are refused, and with what
 * reason. The rows call decisionRefusal directly, so no desk or client is needed.
 */
import type { ApprovalKind } from "@zova/contracts/approvals/approval-record";
import { expect, test } from "vitest";
import type { ApprovalDecision } from "../shared/requests.ts";
import { decisionRefusal } from "./approval-decisions.ts";

const approved = { approvalId: "a", status: "approved" } as const;
const rejected = { approvalId: "a", status: "rejected" } as const;

// A refused row breaks a single rule, so its outcome doesn't depend on the order in which the
// rules are tried. A receipt length sent with a rejection is accepted.
test.each<[ApprovalDecision, ApprovalKind, string | null]>([
  [{ ...approved, receiptTtlMs: 1 }, "command", null],
  [{ ...rejected, receiptTtlMs: 1 }, "command", null],
  [{ ...approved, manualReview: {} }, "merge", null],
  [{ ...approved, manualReview: {} }, "command", "valid only for merge approvals"],
  [{ ...rejected, manualReview: {} }, "merge", "can accompany only an approval"],
  [{ ...approved, manualReview: {}, receiptTtlMs: 1 }, "merge", "receipts cannot be combined"],
  [{ ...approved, manualReview: {}, grantDuration: "always" }, "merge", "grants cannot be combined"],
  [{ ...approved, receiptTtlMs: 1, grantDuration: "always" }, "command", "one durable authority"],
  [{ ...rejected, grantDuration: "always" }, "command", "A rejection cannot be remembered."],
])("%j of a %s", (decision, kind, refusal) => {
  const said = decisionRefusal(decision, kind);
  // A fragment of the message is enough, but an accepted combination must give exactly null.
  if (refusal) expect(said).toContain(refusal);
  else expect(said).toBeNull();
});
