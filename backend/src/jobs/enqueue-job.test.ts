/*
 * Drives the job operations through real clients of one test brain: the operator queues and
 * cancels, a runner claims and reports, and an agent acts with the token of its own job. The tests
 * run in order against the same store, so queued jobs and fleet settings carry over from one to
 * the next. Where a count or a comparison would suffer from that, a test makes its own chat or
 * compares with a state read just before.
 */
import type { DispatchInput } from "@zova/contracts/jobs/dispatch-input";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestWork, type TestWork } from "../testing/test-work.ts";

/**
 * Shared by all tests. It is reached through work.brain each time, because the restart in the
 * first test replaces the brain.
 */
let work: TestWork;
beforeAll(async () => {
  work = await startTestWork();
});
afterAll(() => work.brain.stop());

it("queues a repeated request once, also over a restart", async () => {
  const input = {
    vendor: "codex",
    brief: "GOAL: Fix the build\nIt is red.",
    chatId: work.chatId,
    requestId: "r-1",
  } as const;
  const first = await work.brain.operator.enqueueDispatch(input);
  expect(await work.brain.operator.enqueueDispatch(input)).toEqual(first);
  // The new brain has to be stored back in work, or afterAll would stop the old one. The operator
  // client is taken anew for the same reason.
  work.brain = await work.brain.restart();
  const { operator } = work.brain;
  expect(await operator.enqueueDispatch(input)).toEqual(first);
  // The same requestId with another brief is a conflict, not a second job.
  await expect(operator.enqueueDispatch({ ...input, brief: "Other" })).rejects.toMatchObject({
    code: "idempotency.conflict",
  });
  expect(await operator.listDispatchJobs()).toHaveLength(1);
  const task = (await operator.listTasks()).find(({ id }) => id === first.taskId);
  expect(task, "a task of its own").toMatchObject({ title: "Fix the build", chatId: work.chatId });
});

it("leaves no half turn when it breaks in the middle", async () => {
  const { store, operator, workspace } = work.brain;
  const chatId = (await operator.createChat({ workspacePath: workspace })).id;
  const opening = { kind: "user.message", content: "[you] hello" } as const;
  const turn = {
    vendor: "codex",
    capabilityMode: "orchestrator",
    chatId,
    brief: "x",
    opening,
    requestId: "r-2",
  } as const;
  // The opening line is written near the end of enqueueJob, after the job and its budget. Failing
  // there shows that the earlier inserts are rolled back too.
  store.run("CREATE TRIGGER fault BEFORE INSERT ON stream_chunks BEGIN SELECT RAISE(ABORT, 'fault'); END");
  await expect(operator.enqueueDispatch(turn)).rejects.toMatchObject({ status: 500 });
  expect(await operator.listDispatchJobs({ chatId })).toEqual([]);
  store.run("DROP TRIGGER fault");
  // The same requestId works after the failure, so a broken attempt isn't remembered as the answer
  // to r-2.
  const { id } = await operator.enqueueDispatch(turn);
  expect(await operator.listStreamChunks({ taskId: chatId })).toMatchObject([{ content: "[you] hello", runId: id }]);
});

// Each case changes one or two fields of an otherwise valid codex request, so the expected code
// can come only from that change.
it.each<[string, Partial<DispatchInput>, string]>([
  ["a model that would be an option", { model: "--yolo" }, "request.invalid"],
  ["a role beyond the agent's", { role: "orchestrator" }, "role.ceiling"],
  ["a turn without a chat", { capabilityMode: "orchestrator", chatId: undefined }, "request.invalid"],
  ["an agent for tests", { vendor: "fake" }, "vendor.unknown"],
  ["an unknown harness", { harnessKey: "none" }, "harness.not_found"],
  ["an empty brief", { brief: " \n" }, "request.invalid"],
])("refuses %s", async (_name, change, code) => {
  const { operator } = work.brain;
  // A worker's task is created before the vendor and harness are checked. Comparing the task lists
  // shows that a later refusal takes the new task away again.
  const before = await operator.listTasks();
  const input = { vendor: "codex", brief: "x", chatId: work.chatId, ...change } as DispatchInput;
  await expect(operator.enqueueDispatch(input)).rejects.toMatchObject({ code });
  expect(await operator.listTasks(), "and leaves nothing behind").toEqual(before);
});

it("refuses an agent that has no seat, and any work in an archived chat", async () => {
  const { operator } = work.brain;
  const worker = { vendor: "opencode", brief: "x", chatId: work.chatId } as const;
  // Sets the seats to 0 for the rest of the test. The archived chat below is still reported as
  // chat.archived, since the chat is checked before the vendor's seat.
  await operator.setFleet({ opencode: 0 });
  await expect(operator.enqueueDispatch(worker)).rejects.toMatchObject({ code: "fleet.no_seat" });
  const other = await operator.createChat({ workspacePath: work.brain.workspace });
  await operator.archiveChat(other.id);
  await expect(operator.enqueueDispatch({ ...worker, chatId: other.id })).rejects.toMatchObject({
    code: "chat.archived",
  });
});

