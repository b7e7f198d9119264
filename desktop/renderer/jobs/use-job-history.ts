/*
 * Polls a job's stream and folds each page of chunks into a chat history kept in React state. The
 * stream window does the fetching, with the job's id as the run id, and the poller calls `tick`,
 * whose answer reports how the read went.
 */
import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import { useEffect, useState } from "react";
import { emptyHistory, reduceChunks } from "../chat/chat-history.ts";
import { startStreamPoller } from "../chat/stream-poller.ts";
import { streamLagLabel } from "../chat/stream-window.ts";
import { useStreamWindow } from "../chat/use-stream-window.ts";
import { readStream } from "../selected-chat.ts";

const POLL_MS = 1000;

/** What a job said and did, as far as its stream was read. */
export function useJobHistory(jobId: string) {
  // Neither state is reset when `jobId` changes, hence a caller must remount for another job.
  const [history, setHistory] = useState(emptyHistory);
  const [loading, setLoading] = useState(true);
  const { window: stream, view } = useStreamWindow<StreamChunk>(jobId, {
    fetch: (query) => readStream({ runId: jobId, ...query }),
    probeNewestSeq: async () => (await readStream({ runId: jobId, latest: true, limit: 1 }))[0]?.seq ?? null,
    retain: 0,
  });
  useEffect(
    () =>
      startStreamPoller({
        intervalMs: () => POLL_MS,
        async tick() {
          const read = await stream.poll();
          if (read.status === "skipped") return "retry";
          if (read.status !== "ok") return "idle";
          setHistory((known) => reduceChunks(known, read.page));
          // Stays true through skipped and failed reads; an empty page that was read well ends it
          // too.
          setLoading(false);
          return read.more ? "more" : "idle";
        },
      }),
    [stream],
  );
  return { history, loading, lagLabel: streamLagLabel(view) };
}
