/*
 * Measures how the brain copes with large data: the time to start, the memory when idle, the time
 * for a desktop snapshot and the delay of a followed stream. For the first three it fills a
 * database with SQL, starts the real program on it and asks over HTTP. For the stream, the main
 * thread writes and a worker reads; the worker loads this same module and runs the block at its
 * end. Writer and reader both count to CHUNKS, which is how the reader knows when to stop.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { isMainThread, parentPort, Worker, workerData } from "node:worker_threads";
import { openStore, type Store } from "@zova/backend/storage/store";
import { appendChunks } from "@zova/backend/streams/streams";
import { makeDataDir, startTestBrain } from "@zova/backend/testing/test-brain";
import { readLockfile, ZovaApiClient } from "@zova/client";
import { programs } from "@zova/client/testing/programs";
import { GRAPH_MIRROR_FAILED_EVENT_KIND } from "@zova/contracts/events/lane-event";
import { type Measure, median, millisecondsOf } from "./measure.ts";

const MEGABYTE = 1024 * 1024;
const CHUNKS = 50_000;

interface Size {
  chats: number;
  jobs: number;
  chunksPerTask: number;
}
/**
 * Each chat and each job has a task with a stream, so this makes 102,000 tasks and 3,060,000
 * chunks.
 */
const full: Size = { chats: 2000, jobs: 100_000, chunksPerTask: 30 };
const hundredth: Size = { chats: 20, jobs: 1000, chunksPerTask: 30 };
const nothing: Size = { chats: 0, jobs: 0, chunksPerTask: 0 };

export async function measure(): Promise<Measure[]> {
  // First: the disk is busy for a while after the large database.
  const stream = await followStream();
  const empty = await run(nothing);
  const small = await run(hundredth);
  const large = await run(full);
  return [
    {
      name: "All reads of a snapshot with 100,000 jobs, 2,000 chats and 3 million chunks",
      value: large.snapshotMs,
      unit: "ms",
      baseline: { name: "with a hundredth", value: small.snapshotMs },
      most: 2,
    },
    { name: "Ready with an empty database", value: empty.readyMs, unit: "ms", most: 1000 },
    { name: `Ready with ${large.megabytes} MB`, value: large.readyMs, unit: "ms", most: 5000 },
    { name: "Memory when idle", value: empty.idleMegabytes, unit: "MB", most: 150 },
    { name: "Writing 50,000 stream chunks under a reader's eyes", value: stream.seconds, unit: "s", most: 1 },
    { name: "Until the reader sees a chunk, 99 of 100", value: stream.delayMs, unit: "ms", most: 50 },
  ];
}

/** The real program on a database of the given size. */
async function run(size: Size) {
  const dataDir = await makeDataDir();
  const path = join(dataDir, "zova.db");
  const store = openStore(path);
  store.write(() => fill(store, size));
  // Closed before its size is read and before the program opens the same database.
  store.close();
  const megabytes = Math.round(statSync(path).size / MEGABYTE);

  const start = performance.now();
  const brain = spawn(process.execPath, [programs.brain], {
    env: { ...process.env, ZOVA_DATA_DIR: dataDir },
    stdio: "ignore",
  });
  const client = await ready(dataDir, brain);
  // Covers the start of the process, the wait for its lockfile and a first answered health
  // request.
  const readyMs = performance.now() - start;
  // Taken before the first snapshot, whose reads would add to it.
  const idleMegabytes = residentMegabytes(brain);

  const samples: number[] = [];
  // The reads run one after the other. The first 20 are thrown away as warm-up, and the median is
  // that of the other 40.
  for (let sample = 0; sample < 60; sample += 1) samples.push(await millisecondsOf(() => readSnapshot(client)));
  brain.kill();
  // The directory can go once the process has ended, as until then it may still use the files.
  await once(brain, "exit");
  rmSync(dataDir, { recursive: true });
  return { megabytes, readyMs, idleMegabytes, snapshotMs: median(samples.slice(20)) };
}

