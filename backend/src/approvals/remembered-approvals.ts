/*
 * Remembers approved calls for a limited time and recognises them by the digest of their payload.
 * A receipt holds for one job, while a grant holds for a chat or task and so for other jobs there
 * too. Both get their expiry when they are stored, and the lookups compare it with the present
 * time, so an expired row covers no call even though it stays in its table. A grant can also be
 * revoked, and it counts its uses.
 */
import {
  APPROVAL_GRANT_MS,
  type ApprovalGrant,
  type ApprovalGrantDuration,
} from "@zova/contracts/approvals/approval-grant";
import type { ApprovalReceipt } from "@zova/contracts/approvals/approval-receipt";
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import type { ActionClass } from "./tool-action.ts";

/** What an approval is remembered by: the very same call, asked by a job. */
interface RememberedCall {
  jobId: string;
  /** The job's chat, else its task: chats and their own tasks share their ids. */
  grantTaskId: string;
  payloadDigest: string;
}

export function listReceipts(store: Store, activeOnly: boolean): ApprovalReceipt[] {
  return store.all<ApprovalReceipt>(
    `SELECT id, task_id AS taskId, expires_at AS expiresAt, payload_digest AS payloadDigest
     FROM approval_receipts WHERE expires_at > ? ORDER BY expires_at DESC LIMIT 200`,
    [activeOnly ? store.now() : ""],
  );
}

export function keepReceipt(store: Store, { id, taskId, jobId, requestPayloadDigest }: ApprovalRecord, ms: number) {
  store.insert("approval_receipts", {
    id: store.newId(),
    approval_id: id,
    task_id: taskId,
    job_id: jobId,
    payload_digest: requestPayloadDigest ?? "",
    expires_at: store.now(ms),
  });
}

/**
 * Job and digest must both match, so another job with the very same payload finds nothing. Looking
 * doesn't use the receipt up.
 */
export function hasReceipt(store: Store, { jobId, payloadDigest }: RememberedCall): boolean {
  const sql = "SELECT 1 FROM approval_receipts WHERE job_id = ? AND payload_digest = ? AND expires_at > ?";
  return store.get(sql, [jobId, payloadDigest, store.now()]) !== undefined;
}

interface GrantRow extends Omit<ApprovalGrant, "revokedAt" | "resolvedTarget"> {
  revokedAt: string | null;
  resolvedTarget: string | null;
}

/**
 * The target is no column of the grant: it comes from the evidence of the approval behind it, the
 * command first, else the path, and is null when there is neither.
 */
const columns = `id, task_id AS taskId, tool_name AS toolName, action_class AS actionClass, payload_digest AS payloadDigest,
  use_count AS useCount, expires_at AS expiresAt, revoked_at AS revokedAt,
  (SELECT coalesce(evidence ->> '$.details.command', evidence ->> '$.details.path')
   FROM approvals WHERE approvals.id = approval_id) AS resolvedTarget`;

/**
 * Spreading false adds nothing, so a null column leaves its member out of the grant.
 */
function grantOf({ revokedAt, resolvedTarget, ...row }: GrantRow): ApprovalGrant {
  return { ...row, ...(resolvedTarget !== null && { resolvedTarget }), ...(revokedAt !== null && { revokedAt }) };
}

export function listGrants(store: Store, activeOnly: boolean): ApprovalGrant[] {
  const rows = store.all<GrantRow>(
    `SELECT ${columns} FROM approval_grants ${activeOnly ? "WHERE revoked_at IS NULL AND expires_at > @now" : ""}
     ORDER BY id DESC LIMIT 200`,
    activeOnly ? { now: store.now() } : {},
  );
  return rows.map(grantOf);
}

function getGrant(store: Store, grantId: string): ApprovalGrant {
  const row = store.get<GrantRow>(`SELECT ${columns} FROM approval_grants WHERE id = ?`, [grantId]);
  return row ? grantOf(row) : refuse(404, "grant.not_found", "This grant doesn't exist.");
}

export function revokeGrant(store: Store, grantId: string): ApprovalGrant {
  // A second revocation matches no row and so keeps the first time. An unknown id changes nothing
  // here and gets its 404 from the lookup below.
  store.run("UPDATE approval_grants SET revoked_at = ? WHERE id = ? AND revoked_at IS NULL", [store.now(), grantId]);
  return getGrant(store, grantId);
}

export function keepGrant(
  store: Store,
  approval: ApprovalRecord,
  action: ActionClass,
  duration: ApprovalGrantDuration,
): ApprovalGrant {
  const id = store.newId();
  // The chat goes before the task, as in grantTaskId, or useGrant would miss the row: with chat c1
  // and task t7 the grant lies under c1.
  store.insert("approval_grants", {
    id,
    approval_id: approval.id,
    task_id: approval.chatId ?? approval.taskId,
    tool_name: approval.toolName ?? "",
    action_class: action,
    payload_digest: approval.requestPayloadDigest ?? "",
    expires_at: store.now(APPROVAL_GRANT_MS[duration]),
  });
  return getGrant(store, id);
}

/** Counts the use of a grant that covers the call; answers whether there is one. */
export function useGrant(store: Store, { grantTaskId, payloadDigest }: RememberedCall): boolean {
  // Choosing and counting are one statement, so no revocation can fall between them. If two grants
  // cover the call, only one is counted.
  const used = store.run(
    `UPDATE approval_grants SET use_count = use_count + 1 WHERE id = (
       SELECT id FROM approval_grants
       WHERE task_id = ? AND payload_digest = ? AND revoked_at IS NULL AND expires_at > ? LIMIT 1)`,
    [grantTaskId, payloadDigest, store.now()],
  );
  return used === 1;
}
