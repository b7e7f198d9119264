import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { compareCodeUnits } from "@zova/contracts/base/canonical-json";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";

const DECIDED_SHOWN = 20;

/** One list of several reads, newest first. Of a job in more than one read, the last read tells. */
export function mergeJobs(...reads: readonly (readonly DispatchJob[])[]): DispatchJob[] {
  const jobs = new Map(reads.flat().map((job) => [job.id, job]));
  return [...jobs.values()].sort((a, b) => compareCodeUnits(b.createdAt, a.createdAt));
}

/** What was decided last. */
export function latestDecisions(approvals: readonly ApprovalRecord[]): ApprovalRecord[] {
  const decidedAt = (approval: ApprovalRecord) => approval.decidedAt ?? approval.createdAt;
  return approvals
    .filter((approval) => approval.status !== "pending")
    .sort((a, b) => compareCodeUnits(decidedAt(b), decidedAt(a)))
    .slice(0, DECIDED_SHOWN);
}