async function ready(dataDir: string, brain: ChildProcess): Promise<ZovaApiClient> {
  for (;;) {
    const lock = readLockfile(dataDir);
    // Comparing the pid makes sure that the lockfile was written by the process just started.
    if (lock?.pid === brain.pid) {
      const client = new ZovaApiClient(`http://127.0.0.1:${lock?.port}`, fetch, lock?.token);
      await client.health();
      return client;
    }
    await sleep(5);
  }
}

function residentMegabytes({ pid }: ChildProcess): number {
  // Linux gives this value in kB, so 153,600 becomes 150 MB. The /proc path exists on Linux, not
  // on macOS or Windows.
  const kilobytes = /VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, "utf8"))?.[1];
  return Number(kilobytes) / 1024;
}

/** What the desktop asks every two seconds, all at the same time. */
async function readSnapshot(client: ZovaApiClient): Promise<void> {
  // The slowest answer sets the time, and one failed request fails the whole snapshot.
  const [chat] = await Promise.all([
    client.listChats(),
    client.listChats({ status: "archived" }),
    client.listTasks(),
    client.getFleet(),
    client.getFleetResizer(),
    client.getRunner(),
    client.listPendingApprovals(),
    client.listReceipts({ activeOnly: true }),
    client.listOpenQuestions({ liveOnly: true, audience: "human", structured: true }),
    client.listWorkflowRuns(),
    client.listLoopRuns(),
    client.listSchedules(),
    client.listDispatchJobs({ latest: true, limit: 24 }),
    client.listDispatchJobs({ activeRootOnly: true, limit: 200 }),
    client.listDispatchJobs({ chatId: idOf(1), activeOnly: true, limit: 200 }),
    client.listRecentEvents({ limit: 50 }),
    client.listRecentEvents({ limit: 1, kind: GRAPH_MIRROR_FAILED_EVENT_KIND }),
    client.getGitHubStatus(),
  ]);
  if (!chat) throw new Error("The snapshot is empty.");
}

function idOf(number: number): string {
  // Must build the same ids as the printf pattern in fill, or the job query of the snapshot finds
  // no chat. 255 gives c00000ff and then 17 zeros.
  return `c${number.toString(16).padStart(7, "0")}${"0".repeat(17)}`;
}

/** Chats, each with its jobs, each of these with a task and its stream. The last ones still run: a fleet has room for some twenty. */
function fill(store: Store, { chats, jobs, chunksPerTask }: Size): void {
  // The fixed width makes ids sort as text in the order of their numbers, which queries ordered by
  // id rely on.
  const id = (number: string) => `printf('c%07x00000000000000000', ${number})`;
  // Row i is dated i seconds after the start of the year, so later rows are also newer.
  const at = `strftime('%Y-%m-%dT%H:%M:%fZ', '2026-01-01', i || ' seconds')`;
  const numbers = (count: number) =>
    `WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < ${count})`;
  // The recursive query yields the row 1 even for a count of 0, so an empty database has to stop
  // here.
  if (chats === 0) return;
  // A remainder of 0 counts as false, so every fourth chat is active: 500 of 2,000.
  store.run(`${numbers(chats)} INSERT INTO chats
    SELECT ${id("i")}, 'Chat ' || i, iif(i % 4, 'archived', 'active'), '/work', ${at}, ${at}, NULL FROM numbers`);
  // The numbers up to chats are the chats' own tasks, those above belong to jobs. With 2,000
  // chats, job 5 has the id and the task 2005, and both are in chat 6. The comparison with 0 is 1
  // where that chat is archived.
  store.run(`${numbers(chats + jobs)} INSERT INTO tasks
    SELECT ${id("i")}, ${id(`i % ${chats} + 1`)}, 'Task ' || i, 'open', 'chat', '/work', (i % ${chats} + 1) % 4 > 0, ${at}, ${at} FROM numbers`);
  // The last 20 jobs are running at either size, so the small and the large database differ in
  // their history, not in their live work.
  store.run(`${numbers(jobs)} INSERT INTO dispatch_jobs
      (id, chat_id, task_id, root_job_id, depth, kind, vendor, lane_id, brief, result, status, created_at)
    SELECT ${id(`i + ${chats}`)}, ${id(`i % ${chats} + 1`)}, ${id(`i + ${chats}`)}, ${id(`i + ${chats}`)}, 0, 'oneshot',
      'codex', 'codex', 'GOAL: ' || hex(zeroblob(200)), hex(zeroblob(500)), iif(i > ${jobs} - 20, 'running', 'done'), ${at} FROM numbers`);
  store.run(`${numbers(jobs)} INSERT INTO events (id, kind, lane_id, chat_id, message, metadata, at)
    SELECT ${id("i")}, 'task.completed', 'codex', ${id(`i % ${chats} + 1`)}, 'Job ' || i || ' is done.', '{}', ${at} FROM numbers`);
  // The join has no condition, so every task is paired with every number.
  store.run(`INSERT INTO stream_chunks
    WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < ${chunksPerTask})
    SELECT id, i, id, 'codex', 'output', 'What an agent says in one breath, some hundred and fifty characters of it, which is what a line of a report or the start of a file comes to. ' || i, NULL, created_at
    FROM tasks JOIN numbers`);
}

