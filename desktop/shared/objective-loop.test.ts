/*
 * Checks how a task's loop is picked, described and judged for a resume. The three builders below
 * give complete default records and each case overrides only what it is about. The defaults of the
 * loop and the job belong together: same task, and the loop names the job's id.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { LoopIteration } from "@zova/contracts/workflow/loop";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";
import { describe, expect, it } from "vitest";
import {
  buildObjectiveLoopStatusForTask,
  describeLoopProgress,
  objectiveLoopComposerActivity,
} from "./objective-loop.ts";

/**
 * Only for minutes 0 to 9, since the zero before the digit is fixed. Strings of equal length then
 * sort in the order of their times.
 */
const at = (minute: number) => `2026-05-04T09:0${minute}:00.000Z`;

const loop = (fields: Partial<LoopRun> = {}): LoopRun => ({
  id: "loop",
  taskId: "task",
  dispatchJobId: "job",
  kind: "check_repair",
  status: "running",
  iterations: 1,
  budget: { maxIterations: 3 },
  progress: null,
  stopReason: null,
  startedAt: at(1),
  ...fields,
});
/**
 * Holds only some of a job's fields, hence the cast. Done without a result, it allows no resume
 * unless a case changes that.
 */
const job = (fields: Partial<DispatchJob> = {}) =>
  ({
    id: "job",
    taskId: "task",
    kind: "loop",
    status: "done",
    createdAt: at(1),
    result: null,
    ...fields,
  }) as DispatchJob;
/**
 * Iteration 2 differs from the loop's own count of 1, so a test shows which of the two was used.
 */
const progress = (fields: Partial<LoopIteration> = {}): LoopIteration => ({
  iteration: 2,
  shell: [],
  evaluator: null,
  repairSeed: "",
  updatedAt: at(2),
  ...fields,
});
/**
 * Four hints, one more than a headline takes.
 */
const evaluator = { laneKey: "codex", pass: false, reason: "No tests", fixHints: ["a", "b", "c", "d"] };

const statusOf = (run: Partial<LoopRun>, dispatch: Partial<DispatchJob> = {}) =>
  buildObjectiveLoopStatusForTask("task", [loop(run)], [job(dispatch)]);

describe("a task's loop", () => {
  it("is the running one, else the newest", () => {
    // "new" started later but is aborted, so the running "old" must win over it.
    const loops = [loop({ id: "old" }), loop({ id: "new", status: "aborted", startedAt: at(2) })];
    expect(buildObjectiveLoopStatusForTask("task", loops, [])?.loopId).toBe("old");
    expect(buildObjectiveLoopStatusForTask("other", loops, [])).toBeNull();
  });

  it("says how far it is and what is missing", () => {
    const status = statusOf({ progress: progress({ evaluator }) });
    expect(status?.headline).toBe("iteration 2/3 · missing: No tests (a; b; c)");
    // Without progress the count falls back to the loop's own 1, which gives 1/3; an aborted loop
    // with a failed job can be resumed.
    const stopped = statusOf({ status: "aborted" }, { status: "failed" });
    expect(objectiveLoopComposerActivity(stopped)).toBe("aborted · 1/3 · paused — resume from Orchestration");
  });

  // The rows go through the refusals in the order in which they are tested. In the third the job
  // exists but belongs to another task, so it isn't found. The exhausted loop can be resumed
  // although its job is done, because the result starts with the budget marker.
  it.each<[Partial<LoopRun>, Partial<DispatchJob>, string | null]>([
    [{}, {}, "This loop is still running."],
    [{ status: "passed" }, {}, "This loop already passed."],
    [{ status: "aborted" }, { taskId: "other" }, "No loop dispatch job is recorded for this task."],
    [{ status: "aborted" }, { status: "failed", resumedAt: at(3) }, "This loop dispatch was already resumed once."],
    [{ status: "aborted" }, { status: "queued" }, "The loop dispatch is still live."],
    [{ status: "aborted" }, { status: "failed" }, null],
    [{ status: "escalated" }, { status: "interrupted" }, null],
    [{ status: "exhausted" }, { result: "[zova:budget-exhausted] late" }, null],
    [{ status: "escalated" }, {}, "Escalated or exhausted loops need a fresh dispatch from chat."],
    [{ status: "aborted" }, {}, "This loop cannot be resumed from its current ledger state."],
  ])("that is %o with a job %o can't be resumed because: %s", (run, dispatch, reason) => {
    // A null reason stands for a loop that can be resumed, so one column checks both members.
    expect(statusOf(run, dispatch)).toMatchObject({ canResume: reason === null, resumeBlockedReason: reason });
  });
});

// Three finished iterations would make attempt 4, which is capped at 3/3; with a maximum of 0
// there is no cap and it reads "loop 4". In the third row a failing check hides the evaluator's
// verdict.
it.each<[Partial<LoopRun>, string | null]>([
  [{ iterations: 3 }, "loop 3/3"],
  [{ iterations: 3, budget: { maxIterations: 0 } }, "loop 4"],
  [
    { progress: progress({ shell: [{ name: "lint", ok: false, exitCode: 1 }], evaluator }) },
    "loop 2/3 · checks failing (lint)",
  ],
  [{ progress: progress({ evaluator }) }, "loop 2/3 · reviewer asked for changes"],
  [{ progress: progress({ shell: [{ name: "lint", ok: true, exitCode: 0 }] }) }, "loop 2/3 · checks passing"],
  [{ status: "passed" }, null],
])("a loop %o reads %s", (run, line) => {
  expect(describeLoopProgress(loop(run))).toBe(line);
});
