/*
 * Plays one chat turn from both sides: the operator sends a message, and a runner claims the job,
 * streams the answer and reports the end. Calls are repeated on purpose to show which ones may be
 * sent again without effect and which are refused. A second turn then shows what the agent is told
 * of the first. The steps build on each other and on the chat made in beforeAll.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import type { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestBrain, type TestBrain } from "../testing.ts";

let brain: TestBrain;
let runner: ZovaApiClient;
let chatId: string;
beforeAll(async () => {
  brain = await startTestBrain();
  runner = await brain.runnerOf("desk");
  chatId = (await brain.operator.createChat({ workspacePath: brain.workspace })).id;
});
afterAll(() => brain.stop());

/**
 * What the runner offers when it claims; claim replaces the empty running list with its own
 * argument.
 */
const every = { vendors: ["claude-code" as const, "codex" as const], running: [] };

/**
 * The opening is stored as the first chunk of the turn, which is why the agent's output starts at
 * seq 2 below.
 */
function say(message: string) {
  return brain.operator.enqueueDispatch({
    vendor: "claude-code",
    capabilityMode: "orchestrator",
    chatId,
    brief: `GOAL: ${message}`,
    opening: { kind: "user.message", content: `[you] ${message}` },
  });
}

/**
 * A null assignment becomes an error here, so the tests can use the result without checking it.
 */
async function claim(running: string[] = []): Promise<JobAssignment> {
  const assignment = await runner.claimDispatchJob({ ...every, running });
  if (!assignment) throw new Error("No job was handed out.");
  return assignment;
}

it("takes a message from the operator to the agent's answer", async () => {
  const turn = await say("hello");
  await expect(say("again"), "a second turn").rejects.toMatchObject({ code: "turn.running" });

  const { job, token, conversation } = await claim();
  expect(job).toMatchObject({ id: turn.id, taskId: chatId, status: "running", parentJobId: null });
  expect(conversation).toEqual([]);
  // The token from the assignment lets its bearer read the job while it runs; after the end the
  // same call gives 401.
  expect((await brain.clientOf(token).getDispatchJob(turn.id)).id).toBe(turn.id);

  await runner.reportJobProgress(turn.id, { launched: true, currentActivity: "Reading", vendorSessionId: "s-1" });
  const laneId = "claude-code";
  const first = [{ kind: "output.message" as const, content: "Hello", laneId }];
  await runner.appendStreamChunks(turn.id, { batch: 1, chunks: first });
  // The same batch number again, as after a lost answer. The chunk list below shows that "Hello"
  // was written once.
  await runner.appendStreamChunks(turn.id, { batch: 1, chunks: first });
  await runner.appendStreamChunks(turn.id, { batch: 2, chunks: [{ kind: "output", content: " there.", laneId }] });
  const report = { status: "done", exitCode: 0, result: "Hello there. token=abcdefgh12345678" } as const;
  // Left without await on purpose. The turn has three chunks, so nothing lies after seq 3 and the
  // call waits until the job's end releases it with an empty list.
  const followed = brain.operator.listStreamChunks({ runId: turn.id, afterSeq: 3, waitMs: 5000 });
  const ended = await runner.finishDispatchJob(turn.id, report);
  expect(ended).toMatchObject({ status: "done", exitCode: 0, result: "Hello there. token=[redacted]" });
  expect(await followed, "the wait ends with the job").toEqual([]);
  // Repeating the report gives the same job back, while the next call, with another status, is
  // refused.
  expect(await runner.finishDispatchJob(turn.id, report), "the same report").toEqual(ended);
  await expect(runner.finishDispatchJob(turn.id, { ...report, status: "failed" })).rejects.toMatchObject({
    status: 409,
  });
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
  // The two output chunks are joined into one answer, the "[you] " prefix is gone, and the message
  // of the new turn isn't part of its own history.
  expect(next.conversation).toEqual([
    { speaker: "operator", text: "hello" },
    { speaker: "orchestrator", text: "Hello there." },
  ]);
  await runner.finishDispatchJob(next.job.id, report);
});
