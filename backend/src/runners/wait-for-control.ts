/*
 * Lets a runner wait for changes in the work and then tells it how its jobs and, on request, the
 * queue stand. The cursor of each answer is meant for the next call: comparing it with the current
 * one decides both whether to wait and which reason to give. Changes between two calls are
 * therefore noticed.
 */
import type { ControlWaitJob, ControlWaitResult } from "@zova/contracts/control/wait";
import type { Call } from "../http/call.ts";
import { WORK, workCursor } from "../jobs/work-changes.ts";
import type { Store } from "../storage/store.ts";
import { hostOf } from "./held-job.ts";

/** Answers at once when the caller's cursor is old; else with the next change, or when the time is over. */
export async function waitForControl({
  store,
  input: { jobIds, topics, cursor, waitMs },
  principal,
  signal,
}: Call<"waitForControl">): Promise<ControlWaitResult> {
  const startedAt = performance.now();
  if (cursor === workCursor(store)) await store.wait(WORK, waitMs, signal);
  // Read before the jobs, so that a change in between would be reported once more by the next call
  // and not be lost.
  const now = workCursor(store);
  const jobs = readJobs(store, jobIds, hostOf(principal));
  // Ids that don't exist and ids of jobs on other hosts both end up in notOwned.
  const known = new Set(jobs.map(({ jobId }) => jobId));
  return {
    cursor: now,
    woke: signal.aborted ? "closed" : differenceOf(cursor, now),
    waitedMs: Math.round(performance.now() - startedAt),
    jobs,
    notOwned: jobIds.filter((id) => !known.has(id)),
    ...(topics === "queue" && { queue: { queuedCount: countQueued(store) } }),
  };
}

/** A cursor of another database, or none, says nothing of what its holder knows. */
function differenceOf(cursor: string | undefined, now: string): ControlWaitResult["woke"] {
  if (cursor === now) return "timeout";
  // Compares the part after the first dot: from "7.a" to "9.a" is a change, from "7.a" to "9.b" a
  // resync.
  const epoch = (text: string) => text.split(".")[1];
  return cursor !== undefined && epoch(cursor) === epoch(now) ? "change" : "resync";
}

function readJobs(store: Store, jobIds: readonly string[], host: string): ControlWaitJob[] {
  // The intent's state is tested in the join, not in WHERE, so a job without open intents stays in
  // the result with both counts at 0.
  const rows = store.all<Omit<ControlWaitJob, "interruptRequested"> & { interruptRequested: number }>(
    `SELECT job.id AS jobId, job.status, interrupt_requested AS interruptRequested,
            control_generation AS controlGeneration,
            count(intent.id) FILTER (WHERE intent.verb = 'message') AS steerPending,
            count(intent.id) FILTER (WHERE intent.verb <> 'message') AS controlPending
     FROM dispatch_jobs AS job
     LEFT JOIN control_intents AS intent ON intent.job_id = job.id AND intent.state IN ('queued', 'delivered')
     WHERE job.id IN (SELECT value FROM json_each(@ids)) AND runner_host = @host GROUP BY job.id`,
    { ids: JSON.stringify(jobIds), host },
  );
  return rows.map((row) => ({ ...row, interruptRequested: row.interruptRequested === 1 }));
}

/** In the words of the index of active jobs, which makes it quick. */
function countQueued(store: Store): number {
  const sql = "SELECT count(*) AS count FROM dispatch_jobs WHERE status IN ('queued', 'running') AND status = 'queued'";
  return store.get<{ count: number }>(sql)?.count ?? 0;
}
