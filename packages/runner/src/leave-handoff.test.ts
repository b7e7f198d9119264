/*
 * Runs two jobs on one task, with a test brain, a test runner and the fake vendor, and then reads
 * the handoffs that the task has gathered. The first job yields the task's id and the directory it
 * worked in; the test puts a file there before the second job starts.
 */
import { execFileSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { startTestBrain } from "@zova/backend/testing/test-brain";
import { classifyHandoffPacket } from "@zova/client/handoff-packet";
import { expect, onTestFinished, test, vi } from "vitest";
import { startTestRunner } from "./testing/test-runner.ts";

test("each agent leaves what the next one on its task has to know", async () => {
  vi.stubEnv("ZOVA_FAKE_VENDOR", "1");
  const brain = await startTestBrain();
  vi.stubEnv("ZOVA_DATA_DIR", brain.dataDir);
  // Both variables are set before this, as the runner gets a copy of the environment.
  const runner = await startTestRunner(brain, { ...process.env });
  onTestFinished(async () => {
    // The runner stops first, while the brain is still there to take its last reports.
    await runner.stop();
    await brain.stop();
    vi.unstubAllEnvs();
  });
  const { operator, workspace } = brain;
  const git = (...args: string[]) => execFileSync("git", ["-C", workspace, ...args]);
  git("init", "-q");
  // The identity is given here, so the commit doesn't depend on the machine's git settings.
  git("-c", "user.name=me", "-c", "user.email=me@here", "commit", "-q", "--allow-empty", "-m", "Begin");
  const work = async (brief: string, taskId?: string) => {
    const { id } = await operator.enqueueDispatch({ vendor: "fake", brief, workspacePath: workspace, taskId });
    return operator.getDispatchJob(id, { waitMs: 15_000 });
  };

  const { taskId, executionPath } = await work("GOAL: write it");
  // Written between the jobs, so the first packet lists no changed files and the second lists this
  // one.
  writeFileSync(join(executionPath ?? "", "new.txt"), "new\n");
  await work("GOAL: fail at it", taskId);
  const { handoffs } = await operator.getTaskDetail(taskId);
  expect(handoffs.map(({ packetJson }) => classifyHandoffPacket(packetJson))).toMatchObject([
    { contract: "typed", packet: { taskGoal: "write it", changedFiles: [], whatChanged: "No files were changed." } },
    { contract: "typed_degraded", packet: { changedFiles: ["new.txt"], whatChanged: "Changed: new.txt." } },
  ]);
  expect(handoffs[0]?.packetJson).toContain("The fake agent is done.");
});
