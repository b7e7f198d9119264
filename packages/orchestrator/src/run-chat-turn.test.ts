/*
 * Follows a chat turn from the operator's message to its exit code. Most tests start a real test
 * backend, let begin launch the turn, and then play the runner by hand: claim the job, append
 * stream chunks, finish it. The last test uses a stub client and a faked clock instead, to reach
 * the case where no runner comes.
 */
import { startTestWork } from "@zova/backend/testing/test-work";
import type { ZovaApiClient } from "@zova/client/api-client";
import { expect, onTestFinished, test, vi } from "vitest";
import { runChatTurn } from "./run-chat-turn.ts";

async function begin(message = "hello", more = {}) {
  const { brain, chatId, runner, claim, finish } = await startTestWork();
  onTestFinished(brain.stop);
  const told: unknown[] = [];
  // Not awaited: the turn can't end before the test has claimed and finished its job.
  const result = runChatTurn({
    client: brain.operator,
    chat: { id: chatId },
    vendor: "claude-code",
    message,
    onAssistantText: (text, mode) => told.push([mode, text]),
    onStatus: (line, detail) => told.push(detail ? [line, detail] : line),
    ...more,
  });
  // Keeps an early rejection from being reported as unhandled before the test looks at it. The
  // result itself still rejects for whoever awaits it.
  result.catch(() => {});
  // The turn queues its job in the background, so a claim may come too early. A failed claim
  // counts as false and is tried again, for up to 10 seconds.
  const claimTurn = () => vi.waitUntil(() => claim().catch(() => false as const), 10_000);
  return { brain, chatId, runner, claimTurn, finish, told, result };
}

test("a turn tells each word once, to the last one", async () => {
  const { brain, chatId, runner, claimTurn, finish, told, result } = await begin();
  const { job } = await claimTurn();
  expect(job.brief).toBe("GOAL: hello");
  const say = (batch: number, ...chunks: { kind: "output" | "output.message" | "activity"; content: string }[]) =>
    runner.appendStreamChunks(job.id, { batch, chunks: chunks.map((chunk) => ({ ...chunk, laneId: "claude-code" })) });
  await say(1, { kind: "output.message", content: "Hi" }, { kind: "output", content: " there." });
  await say(2, { kind: "activity", content: "Read started" });
  // Waits until the first two batches have been told, so that the third arrives as news of its own
  // just before the job ends. This shows that the last words aren't lost when the end follows at
  // once.
  await vi.waitFor(() => expect(told).toHaveLength(3), 10_000);
  await say(3, { kind: "output.message", content: "Bye." });
  await finish(job.id);
  expect(await result).toEqual({ exitCode: 0 });
  expect(told).toEqual([["message", "Hi"], ["delta", " there."], "Read started", ["message", "Bye."]]);
  const lines = await brain.operator.listStreamChunks({ taskId: chatId });
  expect(lines.filter(({ kind }) => kind === "user.message")).toMatchObject([
    { content: "[you] hello", runId: job.id },
  ]);
});

// A failed job keeps its own exit code, 2 here, and gets 1 when it has none; an interrupted one
// answers 130.
test.each([
  [
    { status: "failed", exitCode: 2, result: "No credit." },
    { exitCode: 2, errorText: "No credit." },
  ],
  [
    { status: "failed", exitCode: null, result: "No credit." },
    { exitCode: 1, errorText: "No credit." },
  ],
  [
    { status: "interrupted", result: "The runner stopped." },
    { exitCode: 130, errorText: "The runner stopped." },
  ],
] as const)("%j says why", async (report, expected) => {
  const { claimTurn, finish, result } = await begin();
  await finish((await claimTurn()).job.id, report);
  expect(await result).toEqual(expected);
});

test("a stopped turn is no success", async () => {
  const { brain, claimTurn, finish, result } = await begin();
  const { job } = await claimTurn();
  await brain.operator.interruptDispatchJob(job.id);
  await finish(job.id, { status: "interrupted", result: "half a word" });
  // After the operator's interrupt the half-finished result is replaced by a fixed sentence,
  // unlike the interruption by the runner above, whose result is passed on.
  expect(await result).toEqual({ exitCode: 130, errorText: "The turn was stopped." });
});

// A single space isn't empty but trims to nothing, and the model is checked before anything is
// queued. The empty job list proves that each refusal came before the enqueue.
test.each([
  ["nothing", " ", {}, "Write a message first."],
  ["a whole book", "x".repeat(70_000), {}, "This message is too long"],
  ["an option for a model", "hello", { model: "--dangerously-skip-permissions" }, "model"],
])("%s never reaches a runner", async (_, message, more, reason) => {
  const { brain, chatId, result } = await begin(message, more);
  await expect(result).rejects.toThrow(reason);
  expect(await brain.operator.listDispatchJobs({ chatId })).toEqual([]);
});

test("a message that no runner takes up is withdrawn", async () => {
  // The first reading of the clock is 0 and each later one 200,000, so 200 seconds seem to pass
  // without any real waiting.
  const now = vi.spyOn(performance, "now").mockReturnValueOnce(0).mockReturnValue(200_000);
  onTestFinished(() => now.mockRestore());
  const told: string[] = [];
  const interruptDispatchJob = vi.fn();
  const client = {
    enqueueDispatch: async () => ({ id: "j" }),
    listStreamChunks: async () => [],
    getDispatchJob: async () => ({ status: "queued", endedAt: null }),
    getRunner: async () => ({ live: false }),
    interruptDispatchJob,
  } as unknown as ZovaApiClient;
  const turn = { client, chat: { id: "c" }, message: "hello", vendor: "codex" };
  await expect(runChatTurn({ ...turn, onStatus: (line) => told.push(line) })).rejects.toThrow("nobody took up");
  // The job is interrupted as well as reported, so that a runner coming later doesn't begin a turn
  // the operator was told had failed.
  expect(interruptDispatchJob).toHaveBeenCalledWith("j");
  expect(told).toEqual(["Waiting for the runner…"]);
});
