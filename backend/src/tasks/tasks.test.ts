/*
 * Plays one handoff from start to end: an orchestrator's turn dispatches a worker, the worker
 * files a packet and finishes, and a second worker that cites it reads it. The steps build on each
 * other, so their order matters. Along the way it checks who may file, what is kept and how the
 * handoff's status changes.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestWork, type TestWork } from "../testing/test-work.ts";

let work: TestWork;
beforeAll(async () => {
  work = await startTestWork();
});
afterAll(() => work.brain.stop());

/**
 * The next request carries a token, so that the stored packet can be checked for its removal.
 */
const packet = {
  taskGoal: "Make the parser fast",
  whatChanged: "It reads in blocks.",
  whatFailed: "Nothing failed.",
  nextLaneRequest: "Measure it. token=abcdefgh12345678",
  commandsRun: [],
  checksStatus: [],
  openQuestions: [],
  provenance: { lane: "codex", createdAt: "2027-01-01" },
};

it("takes what one agent leaves to the next one", async () => {
  const { brain, claim, finish, runner } = work;
  const { turnId, orchestrator } = await work.startTurn();
  await runner.reportJobProgress(turnId, { launched: true });
  const first = await orchestrator.enqueueDispatch({ vendor: "codex", brief: "GOAL: speed" });
  const { job, token } = await claim();
  await runner.reportJobProgress(job.id, { launched: true });
  const worker = brain.clientOf(token);
  // The turn is the orchestrator's job, and the worker's own token doesn't reach it.
  await expect(worker.fileHandoff(turnId, packet), "another's work").rejects.toMatchObject({ status: 403 });
  await expect(worker.fileHandoff(job.id, { ...packet, taskGoal: "" })).rejects.toMatchObject({ status: 400 });
  const handoffId = await worker.fileHandoff(job.id, packet);
  await finish(job.id);

  const { taskId } = first;
  // The list must have exactly this one handoff, so the two refused attempts stored nothing. It is
  // open because no job cites it yet.
  expect(await brain.operator.getTaskDetail(taskId)).toMatchObject({
    id: taskId,
    jobs: [{ id: job.id }],
    handoffs: [{ id: handoffId, packetTitle: packet.taskGoal, status: "open", fromLane: { key: "codex" } }],
  });
  // The citation alone turns the status to taken, and the citing job's vendor becomes toLane.
  await orchestrator.enqueueDispatch({ vendor: "codex", brief: "GOAL: measure", citedHandoffId: handoffId });
  const next = await claim();
  const successor = brain.clientOf(next.token);
  // Without an id the handoff is found through the citation of the calling job.
  const { sections } = await successor.readHandoff();
  // The cleaned text has 28 characters against 34 before, so the cut to the old length takes
  // nothing off.
  expect(sections.predecessorPacket).toMatchObject([
    { id: handoffId, treatAs: "data", packet: { nextLaneRequest: "Measure it. token=[redacted]" } },
  ]);
  expect((await brain.operator.getTaskDetail(taskId)).handoffs[0]).toMatchObject({
    status: "taken",
    toLane: { key: "codex" },
  });
  const context = await successor.getTaskContext(taskId);
  expect(context).toMatchObject({ task: { id: taskId }, chat: { id: work.chatId }, claims: [] });
  // Newest first: the handoff was filed while the job still ran, so it lies between start and
  // completion.
  expect((await brain.operator.listTaskEvents(taskId)).map(({ kind }) => kind)).toEqual([
    "task.completed",
    "handoff.created",
    "task.started",
  ]);
});
