/*
 * Checks the first fleet, resizing and the life of a seat against a test brain. The tests build on
 * each other: the second starts with the empty fleet that the first leaves behind.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { seedJob } from "../testing/seed-job.ts";
import { startTestBrain, type TestBrain } from "../testing/test-brain.ts";

let brain: TestBrain;
beforeAll(async () => {
  brain = await startTestBrain();
});
afterAll(() => brain.stop());

it("starts with one seat each and keeps what the operator made of it", async () => {
  expect((await brain.operator.getFleet()).counts).toEqual({
    "claude-code": 1,
    codex: 1,
    cursor: 1,
    opencode: 1,
    kiro: 1,
  });
  const none = { "claude-code": 0, codex: 0, cursor: 0, opencode: 0, kiro: 0 };
  expect(await brain.operator.setFleet(none)).toEqual({ counts: none, agents: [] });
  // A restart must not seat the fleet anew: the retired seats still have rows, which shows that
  // this isn't the first start.
  brain = await brain.restart();
  expect((await brain.operator.getFleet()).agents).toEqual([]);
  await expect(brain.operator.setFleet({ codex: 4 })).rejects.toMatchObject({ status: 400 });
  await expect(brain.operator.setFleet({ fake: 1 })).rejects.toMatchObject({ code: "fleet.unknown_vendor" });
});

it("keeps a seat in sight until its agent is done", async () => {
  const { operator, store, workspace } = brain;
  const { agents } = await operator.setFleet({ codex: 2 });
  const chat = await operator.createChat({ workspacePath: workspace });
  const { jobId } = seedJob(store, { chatId: chat.id });
  // Gives the job to the second seat, so that the seat with the higher number is the busy one.
  store.run("UPDATE dispatch_jobs SET agent_id = ? WHERE id = ?", [agents[1]?.id ?? "", jobId]);

  // Idle seats go first, so seat 1 is retired although 2 is higher.
  expect((await operator.setFleet({ codex: 1 })).agents).toMatchObject([
    { ordinal: 2, status: "working", currentJobId: jobId },
  ]);
  // The busy seat no longer counts but is still listed.
  const leaving = await operator.setFleet({ codex: 0 });
  expect([leaving.counts.codex, leaving.agents.length]).toEqual([0, 1]);
  // Number 2 is still in use by the leaving seat, so the new one gets 1.
  expect((await operator.setFleet({ codex: 1 })).agents.map(({ ordinal }) => ordinal)).toEqual([1, 2]);
  store.run("UPDATE dispatch_jobs SET status = 'done' WHERE id = ?", [jobId]);
  expect((await operator.getFleet()).agents).toMatchObject([{ ordinal: 1, status: "idle" }]);
  expect(await operator.listRecentEvents({ kind: "fleet.updated", limit: 1 })).toMatchObject([
    { metadata: { after: { codex: 1 } } },
  ]);
});
