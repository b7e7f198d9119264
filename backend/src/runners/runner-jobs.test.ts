/*
 * Drives jobs from an operator's message through claim, progress and streamed chunks to their end,
 * with the test itself playing the runner. All tests share one brain, one store and one clock, and
 * they run in order, so a job left open by one would stand in the way of the next. Time moves only
 * where a test adds to the clock. Deadlines and lost runners are then settled by calling the pass
 * directly.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { settleJobs } from "../scheduler/settle-jobs.ts";
import { startTestWork, type TestWork } from "../testing/test-work.ts";

let work: TestWork;
/** Moves as the tests want it. */
let clock = Date.now();
/**
 * Wall and monotonic time read the same variable, so one step of the clock moves both together.
 */
const time = { wall: () => clock, monotonic: () => clock };
beforeAll(async () => {
  work = await startTestWork(time);
});
// Reads the brain when it runs, not when it is registered, so it stops the one that the restart
// test puts in place.
afterAll(() => work.brain.stop());

const laneId = "claude-code";

it("takes a message from the operator to the agent's answer", async () => {
  const { brain, runner, chatId, say, claim, finish } = work;
  const turn = await say("hello");
  // A chat takes no second message while its turn is unfinished, which is why the tests below end
  // or interrupt their jobs.
  await expect(say("again"), "a second turn").rejects.toMatchObject({ code: "turn.running" });

  const { job, token, conversation } = await claim();
  expect(job).toMatchObject({ id: turn.id, taskId: chatId, status: "running", parentJobId: null });
  expect(conversation).toEqual([]);
  expect((await brain.clientOf(token).getDispatchJob(turn.id)).id).toBe(turn.id);

  await runner.reportJobProgress(turn.id, { launched: true, currentActivity: "Reading" });
  const first = [{ kind: "output.message" as const, content: "Hello", laneId }];
  await runner.appendStreamChunks(turn.id, { batch: 1, chunks: first });
  // Batch 1 is sent twice, as after a lost answer. The list further down holds "Hello" only once,
  // so the repeat is accepted but adds nothing.
  await runner.appendStreamChunks(turn.id, { batch: 1, chunks: first });
  await runner.appendStreamChunks(turn.id, { batch: 2, chunks: [{ kind: "output", content: " there.", laneId }] });
  // Sequence numbers 1 to 3 are taken by the operator's line and the two chunks, so nothing lies
  // beyond 3. The call isn't awaited here: it has to be open while the job ends.
  const followed = brain.operator.listStreamChunks({ runId: turn.id, afterSeq: 3, waitMs: 5000 });
  const ended = await finish(turn.id, { result: "Hello there. token=abcdefgh12345678" });
  expect(ended).toMatchObject({ status: "done", exitCode: 0, result: "Hello there. token=[redacted]" });
  expect(await followed, "the wait ends with the job").toEqual([]);
  // Repeating the same end gives back the stored job, so a runner may retry. A different end is
  // refused with 409, and so are further chunks.
  expect(await finish(turn.id), "the same end again").toEqual(ended);
  await expect(finish(turn.id, { status: "failed" })).rejects.toMatchObject({ status: 409 });
  await expect(runner.appendStreamChunks(turn.id, { batch: 3, chunks: first })).rejects.toMatchObject({ status: 409 });
  await expect(brain.clientOf(token).getDispatchJob(turn.id), "its token").rejects.toMatchObject({ status: 401 });

  const chunks = await brain.operator.listStreamChunks({ taskId: chatId });
  expect(chunks.map(({ seq, content, runId }) => [seq, content, runId])).toEqual([
    [1, "[you] hello", turn.id],
    [2, "Hello", turn.id],
    [3, " there.", turn.id],
  ]);

  await say("and now?");
  const next = await claim();
  // The conversation holds the earlier turn but not the message that is being answered now. The
  // agent's text equals the two streamed chunks joined, without the token part of the stored
  // result.
  expect(next.conversation).toEqual([
    { speaker: "operator", text: "hello" },
    { speaker: "orchestrator", text: "Hello there." },
  ]);
  await finish(next.job.id);
});

it("hands each job to one claimant, and again when the answer was lost", async () => {
  const { brain, runner, say, claim, finish } = work;
  const { id } = await say("one");
  const other = await brain.runnerOf("laptop");
  const vendors = ["claude-code" as const];
  // Four claims race for one job. Each names the job as already running, so its holder isn't given
  // it again by its own second claim.
  const claims = await Promise.all(
    [runner, other, runner, other].map((each) => each.claimDispatchJob({ vendors, running: [id] })),
  );
  expect(claims.filter((claimed) => claimed !== null)).toHaveLength(1);
  // Claims 0 and 2 came from the first runner, 1 and 3 from the laptop.
  const holder = claims[0] || claims[2] ? runner : other;

  // An empty running list says that the holder knows of no job, as if the answer had never
  // arrived. It gets the same job once more, and the token of the first claim stops working.
  const lost = await holder.claimDispatchJob({ vendors, running: [] });
  expect(lost?.job.id).toBe(id);
  await expect(brain.clientOf(claims.find(Boolean)!.token).getDispatchJob(id), "the lost token").rejects.toThrow();
  await holder.reportJobProgress(id, { launched: true });
  // Once the launch is reported, the job isn't handed out again even with an empty running list: a
  // second agent would repeat the work.
  expect(await holder.claimDispatchJob({ vendors, running: [] }), "an agent that began").toBeNull();
  await holder.finishDispatchJob(id, { status: "done", result: "" });
  await expect(claim()).rejects.toThrow("No job");
  await expect(finish(id, { status: "failed" })).rejects.toThrow();
});

