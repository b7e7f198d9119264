import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { goalOf } from "@zova/contracts/jobs/goal-of";
import { ownFolderOf } from "@zova/contracts/jobs/own-folder";

const RESULT_LENGTH = 16_000;

/** What another agent has to know of a job. */
export function jobView(job: DispatchJob) {
  return {
    jobId: job.id,
    taskId: job.taskId,
    goal: goalOf(job.brief),
    vendor: job.vendor,
    role: job.role,
    status: job.status,
    folder: ownFolderOf(job),
    ...(job.endedAt
      ? { result: job.result?.slice(-RESULT_LENGTH) ?? "", endedAt: job.endedAt }
      : {
          doing: job.currentActivity,
          ...(job.waitingApproval && { waitingFor: "the operator's approval" }),
          startedAt: job.startedAt,
          lastProgressAt: job.lastProgressAt,
        }),
  };
}
