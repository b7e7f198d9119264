import type { z } from "zod";
import type { approvalOperations } from "./operations/approvals.ts";

export type ApprovalDecision = z.input<typeof approvalOperations.resolveApproval.input>;

/** What the brain takes for the operator's decision. Only an approval can be remembered. */
export function buildApprovalDecision({
  receiptTtlMs,
  grantDuration,
  ...decision
}: ApprovalDecision): ApprovalDecision {
  if (decision.status === "rejected") return decision;
  return {
    ...decision,
    ...(receiptTtlMs !== undefined && { receiptTtlMs }),
    ...(grantDuration !== undefined && { grantDuration }),
  };
}
