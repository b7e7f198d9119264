/*
 * Measures three speeds of one running test system: handing a job to a waiting runner, taking
 * output from many agents at once, and listing jobs during that output. The hand-over is timed
 * first, on its own, so that the output load cannot slow it. Both measurements use the same
 * system, which is stopped once they have finished, and the results carry their limit in `most`.
 */
import { startTestWork, type TestWork } from "@zova/backend/testing/test-work";
import { type Measure, median, millisecondsOf } from "./measure.ts";

const TURNS = 40;
const AGENTS = 12;
const BATCHES = 50;
const BATCH_CHUNKS = 200;

export async function measure(): Promise<Measure[]> {
  const work = await startTestWork();
  const handOverMs = await measureHandOver(work);
  const { seconds, readMs } = await measureOutput(work);
  await work.brain.stop();
  return [
    { name: "From a message until a waiting runner has the job", value: handOverMs, unit: "ms", most: 50 },
    { name: "Taking 120,000 chunks of twelve agents at once", value: seconds, unit: "s", most: 10 },
    { name: "Reading the jobs meanwhile, 19 of 20 times", value: readMs, unit: "ms", most: 200 },
  ];
}

async function measureHandOver({ runner, say, claim, finish }: TestWork): Promise<number> {
  const samples: number[] = [];
  for (let turn = 0; turn < TURNS; turn += 1) {
    const { cursor } = await runner.waitForControl({ topics: "queue", waitMs: 0 });
    // The wait begins before the clock starts and before the message is sent, so the sample holds
    // the waking and not the set-up. The cursor from the call above tells it where to go on from.
    const woken = runner.waitForControl({ topics: "queue", cursor, waitMs: 5000 });
    const start = performance.now();
    await Promise.all([say("go"), woken]);
    const { job } = await claim();
    samples.push(performance.now() - start);
    await finish(job.id);
  }
  return median(samples);
}

/** Each agent's runner sends one full batch after the other. */
async function measureOutput({ brain, runner, claim }: TestWork): Promise<{ seconds: number; readMs: number }> {
  const jobs: string[] = [];
  for (let agent = 0; agent < AGENTS; agent += 1) {
    const { id: chatId } = await brain.operator.createChat({ workspacePath: brain.workspace });
    await brain.operator.enqueueDispatch({ vendor: "codex", capabilityMode: "orchestrator", chatId, brief: "print" });
    jobs.push((await claim()).job.id);
  }
  const chunk = {
    kind: "output" as const,
    content: "A line as an agent prints it, neither long nor short.\n",
    laneId: "codex",
  };
  // All entries are the same object. 12 agents with 50 batches of 200 chunks make the 120,000 of
  // the result's name.
  const chunks = Array.from({ length: BATCH_CHUNKS }, () => chunk);
  const print = async (jobId: string) => {
    for (let batch = 1; batch <= BATCHES; batch += 1) await runner.appendStreamChunks(jobId, { batch, chunks });
  };

  let isPrinting = true;
  const reads: number[] = [];
  const reading = (async () => {
    // The flag is read between listings, so one may still be under way when printing ends. That is
    // why the caller awaits `reading` before it sorts the samples.
    while (isPrinting) reads.push(await millisecondsOf(() => brain.operator.listDispatchJobs({ latest: true })));
  })();
  const ms = await millisecondsOf(() => Promise.all(jobs.map(print)));
  isPrinting = false;
  await reading;
  // The sort needs its comparator, since the default one compares numbers as text. Of 100 samples,
  // index 95 is taken, the 96th smallest.
  return { seconds: ms / 1000, readMs: reads.sort((a, b) => a - b)[Math.floor(reads.length * 0.95)] ?? 0 };
}
