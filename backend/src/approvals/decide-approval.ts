/*
 * Settles one approval: checks that the decision is still possible, carries out its gate, stores
 * the decision and, if asked, remembers it for later calls. A refusal at any check throws before
 * the update, so the approval stays pending. The update is announced so that waiting agents
 * continue. The steps are meant to run in one transaction, which the handler opens.
 */
import type { ApprovalGrant } from "@zova/contracts/approvals/approval-grant";
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { Call } from "../http/call.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { approvalTopic, getApproval } from "./approvals.ts";
import { carryOutGate } from "./gate-actions.ts";
import { keepGrant, keepReceipt } from "./remembered-approvals.ts";
import { actionOfApproval } from "./tool-action.ts";

type Decision = Call<"resolveApproval">["input"];

/**
 * What became of the wish to remember: a grant, the reason why nothing was kept, or neither. A
 * kept receipt isn't reported.
 */
interface Remembered {
  receiptSkipped?: true;
  receiptSkippedReason?: string;
  grant?: ApprovalGrant;
}

/** The first decision counts. The same one again changes nothing; another one is refused. */
export function decideApproval(store: Store, decision: Decision): ApprovalRecord & Remembered {
  const { approvalId, status } = decision;
  const approval = getApproval(store, approvalId);
  // This comes before the checks, so repeating an approval neither runs its gate again nor fails
  // because the deadline has passed since. It also keeps no second receipt or grant.
  if (approval.status === status) return approval;
  if (approval.status !== "pending") refuse(409, "approval.decided", `This was already ${approval.status}.`);
  if (status === "approved") {
    // The gate runs only after these checks and before the status changes. If the state has moved,
    // it throws and nothing is recorded as approved.
    requireApprovable(approval, store.now());
    carryOutGate(store, approval);
  }
  store.run(
    `UPDATE approvals SET status = @status, surface = @surface, decision_notes = @notes, decided_at = @now,
       decided_by = 'operator' WHERE id = @approvalId`,
    { approvalId, status, surface: decision.surface, notes: decision.decisionNotes ?? null, now: store.now() },
  );
  store.announce(approvalTopic(approvalId));
  // `approval` was read before the update. That is enough for remembering, which works from what
  // was asked, and the answer itself is read afresh.
  return { ...getApproval(store, approvalId), ...(status === "approved" && remember(store, approval, decision)) };
}

/** What can't be approved can still be rejected, which takes it out of the inbox. */
function requireApprovable({ kind, evidence, cancelledAt, expiresAt }: ApprovalRecord, now: string): void {
  if (cancelledAt !== null) refuse(409, "approval.cancelled", "The agent doesn't wait for this any more: reject it.");
  // The times are compared as text, which needs one sortable format for both. An approval whose
  // deadline equals the present moment counts as expired.
  if (expiresAt !== null && expiresAt <= now) refuse(409, "approval.expired", "This waited too long: reject it.");
  if (kind === "command" && evidence === null) {
    refuse(409, "approval.unproven", "Nothing shows what this would do: reject it, so that the agent asks again.");
  }
  if (kind === "merge") {
    refuse(409, "review.unavailable", "Independent review is unavailable, so this work can't be merged from here yet.");
  }
}

/**
 * A rejection is never remembered, as this runs only for approvals. If both a duration and a
 * receipt time are given, the grant wins and no receipt is kept.
 */
function remember(store: Store, approval: ApprovalRecord, { receiptTtlMs, grantDuration }: Decision): Remembered {
  if (receiptTtlMs === undefined && grantDuration === undefined) return {};
  // Gates, merges and the like are treated as `other`, so asking to remember them leaves the
  // approval valid and reports the skip.
  const action = approval.kind === "command" ? actionOfApproval(approval).class : "other";
  if (action === "other" || action === "network") {
    return { receiptSkipped: true, receiptSkippedReason: "Only commands and work on files can be remembered." };
  }
  if (grantDuration) return { grant: keepGrant(store, approval, action, grantDuration) };
  keepReceipt(store, approval, receiptTtlMs ?? 0);
  return {};
}
