import type { ApprovalReceipt } from "@zova/contracts/approvals/approval-receipt";
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { Store } from "../storage/store.ts";

type ApprovalRow = Omit<ApprovalRecord, "evidence"> & { evidence: string | null };

const columns = `id, kind, status, task_id AS taskId, chat_id AS chatId, job_id AS jobId, requested_by AS requestedBy,
  reason, gate_tag AS gateTag, tool_name AS toolName, evidence, created_at AS createdAt, expires_at AS expiresAt,
  cancelled_at AS cancelledAt, decided_at AS decidedAt, decided_by AS decidedBy, decision_notes AS decisionNotes`;

/** What waits for the operator, oldest first, then the newest decisions. */
export function listInbox(store: Store): ApprovalRecord[] {
  const pending = `SELECT ${columns} FROM approvals WHERE status = 'pending' ORDER BY id LIMIT 500`;
  const decided = `SELECT ${columns} FROM approvals WHERE decided_at IS NOT NULL ORDER BY decided_at DESC LIMIT 40`;
  const rows = [...store.all<ApprovalRow>(pending), ...store.all<ApprovalRow>(decided)];
  return rows.map((row) => ({ ...row, evidence: row.evidence === null ? null : JSON.parse(row.evidence) }));
}

/** Cancelled ones stay in the inbox until the operator rejects them, but can't be approved any more. */
export function cancelApprovalsOfChat(store: Store, chatId: string): void {
  store.run("UPDATE approvals SET cancelled_at = ? WHERE chat_id = ? AND status = 'pending' AND cancelled_at IS NULL", [
    store.now(),
    chatId,
  ]);
}

export function listReceipts(store: Store, activeOnly: boolean): ApprovalReceipt[] {
  return store.all<ApprovalReceipt>(
    `SELECT id, task_id AS taskId, expires_at AS expiresAt, payload_digest AS payloadDigest
     FROM approval_receipts WHERE expires_at > ? ORDER BY expires_at DESC LIMIT 200`,
    [activeOnly ? store.now() : ""],
  );
}