it("tells a waiting runner of each change, also of one between two waits", async () => {
  const { brain, runner, say, claim, finish } = work;
  // Without a cursor the call answers at once with a resync, whatever wait it was given.
  const first = await runner.waitForControl({ topics: "queue", waitMs: 5000 });
  expect(first).toMatchObject({ woke: "resync", queue: { queuedCount: 0 } });
  // Started before the message is sent, so that the change arrives during the wait.
  const waiting = runner.waitForControl({ topics: "queue", cursor: first.cursor, waitMs: 5000 });
  const { id } = await say("go");
  expect(await waiting).toMatchObject({ woke: "change", queue: { queuedCount: 1 } });

  await claim();
  const { cursor } = await runner.waitForControl({ jobIds: id });
  // Nothing has changed since the cursor was taken, so the wait runs out and returns the same
  // cursor.
  expect(await runner.waitForControl({ jobIds: id, cursor, waitMs: 1 })).toMatchObject({ woke: "timeout", cursor });
  // This change falls between two waits. The next call still brings the older cursor, and
  // therefore reports it.
  await brain.operator.interruptDispatchJob(id);
  const seen = await runner.waitForControl({ jobIds: `${id},unknown`, cursor, waitMs: 5000 });
  expect(seen).toMatchObject({
    woke: "change",
    jobs: [{ jobId: id, interruptRequested: true }],
    notOwned: ["unknown"],
  });
  expect(await finish(id, { status: "interrupted", exitCode: null })).toMatchObject({ status: "interrupted" });
});

it("ends what a fenced runner had, and takes nothing more of it", async () => {
  const { brain, say } = work;
  const old = await brain.runnerOf("studio");
  const { id } = await say("long work");
  await old.claimDispatchJob({ vendors: ["claude-code"], running: [] });
  await old.reportJobProgress(id, { launched: true });
  // A second runner for the same host takes the place of the first. The launched job is ended as
  // interrupted without any settling pass being called here.
  await brain.runnerOf("studio");
  const job = await brain.operator.getDispatchJob(id);
  expect(job).toMatchObject({ status: "interrupted", result: "The runner stopped before it reported an end." });
  const lines = await brain.operator.listStreamChunks({ runId: id });
  expect(lines.at(-1)).toMatchObject({ kind: "milestone", content: "✗ The runner stopped before it reported an end." });
  // The replaced runner is refused even though it reports a good end, and the job keeps the end it
  // was given.
  const late = old.finishDispatchJob(id, { status: "done", result: "Ready." });
  await expect(late).rejects.toMatchObject({ status: 403, code: "runner.fenced" });
  expect(await brain.operator.getDispatchJob(id)).toEqual(job);
});

// With a launched agent the budget notice is put before the runner's own "Stopped."; without one
// there is no report, and the pass writes the whole result.
it.each([
  { launched: true, result: "[zova:budget-exhausted] The job's time is spent: 2 min.\nStopped." },
  { launched: false, result: "absolute delegation deadline elapsed before vendor launch" },
])("stops an agent whose time is over, launched: $launched", async ({ launched, result }) => {
  const { brain, runner, say, claim, finish } = work;
  const { id } = await say("two minutes", { maxWallMs: 120_000 });
  await claim();
  if (launched) await runner.reportJobProgress(id, { launched });
  // 119 of the 120 seconds are gone, so the first pass leaves the job alone. Two more seconds make
  // 121, and the second pass acts.
  clock += 119_000;
  await settleJobs.run(brain.store);
  expect(await brain.operator.getDispatchJob(id)).toMatchObject({ status: "running", interruptRequested: false });
  clock += 2000;
  await settleJobs.run(brain.store);
  // A launched agent is only asked to stop, and its job ends with the runner's report. A job that
  // never launched has already been ended by the pass.
  if (launched) {
    expect(await runner.reportJobProgress(id, {})).toMatchObject({ interruptRequested: true });
    await finish(id, { status: "interrupted", exitCode: 143, result: "Stopped." });
  }
  expect(await brain.operator.getDispatchJob(id)).toMatchObject({ status: "interrupted", result });
});

it("starts no agent whose vendor has reached its limit", async () => {
  const { brain, say, claim, finish } = work;
  await say("work");
  const { job } = await claim();
  const resetsAt = new Date(clock + 3_600_000).toISOString();
  const quota = { state: "exhausted", kind: "usage_limit", observedAt: resetsAt, resetsAt } as const;
  await finish(job.id, { status: "failed", exitCode: 1, result: "Limit reached.", quota });
  await expect(say("more")).rejects.toMatchObject({ code: "dispatch.quota_exhausted" });
  const rows = await brain.operator.getVendorReadiness();
  expect(rows.find(({ vendor }) => vendor === "claude-code")?.quota).toEqual(quota);
  // Moves the clock exactly to the reset time, which is enough for the vendor to be accepted
  // again. The new job is interrupted at once to leave the chat free for the next test.
  clock += 3_600_000;
  await brain.operator.interruptDispatchJob((await say("later")).id);
});

it("keeps running jobs over a restart of the brain", async () => {
  const { say, claim } = work;
  const { id } = await say("survive");
  const { token } = await claim();
  await work.runner.reportJobProgress(id, { launched: true });
  // Two hours are far beyond the 600 seconds after which a silent host counts as lost. The job
  // stays running only if the start renews the lease time, as awaitRunners does.
  clock += 2 * 3_600_000;
  const brain = await work.brain.restart();
  work.brain = brain;
  await settleJobs.run(brain.store);
  // The token was issued before the restart and has to work after it. The job is asked to stop but
  // not ended, since that is left to its runner.
  const job = await brain.clientOf(token).getDispatchJob(id);
  expect(job, "its runner may have lived on, and has to report").toMatchObject({
    status: "running",
    interruptRequested: true,
  });
});
