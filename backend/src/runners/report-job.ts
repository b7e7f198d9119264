/*
 * Takes in what a runner says about a job: output, progress and the final report. The functions
 * are made to bear repeated calls, since a runner sends again when an answer is lost. They don't
 * check who is calling; the handlers do that first and wrap each call in store.write.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { JobProgress, JobReport } from "@zova/contracts/jobs/job-report";
import { redact } from "@zova/core/redact";
import { refuse } from "../http/refusal.ts";
import { endJob } from "../jobs/end-job.ts";
import type { Store } from "../storage/store.ts";
import { appendChunks, type NewChunk } from "../streams/streams.ts";
import { noteQuota } from "../vendors/quota.ts";

/** A batch that comes again, because the answer was lost, is not written again. */
export function takeChunks(store: Store, job: DispatchJob, batch: number, chunks: readonly NewChunk[]): void {
  // Comparing and storing the number in one statement decides whether the batch is new. After
  // batch 1, a second batch 1 changes no row and its chunks are dropped, while batch 2 passes.
  // Numbers must therefore rise within a job.
  const isNew = store.run(
    "UPDATE dispatch_jobs SET last_batch = @batch, last_progress_at = @now WHERE id = @id AND last_batch < @batch",
    { batch, now: store.now(), id: job.id },
  );
  if (isNew) appendChunks(store, job.taskId, chunks, job.id);
}

export function takeProgress(store: Store, jobId: string, progress: JobProgress): void {
  // Fields that are left out keep their old values, as does an empty activity. launched_at works
  // the other way round: the first time stays, and once it is set claimJob no longer hands the job
  // out as unheard.
  store.run(
    `UPDATE dispatch_jobs SET
       current_activity = coalesce(@activity, current_activity), execution_path = coalesce(@path, execution_path),
       pty_session_id = coalesce(@pty, pty_session_id), vendor_session_id = coalesce(@session, vendor_session_id),
       launched_at = coalesce(launched_at, @launchedAt)
     WHERE id = @jobId`,
    {
      jobId,
      activity: progress.currentActivity ? redact(progress.currentActivity) : null,
      path: progress.executionPath ?? null,
      pty: progress.ptySessionId ?? null,
      session: progress.vendorSessionId ?? null,
      launchedAt: progress.launched ? store.now() : null,
    },
  );
}

/** A report whose answer was lost comes again; another one about an ended job is refused. */
export function takeReport(store: Store, job: DispatchJob, report: JobReport): DispatchJob {
  if (job.endedAt === null) {
    if (report.quota) noteQuota(store, job.vendor, report.quota);
    return endJob(store, job.id, report);
  }
  // Only status and exit code are compared. A repeat with a different result text still counts as
  // the same, and the stored job is returned unchanged.
  const isSame = job.status === report.status && job.exitCode === report.exitCode;
  return isSame ? job : refuse(409, "job.ended", "This job had ended before, in another way.");
}
