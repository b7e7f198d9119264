/*
 * Drives a whole runner against a test brain, with the fake vendor as the agent. `begin` builds a
 * brain, a workspace and a runner for each test and hands back small helpers. A test enqueues a
 * job with `say`, waits with `hear` until the agent has said something, then steers, stops or
 * restarts a part, and checks the job's end with `endOf`. Teardown is registered inside `begin`,
 * so a test that fails halfway still stops what it started.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { openBudget } from "@zova/backend/jobs/budget";
import { endJob } from "@zova/backend/jobs/end-job";
import { seedJob } from "@zova/backend/testing/seed-job";
import { startTestBrain } from "@zova/backend/testing/test-brain";
import { untilAnswered } from "@zova/client/until-answered";
import { afterAll, beforeAll, describe, type TestContext, test, vi } from "vitest";
import { startTestRunner } from "./testing/test-runner.ts";

// `begin` copies `process.env`, so the stub has to stand before the first test. It is set once for
// the file because the concurrent tests share one `process.env`.
beforeAll(() => void vi.stubEnv("ZOVA_FAKE_VENDOR", "1"));
afterAll(() => void vi.unstubAllEnvs());

async function begin({ onTestFinished }: TestContext) {
  // Not a constant: `restartBrain` puts the new brain here, and the closures below read the
  // variable at each call.
  let brain = await startTestBrain();
  const env = { ...process.env, ZOVA_DATA_DIR: brain.dataDir, ZOVA_AUTO_CONTINUE: "1" };
  const startRunner = async () => {
    const runner = await startTestRunner(brain, env);
    // A test may also stop its runner itself. A second stop does no harm: the signal is already
    // aborted and `ended` has settled.
    onTestFinished(runner.stop);
    return runner;
  };
  // Registered before the first runner, because these hooks run in reverse order: the runner stops
  // while its brain can still answer. The arrow function picks the brain of that moment, which may
  // be a restarted one.
  onTestFinished(() => brain.stop());
  const runner = await startRunner();

  const say = async (brief: string) =>
    (await brain.operator.enqueueDispatch({ vendor: "fake", brief, workspacePath: brain.workspace })).id;
  const read = (runId: string) => untilAnswered(() => brain.operator.listStreamChunks({ runId }));
  const textOf = async (runId: string) => (await read(runId)).map(({ content }) => content).join("");
  return {
    runner,
    startRunner,
    // A function, so that a test gets the client of the current brain after a restart. `store` and
    // `agentOf` are read once and stay those of the first brain.
    operator: () => brain.operator,
    dataDir: brain.dataDir,
    store: brain.store,
    workspace: brain.workspace,
    agentOf: brain.clientOf,
    restartBrain: async () => {
      brain = await brain.restart();
    },
    say,
    read,
    textOf,
    /** Answers when the agent said it. */
    hear: (runId: string, text: string) =>
      vi.waitUntil(async () => (await textOf(runId)).includes(text), { timeout: 15_000 }),
    endOf: (jobId: string) => untilAnswered(() => brain.operator.getDispatchJob(jobId, { waitMs: 15_000 })),
  };
}

