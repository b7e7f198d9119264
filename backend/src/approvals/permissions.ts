/*
 * Decides whether an agent's tool call may run at once or has to wait for the operator, and later
 * lets an approved call be used a single time. A request is turned into evidence with a digest,
 * and that digest is what receipts and grants are matched by. If no ground permits the call, an
 * approval is filed; consent given later can still approve it. Consuming checks the stored row and
 * marks it as used. When a job ends, its open questions are withdrawn.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { PermissionRefusalCode } from "@zova/contracts/permission/request";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { isCoveredByConsent } from "../consent/covered-by-consent.ts";
import { recordEvent } from "../events/events.ts";
import { refuse } from "../http/refusal.ts";
import { onJobEnded } from "../jobs/end-job.ts";
import { getJob } from "../jobs/jobs.ts";
import type { Store } from "../storage/store.ts";
import { approvalTopic, cancelPermissionsOfJob, listOpen } from "./approvals.ts";
import { fileApproval } from "./file-approval.ts";
import { evidenceOf } from "./permission-evidence.ts";
import { hasReceipt, useGrant } from "./remembered-approvals.ts";
import { actionOf, actionOfApproval, isAllowedByPosture, type ToolCall } from "./tool-action.ts";

/**
 * Counts the open tool questions of a single job; cancelled and decided ones don't count.
 */
const MOST_OPEN = 20;

// Registered when this module is loaded. Without it, questions of an ended job would stay
// approvable although no agent is left to act on them.
onJobEnded((store, job) => cancelPermissionsOfJob(store, job.id));

type PermissionAnswer = { allowed: true } | { allowed: false; approval: ApprovalRecord };

/** What nobody has to be asked about is allowed at once; everything else waits for the operator. */
export function requestPermission(
  store: Store,
  job: DispatchJob,
  call: ToolCall & { reason?: string | undefined },
): PermissionAnswer {
  const { toolName, input } = call;
  // Built before any permit is looked up, so a call that is too long or ambiguous is refused even
  // where consent or a grant would cover it.
  const evidence = evidenceOf({ toolName, input }, folderOf(job));
  const permit = permitOf(store, job, call, evidence.payloadDigest ?? "");
  if (permit) {
    noteAutomatic(store, job, toolName, permit);
    return { allowed: true };
  }
  // Comes after the permits: an agent with 20 open questions can still make calls that need none,
  // but its next question is refused.
  if (listOpen(store, "command", job.id).length >= MOST_OPEN) {
    refuse(409, "permission.too_many", `This agent already waits for ${MOST_OPEN} decisions.`);
  }
  // A missing or blank reason falls back to the name of the tool, so the operator always has a
  // line to read.
  const reason = call.reason?.trim().slice(0, 300) || `Use ${toolName}`;
  return {
    allowed: false,
    approval: fileApproval(store, { kind: "command", job, reason, call: { toolName, evidence } }),
  };
}

type Permit = "posture" | "receipt" | "grant" | "consent";

/**
 * The order matters. Using a grant counts the use, so it is tried only after the posture and the
 * receipt have failed to cover the call, and the ground returned here is the one that the trail
 * records.
 */
function permitOf(store: Store, job: DispatchJob, call: ToolCall, payloadDigest: string): Permit | undefined {
  const action = actionOf(call);
  // Receipts are looked up by job, grants by chat, or by task when the job has no chat. A grant
  // can therefore serve a later job in the same chat, while a receipt ends with its job.
  const remembered = { jobId: job.id, grantTaskId: job.chatId ?? job.taskId, payloadDigest };
  if (isAllowedByPosture(action, folderOf(job))) return "posture";
  if (hasReceipt(store, remembered)) return "receipt";
  if (useGrant(store, remembered)) return "grant";
  return isCoveredByConsent(store, job, action.class) ? "consent" : undefined;
}

/**
 * The folder where the job really runs comes first; the workspace is only the fallback. Both the
 * evidence and the posture check use it, so the operator sees the same folder that is judged.
 */
