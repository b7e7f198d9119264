/*
 * Turns the records of loops and dispatch jobs into a status and short lines of text. For a task,
 * the loop is picked first, then the job that it names, and both together give the status with its
 * headline and the verdict on a resume. describeLoopProgress is a separate, shorter way that reads
 * a loop directly. The functions keep no state and leave the lists they are given unchanged.
 */
import { compareCodeUnits } from "@zova/contracts/base/canonical-json";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { LoopIteration, LoopKind, LoopState } from "@zova/contracts/workflow/loop";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";

/** How a task's objective loop stands, and what can be done with it. */
export interface ObjectiveLoopStatus extends ResumeEligibility {
  loopId: string;
  taskId: string;
  kind: LoopKind;
  status: LoopState;
  iteration: number;
  maxIterations: number;
  /** What the evaluator still misses. */
  missing: string | null;
  degraded: string | null;
  stopReason: string | null;
  headline: string;
  canStop: boolean;
}

/**
 * The reason is null exactly when `canResume` is true.
 */
export interface ResumeEligibility {
  canResume: boolean;
  /** The job that a resume dispatches again. */
  resumeFromJobId: string | null;
  resumeBlockedReason: string | null;
}

type Progress = LoopIteration | null;

/**
 * In UTF-16 units, applied to reason and hints together.
 */
const MISSING_LENGTH = 500;
const BUDGET_EXHAUSTED = "[zova:budget-exhausted]";

export function buildObjectiveLoopStatusForTask(
  taskId: string,
  loops: readonly LoopRun[],
  jobs: readonly DispatchJob[],
): ObjectiveLoopStatus | null {
  const loop = pickPrimaryLoopForTask(loops, taskId);
  // Without a loop the null is passed on and no job is looked for.
  return loop && buildObjectiveLoopStatus(loop, findLoopDispatchJob(jobs, taskId, loop.dispatchJobId));
}

/** The running loop, else the newest. */
export function pickPrimaryLoopForTask(loops: readonly LoopRun[], taskId: string): LoopRun | null {
  const runningFirst = (loop: LoopRun) => (loop.status === "running" ? 1 : 0);
  // The filter makes a new array, so sorting in place doesn't disturb the caller's list. A running
  // loop comes first even if a later one has ended; only a tie goes on to the start times.
  const [first] = loops
    .filter((loop) => loop.taskId === taskId)
    .sort((a, b) => runningFirst(b) - runningFirst(a) || compareCodeUnits(b.startedAt, a.startedAt));
  return first ?? null;
}

export function findLoopDispatchJob(
  jobs: readonly DispatchJob[],
  taskId: string,
  dispatchJobId?: string,
): DispatchJob | null {
  const loopJobs = jobs.filter((job) => job.taskId === taskId && job.kind === "loop");
  // A job named by the loop is binding: if it isn't among the task's loop jobs the answer is null,
  // not some other job whose state would mislead a resume.
  if (dispatchJobId) return loopJobs.find((job) => job.id === dispatchJobId) ?? null;
  // Live jobs go before those that broke off, and these before finished ones. A queued job thus
  // wins over a newer failed one; equal ranks are settled by the newest.
  const rank = { running: 2, queued: 2, interrupted: 1, failed: 1, done: 0 };
  const [first] = loopJobs.sort(
    (a, b) => rank[b.status] - rank[a.status] || compareCodeUnits(b.createdAt, a.createdAt),
  );
  return first ?? null;
}

export function buildObjectiveLoopStatus(loop: LoopRun, job: DispatchJob | null): ObjectiveLoopStatus {
  const { id, taskId, kind, status, progress, stopReason } = loop;
  // The progress record wins where there is one: with 2 there and 1 on the loop, the status says
  // 2.
  const iteration = progress?.iteration ?? loop.iterations;
  const { maxIterations } = loop.budget;
  const missing = extractLoopMissing(progress);
  const degraded = progress?.degraded ?? null;
  return {
    loopId: id,
    taskId,
    kind,
    status,
    iteration,
    maxIterations,
    missing,
    degraded,
    stopReason,
    headline: formatObjectiveLoopHeadline({ iteration, maxIterations, status, missing, degraded }),
    canStop: status === "running",
    ...resumeEligibility(loop, job),
  };
}

/**
 * The order matters: the loop's own end is judged before its job, and an earlier resume before the
 * job's state, as a failed job that was already resumed would otherwise be offered again.
 */
