import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";

const DECIDED_SHOWN = 20;

/** One list of several reads, newest first. Of a job in more than one read, the last read tells. */
export function mergeJobs(...reads: readonly (readonly DispatchJob[])[]): DispatchJob[] {
  const jobs = new Map(reads.flat().map((job) => [job.id, job]));
  return [...jobs.values()].sort((a, b) => newestFirst(a.createdAt, b.createdAt));
}

/** What was decided last. */
export function latestDecisions(approvals: readonly ApprovalRecord[]): ApprovalRecord[] {
  const decidedAt = (approval: ApprovalRecord) => approval.decidedAt ?? approval.createdAt;
  return approvals
    .filter((approval) => approval.status !== "pending")
    .sort((a, b) => newestFirst(decidedAt(a), decidedAt(b)))
    .slice(0, DECIDED_SHOWN);
}

function newestFirst(a: string, b: string): number {
  return a === b ? 0 : a < b ? 1 : -1;
}
