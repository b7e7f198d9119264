/*
 * Picks the latest decided approval that belongs to a session and words it as kind, status, time
 * and notes.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { DesktopState } from "../../shared/desktop-state.ts";

/** The newest decision on a session's approvals, in one line. */
export function lastDecision(session: { chatId: string; taskId: string }, state: DesktopState): string | undefined {
  // Offline, no decision is reported, even if the state still holds some.
  if (!state.online) return undefined;
  const jobIds = new Set(state.dispatchJobs.filter((job) => job.chatId === session.chatId).map((job) => job.id));
  // A job's approval belongs through that job alone; the task is compared only when no job is
  // named.
  const belongs = (approval: ApprovalRecord) =>
    approval.jobId ? jobIds.has(approval.jobId) : approval.taskId === session.taskId;
  // Times are compared as text, so they must share one sortable format. A missing time loses to a
  // present one, and on a tie the earlier entry stays.
  const newest = state.decidedApprovals
    .filter(belongs)
    .reduce<ApprovalRecord | undefined>(
      (latest, one) => (latest && (latest.decidedAt ?? "") >= (one.decidedAt ?? "") ? latest : one),
      undefined,
    );
  if (!newest) return undefined;
  const when = newest.decidedAt ? ` · ${new Date(newest.decidedAt).toLocaleString()}` : "";
  const notes = newest.decisionNotes ? ` — ${newest.decisionNotes}` : "";
  return `${newest.kind}: ${newest.status}${when}${notes}`;
}
