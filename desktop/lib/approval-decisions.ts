/*
 * Handles the operator's decisions on approvals, and the listing and revoking of remembered
 * grants. A decision passes several checks before it is sent: a chat is selected, the approval
 * exists, its task is checked against that chat, the selection hasn't moved, and the parts fit
 * together. Afterwards the monitor is polled and the operator is told whether the action was
 * remembered.
 */
import { buildApprovalDecision } from "@zova/client/approval-decision";
import type { ApprovalGrant } from "@zova/contracts/approvals/approval-grant";
import type { ApprovalKind } from "@zova/contracts/approvals/approval-record";
import type { Shell } from "@zova/shell/shell";
import type { ApprovalDecision } from "../shared/requests.ts";
import type { ApprovalsMonitor } from "./approvals-monitor.ts";
import { requireRendererRecordId, requireRendererTask } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import { type ChatDesk, holdSelection } from "./selected-chat.ts";

export interface DecisionDesk extends ChatDesk {
  readonly shell: Pick<Shell, "notify">;
  /**
   * Optional and not readonly, so it can be set after registration; it is read anew at each
   * decision.
   */
  approvalsMonitor?: Pick<ApprovalsMonitor, "poll">;
}

/** The operator decides what agents ask permission for, and takes back what he let them remember. */
export function registerApprovalDecisions({ handle }: RequestHandlers, desk: DecisionDesk): void {
  handle("resolveApproval", async (decision) => {
    const { approvalId, status, receiptTtlMs, grantDuration } = decision;
    // Taken before the first await, so that it holds the chat the operator was looking at when
    // deciding.
    const requireSameChat = holdSelection(desk);
    const { chatId } = desk.selection;
    if (!chatId) throw new Error("Select a chat before deciding an approval.");
    const approvals = await desk.client.listApprovals();
    const approval = approvals.find(({ id }) => id === approvalId);
    if (!approval) throw new Error("The requested approval does not exist.");
    await requireRendererTask(desk.client, chatId, approval.taskId);
    // Listing the approvals and checking the task both take time, in which another chat may have
    // been selected. Checked here, a change stops the decision before it is sent.
    requireSameChat("The selected chat changed before the decision.");
    // Needs the kind from the stored approval, not from the request, so it can't run before the
    // lookup.
    const refusal = decisionRefusal(decision, approval.kind);
    if (refusal) throw new Error(refusal);

    const surface = "ZOVA desktop";
    const decided = await desk.client.resolveApproval(
      buildApprovalDecision({ approvalId, status, surface, receiptTtlMs, grantDuration }),
    );
    // Not awaited, so the answer doesn't wait for the poll.
    void desk.approvalsMonitor?.poll();
    const { receiptSkipped, receiptSkippedReason, grant } = decided;
    // The approval itself went through; what was skipped is remembering it. The page gets the
    // reason as well, since it may be absent from the notice when the general text stands in for
    // it.
    if (receiptSkipped) {
      tell(
        desk,
        "Approved — this action type can't be remembered",
        receiptSkippedReason ?? "Only reads, edits inside the task radius, and configured checks can be remembered.",
      );
      return { receiptSkipped, receiptSkippedReason };
    }
    // Reached only when no receipt was skipped. A plain decision without a grant shows no notice
    // and answers with an empty object.
    if (grant) tell(desk, "Approved — and remembered for this chat", grantNotice(grant));
    return {};
  });

  handle("listApprovalGrants", (query) => desk.client.listApprovalGrants(query));

  handle("revokeApprovalGrant", ({ grantId }) =>
    desk.client.revokeApprovalGrant(requireRendererRecordId(grantId, "grant")),
  );
}

/** Why the parts of a decision don't go together. */
export function decisionRefusal(decision: ApprovalDecision, kind: ApprovalKind): string | null {
  const { status, receiptTtlMs, grantDuration, manualReview } = decision;
  // Presence is tested against undefined, so a receiptTtlMs of 0 still counts as a receipt and
  // can't be combined with a grant.
  const [isApproved, isReviewed, hasReceipt, hasGrant] = [
    status === "approved",
    manualReview !== undefined,
    receiptTtlMs !== undefined,
    grantDuration !== undefined,
  ];
  // The order decides which reason is given when several apply: a rejection with both a review and
  // a receipt is told that a review can accompany only an approval.
  const refusals: [boolean, string][] = [
    [isReviewed && !isApproved, "Manual merge review can accompany only an approval."],
    [isReviewed && hasReceipt, "Merge review and remembered-action receipts cannot be combined."],
    [isReviewed && kind !== "merge", "Manual review attestation is valid only for merge approvals."],
    [
      hasReceipt && hasGrant,
      "One decision carries one durable authority: send either a remembered-action receipt or a durable grade, never both.",
    ],
    [hasGrant && !isApproved, "A rejection cannot be remembered."],
    [isReviewed && hasGrant, "Merge review and durable approval grants cannot be combined."],
  ];
  // No rule applying means no refusal, which is null rather than an empty string.
  return refusals.find(([applies]) => applies)?.[1] ?? null;
}

/**
 * The default target is used when the grant names none, and the text then speaks of the exact
 * payload.
 */
function grantNotice({ id, toolName, resolvedTarget = "this exact payload", expiresAt }: ApprovalGrant): string {
  // Formatted in the locale and time zone of the process running this.
  const end = new Date(expiresAt).toLocaleString();
  return `${toolName} on ${resolvedTarget} will not ask again in this chat until ${end}. Revoke it any time: zova policy revoke --grant-id ${id}`;
}

function tell({ shell }: DecisionDesk, title: string, body: string): void {
  // The notice only informs: it makes no sound, and a click does nothing.
  shell.notify({ title, body, silent: true, clicked() {} });
}
