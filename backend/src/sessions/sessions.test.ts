/*
 * Takes one job through a test brain and checks what the session operations tell of it while it
 * starts, streams and has ended. The brain is started once for the file and stopped after it. The
 * steps build on each other: the cursors that are expected count the chunks written up to then.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestWork, type TestWork } from "../testing/test-work.ts";

let work: TestWork;
beforeAll(async () => {
  work = await startTestWork();
});
afterAll(() => work.brain.stop());

it("tells a job's session from its start to its end, page by page", async () => {
  const { brain, runner, chatId, startTurn, finish } = work;
  const { turnId, orchestrator } = await startTurn();
  const session = () => brain.operator.listSessions({ taskId: chatId });
  // No progress has been reported yet, which is what makes the lifecycle "starting". The turn's id
  // serves as session id and job id alike.
  expect(await session()).toMatchObject([{ id: turnId, jobId: turnId, lifecycle: "starting" }]);
  await runner.reportJobProgress(turnId, { vendorSessionId: "s-1" });
  // The second text has 5000 characters, more than the 4000 that the feed gives of one event, so
  // the page that holds it must say that it is truncated.
  const chunks = ["Hello", "x".repeat(5000)].map((content) => ({ kind: "output" as const, content, laneId: "codex" }));
  await runner.appendStreamChunks(turnId, { batch: 1, chunks });

  // The stream had one event before these two chunks, so they have the cursors 2 and 3. A limit of
  // 2 leaves the long one for the next page.
  const first = await orchestrator.getSessionFeedPage(turnId, { limit: 2 });
  expect(first).toMatchObject({
    page: { events: [{ cursor: 1 }, { cursor: 2, text: "Hello" }], nextCursor: 2, hasMore: true },
    truncated: false,
  });
  const rest = await orchestrator.getSessionFeedPage(turnId, { afterCursor: first.page.nextCursor });
  expect(rest).toMatchObject({ page: { events: [{ sourceEventId: `${turnId}:3` }], hasMore: false }, truncated: true });
  await finish(turnId);
  // Resuming is possible because the progress report above brought a vendor session id. The
  // watermark of 3 shows that the end added no event.
  expect((await brain.operator.getSessionRecovery(turnId)).classification).toMatchObject({
    verdict: "ended",
    resume: "available",
    eventWatermark: 3,
    turnInFlight: false,
  });
});