function folderOf({ executionPath, workspacePath }: DispatchJob): string | null {
  return executionPath ?? workspacePath;
}

function noteAutomatic(store: Store, job: DispatchJob, toolName: string, by: Permit): void {
  recordEvent(store, {
    kind: "approval.auto",
    laneId: job.vendor,
    message: `${vendorLabel(job.vendor)} may use ${toolName}`,
    taskId: job.taskId,
    chatId: job.chatId,
    jobId: job.id,
    metadata: { by },
  });
}

/** For consent that is given after agents had asked. */
export function approveWaitingByConsent(store: Store): void {
  // Cancelled questions aren't listed, so consent can't revive them. Those that consent doesn't
  // cover stay open for the operator.
  for (const approval of listOpen(store, "command")) {
    const job = getJob(store, approval.jobId ?? "");
    if (!isCoveredByConsent(store, job, actionOfApproval(approval).class)) continue;
    store.run("UPDATE approvals SET status = 'approved', decided_at = ?, decided_by = 'consent' WHERE id = ?", [
      store.now(),
      approval.id,
    ]);
    noteAutomatic(store, job, approval.toolName ?? "", "consent");
    // Wakes the agent that waits in `consumePermission`; the approval still has to be consumed
    // like one given by hand.
    store.announce(approvalTopic(approval.id));
  }
}

/** Uses up an allowance. */
export function consumePermission(store: Store, jobId: string, approvalId: string, nonce: string): void {
  // The job is part of the condition, so an approval that belongs to another job is answered as
  // not found.
  const row = store.get<PermissionRow>(
    `SELECT kind, status, nonce, expires_at AS expiresAt, cancelled_at AS cancelledAt, consumed_at AS consumedAt,
            decision_notes AS notes
     FROM approvals WHERE id = ? AND job_id = ?`,
    [approvalId, jobId],
  );
  if (!row) refuse(404, "permission.not_found", "This permission doesn't exist.");
  const code = refusalOf(row, nonce, store.now());
  // Only a refusal by the operator carries the notes on to the agent, as in `The operator refused
  // this. Use what is there.`
  const why = code === "not_approved" && row.notes ? ` ${row.notes}` : "";
  if (code) refuse(409, `permission.${code}`, refusals[code] + why);
  // The check above and this update have to share one transaction. Otherwise two calls could both
  // read an empty `consumed_at` and both be allowed.
  store.run("UPDATE approvals SET consumed_at = ? WHERE id = ?", [store.now(), approvalId]);
}

interface PermissionRow {
  kind: ApprovalRecord["kind"];
  status: ApprovalRecord["status"];
  nonce: string | null;
  expiresAt: string | null;
  cancelledAt: string | null;
  consumedAt: string | null;
  notes: string | null;
}

const refusals = {
  not_command: "This approval permits no tool call.",
  identity_mismatch: "This permission was given for another call.",
  not_approved: "The operator refused this.",
  cancelled: "The question was withdrawn before it was decided.",
  already_consumed: "This permission was used before.",
  expired: "Nobody decided in time.",
} satisfies Partial<Record<PermissionRefusalCode, string>>;

/**
 * The first match decides what the agent is told. The nonce comes early, so a caller with the
 * wrong one learns nothing about the decision.
 */
function refusalOf(row: PermissionRow, nonce: string, now: string): keyof typeof refusals | undefined {
  if (row.kind !== "command") return "not_command";
  if (row.nonce !== nonce) return "identity_mismatch";
  // Only while it is still pending: once the operator has rejected a withdrawn question, the agent
  // hears of the refusal and its notes instead.
  if (row.cancelledAt !== null && row.status === "pending") return "cancelled";
  // The deadline also covers the use: an approved permission that isn't consumed before
  // `expiresAt` no longer works.
  if (row.expiresAt !== null && row.expiresAt <= now) return "expired";
  if (row.status !== "approved") return "not_approved";
  return row.consumedAt === null ? undefined : "already_consumed";
}
