/*
 * Keeps the state of loops: jobs that try again until their checks pass. enqueueJob opens a loop
 * beside its job, takeIteration records each try and may end it, and endLoop is the one way out of
 * the running state. A follower registered when this module loads ends a loop whose job is over.
 * Whatever ends the loop first wins, since later attempts change nothing.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { LoopConfig, type LoopIteration, type LoopState } from "@zova/contracts/workflow/loop";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";
import type { z } from "zod";
import { recordEvent } from "../events/events.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";
import { getTask } from "../tasks/tasks.ts";
import { onJobEnded } from "./end-job.ts";

/**
 * As stored: config and progress are JSON text until loopOf parses them.
 */
type LoopRow = Omit<LoopRun, "budget" | "progress"> & { config: string; progress: string | null };

/**
 * The join lets loops be filtered by the chat of their job. Names that both tables have need the
 * table in front, or the query would be ambiguous.
 */
const select = `SELECT loop_runs.id, loop_runs.task_id AS taskId, job_id AS dispatchJobId, loop_runs.kind, loop_runs.status,
    iterations, config, progress, stop_reason AS stopReason, loop_runs.started_at AS startedAt
  FROM loop_runs JOIN dispatch_jobs ON dispatch_jobs.id = job_id`;

export function listLoopRuns(store: Store, chatId?: string): LoopRun[] {
  const { condition, values } = where({ chat_id: chatId });
  return store.all<LoopRow>(`${select} WHERE ${condition} ORDER BY loop_runs.id DESC LIMIT 200`, values).map(loopOf);
}

function getLoopRun(store: Store, loopId: string): LoopRun {
  const row = store.get<LoopRow>(`${select} WHERE loop_runs.id = ?`, [loopId]);
  return row ? loopOf(row) : refuse(404, "loop.not_found", "This loop doesn't exist.");
}

function findLoopOfJob(store: Store, jobId: string): LoopRun | undefined {
  const row = store.get<LoopRow>(`${select} WHERE job_id = ?`, [jobId]);
  return row && loopOf(row);
}

/**
 * Of the config, only maxIterations is shown to callers; whatIsSpent reads the rest through
 * loopConfigOf.
 */
function loopOf({ config, progress, ...run }: LoopRow): LoopRun {
  return {
    ...run,
    budget: { maxIterations: (JSON.parse(config) as LoopConfig).maxIterations },
    progress: progress === null ? null : JSON.parse(progress),
  };
}

interface NewLoop {
  jobId: string;
  taskId: string;
  config: z.input<typeof LoopConfig>;
}

export function openLoop(store: Store, { jobId, taskId, config }: NewLoop): void {
  // Fills in defaults and throws on an invalid config before anything is inserted. The filled
  // config is what gets stored, so a resumed loop inherits it. Its own count starts again at 0.
  const loop = LoopConfig.parse(config);
  store.insert("loop_runs", {
    id: store.newId(),
    task_id: taskId,
    job_id: jobId,
    kind: loop.kind,
    status: "running",
    iterations: 0,
    config: JSON.stringify(loop),
    started_at: store.now(),
  });
}

export function loopConfigOf(store: Store, jobId: string): LoopConfig | null {
  const loop = store.get<{ config: string }>("SELECT config FROM loop_runs WHERE job_id = ?", [jobId]);
  // Null means the job has no loop.
  return loop ? JSON.parse(loop.config) : null;
}

/** Takes the result of one try. The loop ends when all checks pass, and when its tries or its time are used up. */
export function takeIteration(store: Store, job: DispatchJob, iteration: LoopIteration) {
  const run = findLoopOfJob(store, job.id) ?? refuse(409, "loop.not_found", "This job is no loop.");
  // A try that arrives after the loop has ended isn't recorded; the answer is just stop.
  if (run.status === "running") {
    store.run("UPDATE loop_runs SET iterations = ?, progress = ? WHERE id = ?", [
      iteration.iteration,
      JSON.stringify(iteration),
      run.id,
    ]);
    // A missing evaluator counts as agreement, since only an explicit false fails. An empty list
    // of shell checks passes too.
    const passed = iteration.shell.every(({ ok }) => ok) && iteration.evaluator?.pass !== false;
    // The limits matter only after a failed try, so a last try that passes still ends the loop as
    // passed.
    const spent = passed ? undefined : whatIsSpent(store, run, iteration.iteration);
    if (passed) endLoop(store, run.id, "passed", "All checks passed.");
    else if (spent) endLoop(store, run.id, "exhausted", spent);
  }
  // Read again, because endLoop may have changed the status since run was loaded.
  const now = getLoopRun(store, run.id);
  return { next: now.status === "running" ? ("continue" as const) : ("stop" as const), run: now };
}

function whatIsSpent(store: Store, run: LoopRun, iterations: number): string | undefined {
  const { maxIterations, maxWallMs } = loopConfigOf(store, run.dispatchJobId) ?? LoopConfig.parse({});
  if (iterations >= maxIterations) return `The checks still fail after ${iterations} tries.`;
  // Time counts from the loop's start and is looked at only when a try is reported. With maxWallMs
  // at 600000, a failure after 9 minutes (540000) goes on and one after 10 stops.
  const usedMs = Date.parse(store.now()) - Date.parse(run.startedAt);
  return maxWallMs !== undefined && usedMs >= maxWallMs ? "The loop's time is spent." : undefined;
}

/** A loop that has ended stays as it is. */
export function endLoop(store: Store, loopId: string, status: LoopState, stopReason: string): LoopRun {
  // The condition on status lets only the first call change the row, so the event below is
  // recorded once per loop.
  const ended = store.run(
    "UPDATE loop_runs SET status = ?, stop_reason = ?, ended_at = ? WHERE id = ? AND status = 'running'",
    [status, stopReason, store.now(), loopId],
  );
  const run = getLoopRun(store, loopId);
  if (ended) {
    const needsOperator = status === "exhausted" || status === "escalated";
    recordEvent(store, {
      kind: needsOperator ? "loop.escalated" : "loop.stopped",
      laneId: "zova",
      message: stopReason,
      taskId: run.taskId,
      chatId: getTask(store, run.taskId).chatId,
      jobId: run.dispatchJobId,
    });
  }
  return run;
}

// Runs inside endJob. A loop that passed or was exhausted is no longer running, so endLoop leaves
// it alone. One still running is escalated even when its job reports done, because its checks
// never passed.
onJobEnded((store, job) => {
  const loop = job.kind === "loop" ? findLoopOfJob(store, job.id) : undefined;
  if (!loop) return;
  if (job.status === "interrupted") endLoop(store, loop.id, "aborted", "The job was interrupted.");
  else endLoop(store, loop.id, "escalated", "The agent ended before its checks passed.");
});
