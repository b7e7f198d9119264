/*
 * Runs a turn with two workers against a test backend and checks that two interrupted workers
 * leave the operator with a single open gate.
 */
import { startTestWork } from "@zova/backend/testing/test-work";
import { expect, onTestFinished, test } from "vitest";
import { fileJobTerminalGate, isWatchedWorkerJob } from "./ended-workers.ts";

test("a crew that was cut off asks the operator once", async () => {
  const { brain, runner, startTurn, claim, finish } = await startTestWork();
  onTestFinished(brain.stop);
  await brain.operator.setFleet({ codex: 2 });
  const { turnId, orchestrator } = await startTurn();
  for (const brief of ["GOAL: one", "GOAL: two"]) await orchestrator.enqueueDispatch({ vendor: "codex", brief });
  // Both jobs are claimed before the loop body runs, so the second is already under way when the
  // first is cut off.
  for (const { job } of [await claim(), await claim()]) {
    const worker = await finish(job.id, { status: "interrupted" });
    expect(isWatchedWorkerJob(worker)).toBe(true);
    await fileJobTerminalGate(runner, worker);
  }
  // The array match also checks the length. The gate hangs on the turn's job, not on a worker's,
  // and keeps the reason of the first one.
  expect(await brain.operator.listPendingApprovals()).toMatchObject([
    { kind: "gate", jobId: turnId, reason: expect.stringContaining("Codex was cut off at “one”") },
  ]);
});
