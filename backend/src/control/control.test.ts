/*
 * Runs control requests from the operator and from orchestrators against a test brain, with a
 * runner that claims, acknowledges and finishes jobs. The tests share one brain and its fleet. The
 * first three finish the jobs they claimed, so that the next one can start its own turn.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestWork, type TestWork } from "../testing/test-work.ts";

let work: TestWork;
let operator: ZovaApiClient;
beforeAll(async () => {
  work = await startTestWork();
  operator = work.brain.operator;
});
afterAll(() => work.brain.stop());

async function startWorker(orchestrator: ZovaApiClient, brief = "GOAL: help") {
  const { id } = await orchestrator.enqueueDispatch({ vendor: "codex", brief });
  // A claim takes whatever job is due, so a job left waiting by an earlier step would show up here
  // as a failure.
  return (await work.claim()).job.id === id ? id : expect.fail("Another job was claimed.");
}

it("brings the operator's words to a running agent, or says that it couldn't", async () => {
  const { runner, finish, startTurn, chatId } = work;
  const queued = await operator.enqueueDispatch({ vendor: "codex", brief: "GOAL: later" });
  await expect(operator.steerDispatchJob(queued.id, "now")).rejects.toMatchObject({ code: "job.not_running" });
  // Ends the waiting job, so that a later claim doesn't meet it.
  await operator.interruptDispatchJob(queued.id);

  const { turnId } = await startTurn();
  const [first, second] = await Promise.all(
    ["use pnpm", "and test"].map((text) => operator.steerDispatchJob(turnId, text)),
  );
  // Listing as the runner is itself a step: it turns both intents from queued to delivered.
  const { intents } = await runner.listControlIntents(turnId);
  expect(intents.map(({ state, payload }) => [state, payload])).toEqual([
    ["delivered", { verb: "message", text: "use pnpm" }],
    ["delivered", { verb: "message", text: "and test" }],
  ]);
  // An acknowledged intent is no longer open, while the second one is listed again although it was
  // delivered before.
  await runner.ackControlIntent(turnId, first!.intentId, { state: "applied", detail: "Told." });
  expect(
    (await runner.listControlIntents(turnId)).intents.map(({ id }) => id),
    "until it is told",
  ).toEqual([second!.intentId]);
  // The second message is still open when the job ends, so it expires and the chat gets a line
  // that says so.
  await finish(turnId);

  const { intents: settled } = await operator.getDispatchControlInventory(turnId);
  expect(settled.map(({ state }) => state)).toEqual(["applied", "expired"]);
  const lines = (await operator.listStreamChunks({ taskId: chatId })).map(({ content }) => content);
  expect(lines.slice(-3)).toEqual(["[you] use pnpm", "[you] and test", "Not delivered, the job had ended: and test"]);
});

it("pauses, resumes and cancels, each once", async () => {
  const { runner, finish, startTurn } = work;
  const { turnId } = await startTurn();
  const control = (verb: "pause" | "resume" | "cancel") => operator.controlDispatchJob(turnId, { verb });
  // The job is active, and resume needs a paused one. The refusal offers what would work instead.
  await expect(control("resume")).rejects.toMatchObject({
    code: "agent_control.status_not_applicable",
    recovery: { verb: "resume", alternatives: expect.arrayContaining(["pause", "cancel"]) },
  });
  const paused = await control("pause");
  // A queued pause changes nothing yet: state and generation move only with the runner's
  // acknowledgement, here from 0 to 1.
  expect(paused).toMatchObject({ outcome: "queued", controlState: "active", controlGeneration: 0 });
  // The second press finds the equal request still open and returns it, so the id is the same.
  expect((await control("pause")).intent?.id, "pressed twice").toBe(paused.intent?.id);
  await runner.ackControlIntent(turnId, paused.intent!.id, { state: "applied", detail: "It waits." });
  expect(await operator.getDispatchControlInventory(turnId)).toMatchObject({
    controlState: "paused",
    controlGeneration: 1,
  });

  await control("cancel");
  // The cancel only asks for the stop. The job ends when the runner finishes it.
  expect((await operator.getDispatchJob(turnId)).interruptRequested).toBe(true);
  await finish(turnId, { status: "interrupted", exitCode: null });
  const { intents, applicable, controlState } = await operator.getDispatchControlInventory(turnId);
  // The two got to "applied" by different ways: the pause through its acknowledgement, the cancel
  // through the job's end.
  expect(intents.map(({ verb, state }) => [verb, state])).toEqual([
    ["pause", "applied"],
    ["cancel", "applied"],
  ]);
  // The end moves the paused job back to active, which is why review and archive are open to it
  // again.
  expect([controlState, applicable]).toEqual(["active", ["inspect", "review", "archive", "retire"]]);
  const lines = await operator.listStreamChunks({ runId: turnId });
  expect(lines.at(-1)?.content, "the chat keeps why there is no answer").toBe("✗ The turn was stopped.");
  await operator.controlDispatchJob(turnId, { verb: "retire" });
  // Review takes only active or reviewed jobs, and the message names the state that stands in the
  // way.
  await expect(operator.controlDispatchJob(turnId, { verb: "review", verdict: "approved" })).rejects.toThrow("retired");
});

it("lets an orchestrator lead its workers, and nobody above them", async () => {
  const { brain, finish, startTurn, claim } = work;
  const { turnId, orchestrator } = await startTurn();
  const workerId = await startWorker(orchestrator);
  expect(await orchestrator.getDispatchJob(workerId)).toMatchObject({ parentJobId: turnId, delegationDepth: 1 });
  await orchestrator.steerDispatchJob(workerId, "be quick");
  // The turn is itself an orchestrator, so no job's token may stop it, not even its own.
  await expect(orchestrator.interruptDispatchJob(turnId)).rejects.toMatchObject({ status: 403 });
  // An orchestrator may steer its worker, but retire isn't among the verbs of the job_control
  // authority.
  await expect(orchestrator.controlDispatchJob(workerId, { verb: "retire" })).rejects.toMatchObject({
    code: "agent_control.authority_denied",
  });
  // Each extra is tried alone, so that each has to be refused for itself.
  for (const more of [
    { capabilityMode: "orchestrator" },
    { workspacePath: "/" },
    { maxDescendantWallMs: 5000 },
  ] as const) {
    await expect(orchestrator.enqueueDispatch({ vendor: "codex", brief: "x", ...more })).rejects.toMatchObject({
      status: 403,
    });
  }

  await orchestrator.enqueueDispatch({ vendor: "codex", brief: "GOAL: second" });
  // The second job stays queued while the first worker holds the seat, and can be claimed once
  // that one finishes.
  await expect(claim(), "the fleet's one seat is taken").rejects.toThrow("No job");
  await finish(workerId);
  const { job, token } = await claim();
  // A worker can't dispatch helpers of its own.
  await expect(brain.clientOf(token).enqueueDispatch({ vendor: "codex", brief: "x" })).rejects.toMatchObject({
    status: 403,
  });
  // The operator's look doesn't count as the parent's. Only after the orchestrator has read the
  // finished job is the flag true.
  expect((await operator.getDispatchJob(workerId)).terminalSeenByParent).toBe(false);
  expect((await orchestrator.getDispatchJob(workerId)).status).toBe("done");
  expect((await operator.getDispatchJob(workerId)).terminalSeenByParent).toBe(true);

  expect(await operator.revokeDispatchGrants(turnId)).toEqual({ revoked: 2 });
  // The orchestrator's token is refused from here on, even for reading its own turn.
  await expect(orchestrator.getDispatchJob(turnId)).rejects.toMatchObject({ status: 401 });
  await Promise.all([finish(job.id), finish(turnId)]);
});

it("shares a mission's time and refuses what it can't bear", async () => {
  const { finish, startTurn, say } = work;
  await say("small", { maxDescendantWallMs: 150_000 });
  const { job, token } = await work.claim();
  const orchestrator = work.brain.clientOf(token);
  const dispatch = (maxWallMs?: number) =>
    orchestrator.enqueueDispatch({ vendor: "codex", brief: "GOAL: part", ...(maxWallMs && { maxWallMs }) });
  const first = await dispatch(60_000);
  await dispatch();
  // The first part reserves 60,000 ms of the 150,000. The second names no time and takes the other
  // 90,000, so nothing remains.
  expect(await operator.getDispatchBudget(first.id)).toMatchObject({
    poolMs: 150_000,
    reservedMs: 150_000,
    remainingMs: 0,
  });
  await expect(dispatch()).rejects.toMatchObject({ code: "budget.exhausted" });
  await operator.interruptDispatchJob(first.id);
  // The first job never ran, so its 60,000 ms return to the pool unused and only the second's
  // 90,000 stay reserved.
  expect(await operator.getDispatchBudget(job.id)).toMatchObject({
    reservedMs: 90_000,
    consumedMs: 0,
    remainingMs: 60_000,
  });
  await dispatch();

  // A budget can only be raised: 1,000 is below the 150,000 it has.
  await expect(operator.raiseDispatchBudget(job.id, { maxDescendantWallMs: 1000 })).rejects.toMatchObject({
    code: "budget.lower",
  });
  await operator.raiseDispatchBudget(job.id, {
    maxDescendantWallMs: 14_400_000,
    maxTotalDescendants: 24,
    maxChildren: 6,
  });
  // Two children are live, the second and third dispatch. Four more make six, the new limit, and
  // the next one is refused for the number of children, not for time.
  for (let live = 2; live < 6; live += 1) await dispatch();
  await expect(dispatch()).rejects.toMatchObject({ code: "delegation.children" });
  await finish(job.id);
  // The children are still unfinished at this point, and the chat must take a new turn all the
  // same.
  await startTurn("a turn may follow while workers work on");
});