// Because the tests run side by side, each takes `expect` from its own context instead of the
// global one.
describe("a runner", { concurrent: true, timeout: 60_000 }, () => {
  test("runs a job, and writes down what its agent says", async (context) => {
    const { expect } = context;
    const { runner, say, read, endOf, operator, dataDir } = await begin(context);
    const id = await say("say hello");
    expect(await endOf(id)).toMatchObject({ status: "done", exitCode: 0 });
    const content = "The fake agent began: say hello\nThe fake agent is done.\n";
    // Matching an array also checks its length, so both lines must come back as one chunk.
    expect(await read(id)).toMatchObject([{ kind: "output.message", content, laneId: "fake" }]);
    const { frames } = await operator().readJobTerminal(id);
    // The terminal recording ends its lines with a carriage return and a newline, where the stream
    // has a bare newline.
    expect(frames.map(({ data }) => data).join("")).toContain("began: say hello\r\n");
    const log = [
      "takes jobs for test; its agents run without a sandbox",
      `▶ fake · oneshot · job ${id}`,
      `■ job ${id.slice(0, 8)} → done`,
    ];
    // The brain may know of the job's end before the runner has logged it, so the log is polled.
    await vi.waitFor(() => expect(runner.log).toEqual(log), 10_000);
    // `readdirSync` throws on a missing directory, so `runs` must still exist and hold nothing.
    expect(readdirSync(join(dataDir, "runs"))).toEqual([]);
  });

  test("gives an agent that can't listen the message as its next work", async (context) => {
    const { expect } = context;
    const { say, hear, textOf, endOf, operator } = await begin(context);
    const id = await say("wait 3 for more");
    await hear(id, "began: wait 3");
    await operator().steerDispatchJob(id, "and say goodbye");
    expect(await endOf(id)).toMatchObject({ status: "done" });
    // The message stands in the stream before the first run ends. The first "is done" belongs to
    // that run, the second to the run that the message began.
    expect((await textOf(id)).match(/\[you\] and say goodbye|is done/g)).toEqual([
      "[you] and say goodbye",
      "is done",
      "is done",
    ]);
    const { intents } = await operator().getDispatchControlInventory(id);
    expect(intents).toMatchObject([{ verb: "message", state: "applied" }]);
  });

  test("lets an agent try until the checks pass that the operator allowed", async (context) => {
    const { expect } = context;
    const { operator, endOf, textOf, workspace } = await begin(context);
    // Each try adds a line to `tries` and passes when the count contains a 2. The first try counts
    // 1 and fails, the second counts 2 and passes.
    const check = {
      name: "tried twice",
      command: "/bin/sh",
      args: ["-c", "echo x >> tries; grep -c x tries | grep 2"],
    };
    const tryOnce = () => {
      const loop = { checks: [check] };
      return operator().enqueueDispatch({ vendor: "fake", brief: "try", workspacePath: workspace, kind: "loop", loop });
    };
    const start = async (status: "approved" | "rejected") => {
      const { id } = await tryOnce();
      const isMine = ({ jobId }: { jobId: string | null }) => jobId === id;
      // `waitUntil` gives back the first truthy value, so `waiting` is the approval of this very
      // job.
      const waiting = await vi.waitUntil(async () => (await operator().listPendingApprovals()).find(isMine), 15_000);
      await operator().resolveApproval({ approvalId: waiting.id, status, surface: "test" });
      return endOf(id);
    };
    expect(await start("rejected")).toMatchObject({ status: "failed", result: expect.stringContaining("may not run") });
    const { id, status } = await start("approved");
    // Two ends also show that the rejected job never ran the check. Had it done so, `tries` would
    // already hold one line and the approved job would pass after a single run.
    expect([status, (await textOf(id)).match(/is done/g)?.length]).toEqual(["done", 2]);

    // `tries` holds two lines by now, so another try would count 3 and fail: this job can't be
    // done at once before the interrupt reaches it.
    const { id: stopped } = await tryOnce();
    await vi.waitUntil(async () => (await operator().getDispatchJob(stopped)).status === "running", 15_000);
    await operator().interruptDispatchJob(stopped);
    expect(await endOf(stopped)).toMatchObject({ status: "interrupted" });
  });

  test("stops the job that it is told to, and no other", async (context) => {
    const { expect } = context;
    const { say, hear, endOf, operator } = await begin(context);
    // The first wait is as long as the test's own time limit, so that job can end in time only by
    // being stopped.
    const [stopped, other] = [await say("wait 60"), await say("wait 1")];
    await hear(stopped, "began");
    await operator().interruptDispatchJob(stopped);
    expect(await endOf(stopped)).toMatchObject({ status: "interrupted" });
    expect(await endOf(other)).toMatchObject({ status: "done" });
  });

  test("outlives the brain: the text is there once, and the agent ran once", async (context) => {
    const { expect } = context;
    const { say, hear, textOf, endOf, restartBrain } = await begin(context);
    const id = await say("wait 2");
    await hear(id, "began");
    await restartBrain();
    expect(await endOf(id)).toMatchObject({ status: "done" });
    // A batch stored twice or an agent begun again would each repeat "began" here.
    expect((await textOf(id)).match(/began|is done/g)).toEqual(["began", "is done"]);
  });

  test("ends its agents when another one takes its place", async (context) => {
    const { expect } = context;
    const { runner, startRunner, say, hear, textOf, endOf } = await begin(context);
    const id = await say("wait 60");
    await hear(id, "began");
    // The expectation is attached before the second runner starts, so the rejection finds a
    // handler whenever it comes.
    const ended = expect(runner.ended).rejects.toThrow("Another runner works for this host now.");
    await startRunner();
    await ended;
    expect(await endOf(id)).toMatchObject({ status: "interrupted" });
    expect(await endOf(await say("say hello"))).toMatchObject({ status: "done" });
    // Counted after the new runner has finished another job, so it had its chance to take up the
    // old one and didn't.
    expect((await textOf(id)).match(/began/g)).toHaveLength(1);
  });

  test("tells the chat of a worker's end, once, and goes on with the mission", async (context) => {
    const { expect } = context;
    const { operator, store, workspace, agentOf, endOf } = await begin(context);
    const { id: chatId } = await operator().createChat({ workspacePath: workspace });
    // The orchestrator's turn is seeded straight into the store, which lets the test decide when
    // it ends. Its token makes the worker's job come from that turn.
    const turn = seedJob(store, { chatId, mode: "orchestrator" });
    store.write(() => openBudget(store, turn.jobId));
    const worker = await agentOf(turn.token).enqueueDispatch({ vendor: "fake", brief: "GOAL: count the files" });
    await endOf(worker.id);
    const told = async () => {
      const chunks = await operator().listStreamChunks({ taskId: chatId });
      return chunks.filter(({ kind }) => kind === "milestone").map(({ content }) => content);
    };
    // The worker has ended, but the turn is still open, so the chat must hold no milestone yet.
    expect(await told(), "while the orchestrator speaks").toEqual([]);
    store.write(() => {
      endJob(store, turn.jobId, { status: "done", exitCode: 0, result: "", failureClass: null });
    });
    await vi.waitUntil(async () => (await told()).length >= 2, 10_000);
    // The turn that begins then may tell of its own end.
    expect((await told()).slice(0, 2)).toEqual([
      "[task.completed] Fake Vendor (dev/test): count the files",
      "[continuation] An agent ended (done). The orchestrator goes on.",
    ]);
  });

  test("ends its agents and says so when it has to stop", async (context) => {
    const { expect } = context;
    const { runner, say, hear, endOf } = await begin(context);
    const id = await say("wait 60");
    await hear(id, "began");
    // Resolves after `runJobs` has stopped its jobs and waited for them, so the job's end is not
    // left to a timeout.
    await runner.stop();
    expect(await endOf(id)).toMatchObject({
      status: "interrupted",
      result: expect.stringMatching(/^ZOVA was stopped while this agent worked\.\n/),
    });
  });
});
