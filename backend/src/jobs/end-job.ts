import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { JobReport } from "@zova/contracts/jobs/job-report";
import { redact } from "@zova/core/redact";
import { recordEvent } from "../events/events.ts";
import type { Store } from "../storage/store.ts";
import { topicOf } from "../streams/streams.ts";
import { getJob } from "./jobs.ts";
import { noteWorkChange } from "./work-changes.ts";

type Follower = (store: Store, job: DispatchJob) => void;
const followers: Follower[] = [];

/** For what has to end together with a job. Runs inside the transaction that ends it, so it may not wait. */
export function onJobEnded(follow: Follower): void {
  followers.push(follow);
}

/** Answers the ended job; one that had ended before stays as it is. */
export function endJob(
  store: Store,
  jobId: string,
  { status, exitCode, result, failureClass }: JobReport,
): DispatchJob {
  const open = store.get<OpenJob>(
    `SELECT result, max_wall_ms AS maxWallMs, deadline_at AS deadlineAt FROM dispatch_jobs
     WHERE id = ? AND status IN ('queued', 'running')`,
    [jobId],
  );
  if (!open) return getJob(store, jobId);
  const now = store.now();
  const reason = status === "done" || open.result === null ? "" : `${open.result}\n`;
  store.run(
    `UPDATE dispatch_jobs SET status = @status, exit_code = @exitCode, failure_class = @failureClass, result = @result,
       current_activity = NULL, consumed_ms = @consumedMs, ended_at = @now WHERE id = @jobId`,
    { status, exitCode, failureClass, result: reason + redact(result), consumedMs: timeUsed(open, now), now, jobId },
  );
  const job = getJob(store, jobId);
  store.run("DELETE FROM job_tokens WHERE job_id = ?", [jobId]);
  recordEvent(store, {
    kind: job.status === "done" ? "task.completed" : "task.blocked",
    laneId: job.vendor,
    message: firstLine(job.result) || job.status,
    taskId: job.taskId,
    chatId: job.chatId,
    jobId,
    metadata: { status: job.status },
  });
  for (const follow of followers) follow(store, job);
  noteWorkChange(store);
  // Who follows the job's stream learns of the end at once.
  store.announce(topicOf({ runId: jobId }));
  return job;
}

interface OpenJob {
  /** Why it is being ended, when the brain already knows. */
  result: string | null;
  maxWallMs: number;
  deadlineAt: string | null;
}

/** Reckoned from the deadline, which moves along when the clock is set to another time. */
function timeUsed({ maxWallMs, deadlineAt }: OpenJob, now: string): number {
  return deadlineAt === null ? 0 : Math.max(0, maxWallMs - (Date.parse(deadlineAt) - Date.parse(now)));
}

function firstLine(text: string | null): string {
  return text?.split("\n", 1)[0]?.trim().slice(0, 300) ?? "";
}
