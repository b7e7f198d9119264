import { BudgetExhaustedMarker, preLaunchInterrupts } from "@zova/contracts/jobs/terminal-outcome";
import type { Store } from "../storage/store.ts";
import { endJob } from "./end-job.ts";
import { noteWorkChange } from "./work-changes.ts";

/** A runner has this long to stop an agent whose time is over, and to report it. */
const GRACE_MS = 60_000;

interface RunningJob {
  id: string;
  isLaunched: number;
  maxWallMs: number;
}

const runningJobs = `SELECT id, launched_at IS NOT NULL AS isLaunched, max_wall_ms AS maxWallMs FROM dispatch_jobs
  WHERE status = 'running'`;

/** The host's runner is gone or lost its lease: nobody will report how these jobs ended. */
export function endJobsOfRunner(store: Store, host: string): void {
  for (const { id, isLaunched } of store.all<RunningJob>(`${runningJobs} AND runner_host = ?`, [host])) {
    endUnreported(
      store,
      id,
      isLaunched ? "The runner stopped before it reported an end." : preLaunchInterrupts.beforeLaunch,
    );
  }
}

/** First the runner is asked to stop the agent; a job whose runner doesn't answer to that ends without it. */
export function enforceDeadlines(store: Store): void {
  const late = `${runningJobs} AND deadline_at <= ? AND interrupt_requested = ?`;
  for (const { id } of store.all<RunningJob>(late, [store.now(-GRACE_MS), 1])) {
    endUnreported(store, id, "The runner didn't report an end.");
  }
  for (const job of store.all<RunningJob>(late, [store.now(), 0])) {
    if (job.isLaunched) stopForTime(store, job);
    else endUnreported(store, job.id, preLaunchInterrupts.deadline);
  }
}

/** The runner's time to answer begins now, also when the brain was away at the deadline. */
function stopForTime(store: Store, { id, maxWallMs }: RunningJob): void {
  store.run("UPDATE dispatch_jobs SET interrupt_requested = 1, deadline_at = ?, result = ? WHERE id = ?", [
    store.now(),
    `${BudgetExhaustedMarker} The job's time is spent: ${Math.ceil(maxWallMs / 60_000)} min.`,
    id,
  ]);
  noteWorkChange(store);
}

function endUnreported(store: Store, jobId: string, result: string): void {
  endJob(store, jobId, { status: "interrupted", exitCode: null, failureClass: "unreported", result });
}
