/*
 * Follows one turn's terminal from empty, through repeated and oversized frames, to the end of its
 * job.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestWork, type TestWork } from "../testing/test-work.ts";

let work: TestWork;
beforeAll(async () => {
  work = await startTestWork();
});
afterAll(() => work.brain.stop());

it("keeps the end of what a job's terminal shows", async () => {
  const { brain, runner, startTurn, finish } = work;
  const { turnId } = await startTurn();
  const read = (query = {}) => brain.operator.readJobTerminal(turnId, query);
  expect(await read()).toMatchObject({ available: false, frames: [], firstSeq: null, lastSeq: 0, dropped: 0 });

  // Number 3 is left out on purpose: the last number is 4 and three frames are kept, so one counts
  // as dropped.
  const frames = [1, 2, 4].map((seq) => ({ seq, data: `frame ${seq}` }));
  await runner.appendTerminalFrames(turnId, { frames });
  await runner.appendTerminalFrames(turnId, { frames: frames.slice(1) });
  expect(await read()).toMatchObject({ available: true, jobStatus: "running", frames, lastSeq: 4, dropped: 1 });
  expect((await read({ afterSeq: 1, limit: 1 })).frames).toEqual([frames[1]]);

  // Four of these make 1,600,000 characters, above the 1,310,720 at which old frames go. Dropping
  // down to 1,048,576 leaves 7 and 8, hence 8 - 2 = 6 dropped.
  const data = "x".repeat(400_000);
  for (const seq of [5, 6, 7, 8]) await runner.appendTerminalFrames(turnId, { frames: [{ seq, data }] });
  await finish(turnId);
  expect(await read({ limit: 1 })).toMatchObject({ jobStatus: "done", firstSeq: 7, lastSeq: 8, dropped: 6 });
});
