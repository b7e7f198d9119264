/*
 * Reads approvals from the store and withdraws those that nobody needs any more. Queries share one
 * column list and turn each row into a record through `approvalOf`. Pending, cancelled and decided
 * are separate facts: cancelling sets only `cancelled_at`, so a cancelled approval keeps its
 * pending status until it is decided. Every withdrawal is announced under the approval's topic,
 * which wakes callers that wait for it.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";

/**
 * The row as SQL gives it: evidence is still JSON text, and the members that bind an approval to
 * one tool call are null where the record leaves them out.
 */
interface ApprovalRow extends Omit<ApprovalRecord, "evidence" | Binding> {
  evidence: string | null;
  requestNonce: string | null;
  sessionGeneration: number | null;
  requestPayloadDigest: string | null;
}
type Binding = "requestNonce" | "sessionGeneration" | "requestPayloadDigest";

/**
 * The aliases have to match the members of `ApprovalRow`, because rows are passed on by spreading.
 * A column that is added to the record has to be added here too.
 */
const columns = `id, kind, status, task_id AS taskId, chat_id AS chatId, job_id AS jobId, requested_by AS requestedBy,
  reason, gate_tag AS gateTag, tool_name AS toolName, evidence, created_at AS createdAt, expires_at AS expiresAt,
  cancelled_at AS cancelledAt, decided_at AS decidedAt, decided_by AS decidedBy, decision_notes AS decisionNotes,
  nonce AS requestNonce, session_generation AS sessionGeneration, payload_digest AS requestPayloadDigest`;

export function getApproval(store: Store, approvalId: string): ApprovalRecord {
  const row = store.get<ApprovalRow>(`SELECT ${columns} FROM approvals WHERE id = ?`, [approvalId]);
  return row ? approvalOf(row) : refuse(404, "approval.not_found", "This approval doesn't exist.");
}

/** What waits for the operator, oldest first, then the newest decisions. */
export function listInbox(store: Store): ApprovalRecord[] {
  // At most 500 pending and 40 decided ones, so the inbox stays bounded however long the history
  // grows.
  return [...listPending(store, 500), ...listDecided(store, 40)];
}

export function listApprovals(store: Store, status?: ApprovalRecord["status"]): ApprovalRecord[] {
  // Pending ones have no decision time, so `listDecided` would never find them. Without a status
  // both lists are joined, pending first.
  if (status === "pending") return listPending(store);
  return [...(status ? [] : listPending(store)), ...listDecided(store, 1000, status)];
}

/**
 * The default of -1 means no limit, as SQLite reads a negative LIMIT. Sorting by id gives the
 * oldest first as long as ids grow with time.
 */
function listPending(store: Store, limit = -1): ApprovalRecord[] {
  const sql = `SELECT ${columns} FROM approvals WHERE status = 'pending' ORDER BY id LIMIT ?`;
  return store.all<ApprovalRow>(sql, [limit]).map(approvalOf);
}

function listDecided(store: Store, limit: number, status?: ApprovalRecord["status"]): ApprovalRecord[] {
  const { condition, values } = where({ status });
  const rows = store.all<ApprovalRow>(
    `SELECT ${columns} FROM approvals WHERE decided_at IS NOT NULL AND ${condition} ORDER BY decided_at DESC LIMIT @limit`,
    { ...values, limit },
  );
  return rows.map(approvalOf);
}

/** Those that the operator can still decide, oldest first. */
export function listOpen(store: Store, kind: ApprovalRecord["kind"], jobId?: string): ApprovalRecord[] {
  // Cancelled ones are excluded here although their status is still pending, so they don't count
  // towards the questions that a job may have open.
  const { condition, values } = where({ kind, job_id: jobId });
  const rows = store.all<ApprovalRow>(
    `SELECT ${columns} FROM approvals WHERE status = 'pending' AND cancelled_at IS NULL AND ${condition} ORDER BY id`,
    values,
  );
  return rows.map(approvalOf);
}

/** Announced with every decision about it. */
export function approvalTopic(approvalId: string): string {
  return `approval ${approvalId}`;
}

/** Cancelled ones stay in the inbox until the operator rejects them, but can't be approved any more. */
export function cancelApprovalsOfChat(store: Store, chatId: string): void {
  cancelWhere(store, "chat_id = ?", chatId);
}

/** Nobody is left who could use them. */
export function cancelPermissionsOfJob(store: Store, jobId: string): void {
  cancelWhere(store, "kind = 'command' AND job_id = ?", jobId);
}

/**
 * The condition becomes part of the SQL text, so callers pass fixed text and hand the variable
 * part over as `value`.
 */
function cancelWhere(store: Store, condition: string, value: string): void {
  const open = `${condition} AND status = 'pending' AND cancelled_at IS NULL`;
  // The ids have to be read before the update: afterwards `cancelled_at` is set and the same
  // condition finds none of them.
  const cancelled = store.all<{ id: string }>(`SELECT id FROM approvals WHERE ${open}`, [value]);
  store.run(`UPDATE approvals SET cancelled_at = ? WHERE ${open}`, [store.now(), value]);
  for (const { id } of cancelled) store.announce(approvalTopic(id));
}

/**
 * Null evidence stays null, while a null nonce, generation or digest is left out altogether. An
 * approval that belongs to no tool call therefore has no such members.
 */
function approvalOf({ evidence, requestNonce, sessionGeneration, requestPayloadDigest, ...row }: ApprovalRow) {
  return {
    ...row,
    evidence: evidence === null ? null : JSON.parse(evidence),
    ...(requestNonce !== null && { requestNonce }),
    ...(sessionGeneration !== null && { sessionGeneration }),
    ...(requestPayloadDigest !== null && { requestPayloadDigest }),
  };
}