it("runs a loop until its checks pass or its tries are used up, and resumes it once", async () => {
  const { chatId } = work;
  const runner = await work.brain.runnerOf("loops");
  const { operator } = work.brain;
  // Queues a loop, claims it and reports a session, so the job is running when the id comes back.
  // Each loop's job is finished before the next start, and the claim must return exactly the job
  // just queued.
  const start = async (more: Partial<DispatchInput> = {}) => {
    const loop = {
      kind: "loop",
      vendor: "claude-code",
      brief: "x",
      chatId,
      loop: { maxIterations: 2 },
      ...more,
    } as DispatchInput;
    const { id } = await operator.enqueueDispatch(loop);
    const claimed = await runner.claimDispatchJob({ vendors: ["claude-code"], running: [] });
    expect(claimed).toMatchObject({ job: { id }, loop: { maxIterations: 2 } });
    await runner.reportJobProgress(id, { launched: true, vendorSessionId: `session of ${id}` });
    return id;
  };
  // One shell check decides the try, as there is no evaluator: ok true passes, ok false fails.
  const attempt = (jobId: string, iteration: number, ok: boolean) =>
    runner.recordLoopIteration(jobId, {
      iteration,
      shell: [{ name: "test", ok, exitCode: ok ? 0 : 1 }],
      evaluator: null,
      repairSeed: "",
      updatedAt: new Date().toISOString(),
    });

  const passing = await start();
  // With 2 tries allowed, a failure at try 1 leaves one more, since 1 is below 2. Try 2 passes,
  // and passing is looked at before the limit, so the loop ends as passed and not as exhausted.
  expect(await attempt(passing, 1, false)).toMatchObject({ next: "continue", run: { iterations: 1 } });
  expect(await attempt(passing, 2, true)).toMatchObject({ next: "stop", run: { status: "passed" } });
  await runner.finishDispatchJob(passing, { status: "done", result: "" });

  const failing = await start();
  await attempt(failing, 1, false);
  // Try 2 fails and 2 has reached the limit of 2, so the loop is exhausted.
  expect(await attempt(failing, 2, false)).toMatchObject({ next: "stop", run: { status: "exhausted" } });
  await runner.finishDispatchJob(failing, { status: "failed", result: "" });

  const stopped = await start();
  // Loop runs are listed newest first, so the first entry is the one just started. The default
  // only satisfies the type when the list is empty.
  const [{ id: loopId } = { id: "" }] = await operator.listLoopRuns();
  const abort = { loopId, status: "aborted", stopReason: "paused_by_operator" } as const;
  expect(await operator.updateLoopRun(abort)).toMatchObject({ status: "aborted" });
  await runner.finishDispatchJob(stopped, { status: "interrupted", result: "" });
  // Ending a loop a second time changes nothing: the first stop reason stays.
  expect(await operator.updateLoopRun({ ...abort, stopReason: "again" })).toMatchObject({
    stopReason: "paused_by_operator",
  });

  const resumed = await start({ resumeOfJobId: stopped });
  expect(await operator.getDispatchJob(stopped)).toMatchObject({ resumedByJobId: resumed });
  // The stopped job can't be resumed twice. The new job can't be resumed either, for another
  // reason: it is still running.
  await expect(start({ resumeOfJobId: stopped })).rejects.toMatchObject({ code: "job.resumed" });
  await expect(start({ resumeOfJobId: resumed })).rejects.toMatchObject({ code: "job.live" });
  await runner.finishDispatchJob(resumed, { status: "done", result: "Ready." });

  await expect(operator.forkMission({ sourceJobId: "none", brief: "On", vendor: "codex" })).rejects.toMatchObject({
    status: 404,
  });
  // Forking needs the newest job of its task, and one that has ended. That holds here because each
  // start makes a task of its own and the resumed job was just finished.
  const fork = await operator.forkMission({ sourceJobId: resumed, brief: "Go on from here", vendor: "codex" });
  expect(fork).toMatchObject({ chat: { title: "Go on from here" }, job: { chatId: fork.chat.id, status: "queued" } });
  // The old result reaches the new brief as a quotation, each line behind a ">".
  expect(fork.job.brief).toContain("> Ready.");
});

it("clears what is left of earlier first tasks", async () => {
  const { operator } = work.brain;
  const task = await operator.createTask({
    title: "First task",
    workspacePath: work.brain.workspace,
    createdBy: "quickstart",
  });
  const { id } = await operator.enqueueDispatch({ vendor: "codex", brief: "x", taskId: task.id });
  expect(await operator.cleanupQuickstart()).toEqual({ tasks: 1, jobs: 1, approvals: 0 });
  expect((await operator.getDispatchJob(id)).status).toBe("interrupted");
  // A second run finds nothing more, so repeating the cleanup does no harm.
  expect(await operator.cleanupQuickstart()).toEqual({ tasks: 0, jobs: 0, approvals: 0 });
});

it("lets an agent that only reads start only others that read", async () => {
  const { brain } = work;
  const { id: chatId } = await brain.operator.createChat({ workspacePath: brain.workspace });
  const reviewer = { vendor: "claude-code", role: "reviewer", capabilityMode: "delegate", chatId, brief: "x" } as const;
  await brain.operator.enqueueDispatch(reviewer);
  const runner = await brain.runnerOf("reading");
  const assignment = await runner.claimDispatchJob({ vendors: ["claude-code"], running: [] });
  // This client speaks as the reviewer's job and no longer as the operator, so the rules for
  // agents apply to it.
  const agent = brain.clientOf(assignment?.token ?? "");
  const helper = { vendor: "codex", brief: "look" } as const;
  // A helper without a role is refused as well, since a missing role doesn't count as reading
  // only.
  await expect(agent.enqueueDispatch(helper)).rejects.toMatchObject({ code: "role.ceiling" });
  await expect(agent.enqueueDispatch({ ...helper, role: "implementer" })).rejects.toMatchObject({
    code: "role.ceiling",
  });
  expect(await agent.enqueueDispatch({ ...helper, role: "scout" })).toHaveProperty("id");
});