export function resumeEligibility(loop: Pick<LoopRun, "status">, job: DispatchJob | null): ResumeEligibility {
  // The job is named in a refusal unless null is passed; a default value replaces only undefined,
  // so that null stays.
  const blocked = (reason: string, from = job) => ({
    canResume: false,
    resumeFromJobId: from?.id ?? null,
    resumeBlockedReason: reason,
  });
  if (loop.status === "running") return blocked("This loop is still running.", null);
  if (loop.status === "passed") return blocked("This loop already passed.", null);
  if (!job) return blocked("No loop dispatch job is recorded for this task.");
  if (job.resumedAt || job.resumedByJobId) return blocked("This loop dispatch was already resumed once.");
  if (job.status === "queued" || job.status === "running") return blocked("The loop dispatch is still live.");
  // An aborted loop needs a failed job. A job with an uncertain end is enough for an escalated or
  // exhausted loop too.
  if ((loop.status === "aborted" && job.status === "failed") || endedUncertain(job)) {
    return { canResume: true, resumeFromJobId: job.id, resumeBlockedReason: null };
  }
  return blocked(
    loop.status === "aborted"
      ? "This loop cannot be resumed from its current ledger state."
      : "Escalated or exhausted loops need a fresh dispatch from chat.",
  );
}

/** It was stopped, or ran out of budget: nobody can tell how far its work got. */
function endedUncertain(job: DispatchJob): boolean {
  // The marker counts only at the start of the result. Comparing with true turns the undefined of
  // a missing result into false.
  return job.status === "interrupted" || job.result?.startsWith(BUDGET_EXHAUSTED) === true;
}

export function extractLoopMissing(progress: Progress): string | null {
  const evaluator = progress?.evaluator;
  // A passed evaluation misses nothing, even if it left hints.
  if (!evaluator || evaluator.pass) return null;
  const hints = evaluator.fixHints.slice(0, 3).join("; ");
  // Gives "No tests (a; b; c)", or the bare reason without hints. The cut comes last, so a long
  // reason can push the hints out.
  return `${evaluator.reason}${hints && ` (${hints})`}`.slice(0, MISSING_LENGTH);
}

export function formatObjectiveLoopHeadline(
  loop: Pick<ObjectiveLoopStatus, "iteration" | "maxIterations" | "status" | "missing" | "degraded">,
): string {
  // What is missing goes before a degraded note; only one of them is shown.
  const note = loop.missing ? ` · missing: ${loop.missing}` : loop.degraded ? ` · degraded: ${loop.degraded}` : "";
  return objectiveLoopProgress(loop) + note;
}

export function objectiveLoopProgress(
  loop: Pick<ObjectiveLoopStatus, "iteration" | "maxIterations" | "status">,
): string {
  const count = `${loop.iteration}/${loop.maxIterations}`;
  // "iteration 2/3" while running, "aborted · 1/3" afterwards. The count isn't capped here, unlike
  // in describeLoopProgress.
  return loop.status === "running" ? `iteration ${count}` : `${loop.status} · ${count}`;
}

export function objectiveLoopComposerActivity(loop: ObjectiveLoopStatus | null): string | null {
  if (!loop) return null;
  return loop.canResume ? `${loop.headline} · paused — resume from Orchestration` : loop.headline;
}

export function loopForJob(loops: readonly LoopRun[], jobId: string): LoopRun | null {
  // The first match in the list's own order, whatever its status.
  return loops.find((loop) => loop.dispatchJobId === jobId) ?? null;
}

/** A running loop's attempt and how the last one ended. */
export function describeLoopProgress(loop: LoopRun | null): string | null {
  // Covers a null loop too, whose status reads as undefined.
  if (loop?.status !== "running") return null;
  // The finished iterations plus the one under way.
  const attempt = loop.iterations + 1;
  const { maxIterations } = loop.budget;
  // After 3 of 3 the attempt would be 4, so it is held at 3/3. A maximum of 0 leaves no total to
  // show.
  const head = maxIterations > 0 ? `loop ${Math.min(attempt, maxIterations)}/${maxIterations}` : `loop ${attempt}`;
  return [head, lastOutcome(loop.progress)].filter(Boolean).join(" · ");
}

function lastOutcome(progress: Progress): string | null {
  if (!progress) return null;
  // Failing checks are reported before the evaluator's verdict. "checks passing" needs at least
  // one check, so an empty list without a refusal gives null and the line ends after its head.
  const failing = progress.shell.filter((check) => !check.ok).map((check) => check.name);
  if (failing.length > 0) return `checks failing (${failing.join(", ")})`;
  if (progress.evaluator && !progress.evaluator.pass) return "reviewer asked for changes";
  return progress.shell.length > 0 ? "checks passing" : null;
}
