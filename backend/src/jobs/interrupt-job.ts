/*
 * Stops a job in one of two ways, depending on whether it has started. Asking again is harmless: a
 * job that has ended or is already marked comes back unchanged.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { Store } from "../storage/store.ts";
import { endJob } from "./end-job.ts";
import { getJob } from "./jobs.ts";
import { noteWorkChange } from "./work-changes.ts";

/** What didn't start ends at once; what runs is stopped by its runner. */
export function interruptJob(store: Store, jobId: string): DispatchJob {
  const job = getJob(store, jobId);
  if (job.endedAt !== null || job.interruptRequested) return job;
  store.run("UPDATE dispatch_jobs SET interrupt_requested = 1 WHERE id = ?", [jobId]);
  // No runner holds a queued job, so nobody else would end it.
  if (job.status === "queued") {
    const result = "Stopped before it started.";
    return endJob(store, jobId, { status: "interrupted", result, exitCode: null, failureClass: null });
  }
  noteWorkChange(store);
  return getJob(store, jobId);
}
