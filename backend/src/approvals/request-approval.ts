/*
 * Files an approval request for a job, or hands back the one that is still open. The right to ask
 * is checked before the job is read, so a caller without it learns nothing about the job. After
 * that the job's chat must be open, and the task and the agent named must be the job's own.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import { getOpenChat } from "../chats/chats.ts";
import type { Call } from "../http/call.ts";
import { refuse } from "../http/refusal.ts";
import { getJob } from "../jobs/jobs.ts";
import { listOpen } from "./approvals.ts";
import { fileApproval } from "./file-approval.ts";

export function requestApproval({ store, input, principal }: Call<"requestApproval">): ApprovalRecord {
  requireMayRequest(principal, input.kind);
  const job = getJob(store, input.jobId);
  if (job.chatId !== null) getOpenChat(store, job.chatId);
  if (job.taskId !== input.taskId) refuse(409, "task.foreign", "That task does not belong to this job.");
  if (job.vendor !== input.requestedBy) {
    refuse(409, "approval.attribution", "An approval is asked for in the name of the agent that did the work.");
  }
  // Requests with a gate tag ask about one certain action, so they can't stand in for a plain one
  // of the same kind.
  const open = listOpen(store, input.kind, job.id).find(({ gateTag }) => gateTag === null);
  return open ?? fileApproval(store, { ...input, job });
}

/** An orchestrator can ask for merges; only the runner and the desktop know when a chat needs a person to go on. */
function requireMayRequest(principal: Call["principal"], kind: "merge" | "gate"): void {
  const may =
    principal.kind === "operator" ||
    (principal.kind === "install" && principal.host !== null && kind === "gate") ||
    (principal.kind === "job" && isCoordinatorCapabilityMode(principal.mode) && kind === "merge");
  if (!may) refuse(403, "capability.tier", "This agent can't ask for that: its orchestrator can.");
}
