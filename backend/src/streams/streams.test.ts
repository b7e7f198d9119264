/*
 * Checks the numbering, reading, claiming and waking of streams against a whole brain that all
 * tests here share. Chunks are mostly written straight into the store and read back through the
 * operator's client, so both ends of the path are covered. Each test gets a new chat, whose id
 * serves as the task's id, so numbers start at 1 again.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { seedJob } from "../testing/seed-job.ts";
import { startTestBrain, type TestBrain } from "../testing/test-brain.ts";
import { appendChunks, type NewChunk } from "./streams.ts";

let brain: TestBrain;
let taskId: string;
beforeAll(async () => {
  brain = await startTestBrain();
});
beforeEach(async () => {
  taskId = (await brain.operator.createChat({ workspacePath: brain.workspace })).id;
});
afterAll(() => brain.stop());

const says = (content: string): NewChunk => ({ kind: "output", content, laneId: "codex" });
const milestone = { laneId: "zova-chat", kind: "milestone", content: "The worker is done." } as const;

it("numbers a task's chunks and reads them by task, by run, from a number on, or the newest", async () => {
  const [first, second] = [seedJob(brain.store, { chatId: taskId }), seedJob(brain.store, { chatId: taskId })];
  appendChunks(brain.store, taskId, [says("1"), says("2")], first.jobId);
  appendChunks(brain.store, taskId, [says("3")], second.jobId);
  appendChunks(brain.store, taskId, [{ ...says("4"), detail: { args: "ls" } }], first.jobId);
  const read = async (query: Parameters<typeof brain.operator.listStreamChunks>[0]) =>
    (await brain.operator.listStreamChunks(query)).map(({ seq, content }) => `${seq}:${content}`);

  expect(await read({ taskId })).toEqual(["1:1", "2:2", "3:3", "4:4"]);
  // The newest two are chosen, yet they come back in ascending order.
  expect(await read({ taskId, latest: true, limit: 2 })).toEqual(["3:3", "4:4"]);
  expect(await read({ runId: first.jobId })).toEqual(["1:1", "2:2", "4:4"]);
  // The number is exclusive: 2 itself is left out, and 3 belongs to the other run.
  expect(await read({ runId: first.jobId, afterSeq: 2 })).toEqual(["4:4"]);
  expect(await read({ runId: "unknown" })).toEqual([]);
  await expect(read({ taskId, runId: first.jobId })).rejects.toMatchObject({ status: 400 });
});

it("writes one chunk for a claim key, whoever comes first", async () => {
  // Eight equal claims race for one key: one answer says claimed, and the stream holds one chunk.
  const claim = () => brain.operator.claimStreamChunk({ ...milestone, taskId, claimKey: "job-terminal:1" });
  const answers = await Promise.all(Array.from({ length: 8 }, claim));
  expect(answers.filter(({ claimed }) => claimed)).toHaveLength(1);
  expect(await brain.operator.listStreamChunks({ taskId })).toHaveLength(1);
  await brain.operator.archiveChat(taskId);
  // The key is taken already, but the chat is checked before the key, so an archived chat refuses
  // instead of answering false.
  await expect(claim()).rejects.toMatchObject({ code: "chat.archived" });
});

it("wakes a reader that waits, and only for its own stream", async () => {
  const other = (await brain.operator.createChat({ workspacePath: brain.workspace })).id;
  const waiting = brain.operator.listStreamChunks({ taskId, waitMs: 5000 });
  // Gives the request time to arrive and start waiting, otherwise the chunk could be there at its
  // first look.
  await new Promise((resolve) => setTimeout(resolve, 50));
  appendChunks(brain.store, other, [says("elsewhere")]);
  const start = performance.now();
  appendChunks(brain.store, taskId, [says("here")]);
  expect(await waiting).toMatchObject([{ content: "here" }]);
  // Less than the 5000 ms of the wait, which shows that the announcement ended it and not the
  // timeout.
  expect(performance.now() - start).toBeLessThan(4000);
  // The only chunk has number 1, so nothing follows it and the short wait runs out.
  expect(await brain.operator.listStreamChunks({ taskId, afterSeq: 1, waitMs: 20 })).toEqual([]);
});
