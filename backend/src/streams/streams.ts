/*
 * Keeps the chunks of each task's stream in order and finds them again by task or by run. Writers
 * number chunks from the last stored row, note the range of the run they belong to, and announce
 * the growth. Readers turn a run into its task and range, then select rows. Waiting readers and
 * writers meet through the topic strings, so both sides must build them with the same functions.
 */
import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import { getOpenChat } from "../chats/chats.ts";
import type { Store } from "../storage/store.ts";
import { getTask } from "../tasks/tasks.ts";

export type NewChunk = Pick<StreamChunk, "kind" | "content" | "laneId" | "detail">;

/** Adds chunks to a task's stream, numbered without a gap. Answers the last number. */
export function appendChunks(store: Store, taskId: string, chunks: readonly NewChunk[], runId?: string): number {
  // The last number is read and the new rows are inserted in one write, because another append in
  // between would get the same numbers.
  return store.write(() => {
    const at = store.now();
    // An empty stream gives 0 + 1 = 1. After two chunks it is 3, so two more become 3 and 4, and
    // last is 3 + 2 - 1 = 4.
    const first = lastSeq(store, taskId) + 1;
    chunks.forEach(({ kind, content, laneId, detail }, index) => {
      // The values are bound by position, so their order must match the table's columns.
      store.run("INSERT INTO stream_chunks VALUES (?, ?, ?, ?, ?, ?, ?, ?)", [
        taskId,
        first + index,
        runId ?? null,
        laneId,
        kind,
        content,
        detail ? JSON.stringify(detail) : null,
        at,
      ]);
    });
    const last = first + chunks.length - 1;
    if (runId !== undefined) {
      // A run's later appends move only last_seq, and first_seq stays where it began. Appends of 1
      // to 2 and then 4 leave the range 1 to 4, though 3 may belong to another run.
      store.run(`INSERT INTO stream_runs VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET last_seq = excluded.last_seq`, [
        runId,
        taskId,
        first,
        last,
      ]);
      store.announce(runTopic(runId));
    }
    store.run("UPDATE tasks SET last_activity_at = ? WHERE id = ?", [at, taskId]);
    // Readers of the task and of the run wait on different topics, so a chunk with a run is
    // announced on both.
    store.announce(taskTopic(taskId));
    return last;
  });
}

interface ClaimedChunk extends NewChunk {
  taskId: string;
  claimKey: string;
}

/** Of all who say the same thing about the same task, only the first is written. */
export function claimChunk(store: Store, { taskId, claimKey, ...chunk }: ClaimedChunk): boolean {
  return store.write(() => {
    const { chatId } = getTask(store, taskId);
    // Called for its refusal: nothing may be claimed in a chat that isn't open.
    if (chatId !== null) getOpenChat(store, chatId);
    // The claim records the number its chunk is about to get. That holds because appendChunks
    // works out the same number within this write.
    const seq = lastSeq(store, taskId) + 1;
    // A key that is already there changes no row, so the count is 0 and no chunk is written.
    const isFirst = store.run("INSERT OR IGNORE INTO stream_claims VALUES (?, ?, ?)", [taskId, claimKey, seq]) === 1;
    if (isFirst) appendChunks(store, taskId, [chunk]);
    return isFirst;
  });
}

interface ChunkQuery {
  taskId?: string | undefined;
  runId?: string | undefined;
  afterSeq: number;
  limit: number;
  latest: boolean;
}

interface ChunkRow extends Required<Omit<StreamChunk, "taskId" | "runId" | "detail">> {
  runId: string | null;
  detail: string | null;
}

/**
 * A given run decides the task, and taskId is then ignored. An unknown run, or neither id, gives
 * an empty list.
 */
export function readChunks(store: Store, { taskId, runId, afterSeq, limit, latest }: ChunkQuery): StreamChunk[] {
  const run = runId === undefined ? undefined : findRun(store, runId);
  const task = runId === undefined ? taskId : run?.taskId;
  if (task === undefined) return [];
  // The range only narrows the search. Chunks of other runs can lie inside it, so run_id is
  // compared as well.
  const within = run && { runId: run.id, lastSeq: run.lastSeq };
  // The lower bound is the larger of the two: for a run that starts at 5, afterSeq 0 gives max(0,
  // 4) = 4 and reading starts at 5, while afterSeq 7 starts it at 8.
  const rows = store.all<ChunkRow>(
    `SELECT seq, kind, content, lane_id AS laneId, run_id AS runId, at AS timestamp, detail FROM stream_chunks
     WHERE task_id = @task AND seq > @after ${within ? "AND seq <= @lastSeq AND run_id = @runId" : ""}
     ORDER BY seq ${latest ? "DESC" : ""} LIMIT @limit`,
    { task, limit, after: Math.max(afterSeq, run ? run.firstSeq - 1 : 0), ...within },
  );
  // Descending order lets the limit keep the newest rows; turning them round restores ascending
  // numbers.
  if (latest) rows.reverse();
  return rows.map((row) => ({
    seq: row.seq,
    kind: row.kind,
    content: row.content,
    laneId: row.laneId,
    taskId: task,
    timestamp: row.timestamp,
    ...(row.runId !== null && { runId: row.runId }),
    ...(row.detail !== null && { detail: JSON.parse(row.detail) }),
  }));
}

/** What is announced when a stream grows. */
export function topicOf({ taskId, runId }: Pick<ChunkQuery, "taskId" | "runId">): string {
  // The run wins over the task here as it does in readChunks, so a reader waits for the stream it
  // reads.
  return runId === undefined ? taskTopic(taskId ?? "") : runTopic(runId);
}

const taskTopic = (taskId: string) => `stream of task ${taskId}`;
const runTopic = (runId: string) => `stream of run ${runId}`;

function lastSeq(store: Store, taskId: string): number {
  const sql = "SELECT seq FROM stream_chunks WHERE task_id = ? ORDER BY seq DESC LIMIT 1";
  return store.get<{ seq: number }>(sql, [taskId])?.seq ?? 0;
}

function findRun(store: Store, runId: string) {
  return store.get<{ id: string; taskId: string; firstSeq: number; lastSeq: number }>(
    "SELECT run_id AS id, task_id AS taskId, first_seq AS firstSeq, last_seq AS lastSeq FROM stream_runs WHERE run_id = ?",
    [runId],
  );
}