/** Writes at the asked pace while a client in another thread follows over HTTP. */
async function followStream() {
  const batch = 200;
  const brain = await startTestBrain();
  const { id: taskId } = await brain.operator.createChat({ workspacePath: brain.workspace });
  const reader = new Worker(fileURLToPath(import.meta.url), {
    workerData: { baseUrl: brain.baseUrl, token: brain.token, taskId } satisfies Following,
  });
  // The first message says that the reader is connected, so its start isn't part of the delays.
  await once(reader, "message");
  // Listens before the writing begins, so the message with the delays can't be missed.
  const seen = once(reader, "message");

  const start = performance.now();
  for (let written = 0; written < CHUNKS; written += batch) {
    // The content is the time of writing, from which the reader works out the delay. Both threads
    // use the clock of one machine.
    const chunk = { kind: "output", content: String(Date.now()), laneId: "codex" } as const;
    appendChunks(brain.store, taskId, Array<typeof chunk>(batch).fill(chunk), "run");
    // Spreads the chunks over 950 ms: the first 200 are due after 3.8 ms. A late batch sleeps 0
    // ms, which still gives the event loop a turn.
    const due = start + ((written + batch) / CHUNKS) * 950;
    await sleep(Math.max(0, due - performance.now()));
  }
  // Taken before waiting for the reader, so it covers the writing alone. The pace keeps it at
  // about 0.95 s or more.
  const seconds = (performance.now() - start) / 1000;
  const delays = (await seen)[0] as number[];
  await brain.stop();
  // Sorted as numbers, since the default order compares text. The index is 49,500 of 50,000.
  return { seconds, delayMs: delays.sort((a, b) => a - b)[Math.floor(CHUNKS * 0.99)] ?? Number.NaN };
}

interface Following {
  baseUrl: string;
  token: string;
  taskId: string;
}

if (!isMainThread) {
  const { baseUrl, token, taskId } = workerData as Following;
  const client = new ZovaApiClient(baseUrl, fetch, token);
  const delays: number[] = [];
  await client.health();
  parentPort?.postMessage("ready");
  while (delays.length < CHUNKS) {
    // The count of delays serves as the position in the stream: after 400 chunks it asks for those
    // behind 400. This needs a stream that is numbered from 1 without gaps.
    const chunks = await client.listStreamChunks({ taskId, afterSeq: delays.length, waitMs: 5000 });
    // One time for the whole answer, as its chunks arrive together.
    const now = Date.now();
    for (const chunk of chunks) delays.push(now - Number(chunk.content));
  }
  parentPort?.postMessage(delays);
}
