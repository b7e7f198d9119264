import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import { useEffect, useRef, useState } from "react";
import { readStream } from "../selected-chat.ts";
import { emptyHistory, reduceChunks, settledHistoryChunks } from "./chat-history.ts";
import { STREAM_POLL_DRAIN_MS, startStreamPoller } from "./stream-poller.ts";
import { streamLagLabel } from "./stream-window.ts";
import { useStreamWindow } from "./use-stream-window.ts";

const POLL_MS = 2000;
const DRAIN_READS = 50;

export interface ChatTurn {
  running: boolean;
  /** The root job whose records the live lines show. */
  rootJobId: string | null;
  /** Without them, as after a restart, the stream itself shows the turn. */
  hasLiveLines: boolean;
  /** The turn is over; `drained` unless the stream couldn't be read to its end. */
  onTurnOver: (drained: boolean) => void;
}

/** Reads a chat's stream into its history. While a turn runs, its own records wait: the live lines show them. */
export function useChatHistory(chatId: string, turn: ChatTurn) {
  const { running } = turn;
  const [history, setHistory] = useState(emptyHistory);
  const latest = useRef(turn);
  useEffect(() => {
    latest.current = turn;
  });

  const { window: stream, view } = useStreamWindow<StreamChunk>(chatId, {
    fetch: (query) => readStream({ taskId: chatId, ...query }),
    probeNewestSeq: async () => (await readStream({ taskId: chatId, latest: true, limit: 1 }))[0]?.seq ?? null,
    retain: 0,
  });

  /** The running turn's root, once its first record was met. */
  const heldRoot = useRef<string | null>(null);
  const readPage = async () => {
    const read = await stream.poll({
      // Asked as the page arrives: a turn may have started since.
      accept(fresh) {
        const { rootJobId } = latest.current;
        const settled = isHoldingBack(latest.current) ? settledHistoryChunks(fresh, rootJobId) : fresh;
        if (settled.length < fresh.length) heldRoot.current = rootJobId;
        return settled;
      },
    });
    if (read.status === "ok" && read.page.length > 0) setHistory((history) => reduceChunks(history, read.page));
    return read;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: a turn's start and end begin anew.
  useEffect(() => {
    heldRoot.current = null;
    return startStreamPoller({
      intervalMs: () => POLL_MS,
      async tick() {
        const { rootJobId } = latest.current;
        if (isHoldingBack(latest.current) && rootJobId && rootJobId === heldRoot.current) return "idle";
        const read = await readPage();
        if (read.status === "skipped") return "retry";
        return read.status === "ok" && read.more ? "more" : "idle";
      },
    });
  }, [stream, running]);

  // Lines of a turn that ended while another chat was shown are settled at once.
  const wasRunning = useRef(turn.hasLiveLines);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the end of a turn counts.
  useEffect(() => {
    const ended = wasRunning.current && !running;
    wasRunning.current = running;
    if (!ended) return;
    let stopped = false;
    const drain = async () => {
      for (let reads = 0; reads < DRAIN_READS && !stopped; reads++) {
        const read = await readPage();
        if (read.status === "error") return false;
        // The page is on screen before the next one is read, and before the live lines go.
        await new Promise((resolve) => setTimeout(resolve, STREAM_POLL_DRAIN_MS));
        if (read.status === "ok" && !read.more) return true;
      }
      return true;
    };
    void drain().then((drained) => {
      if (!stopped) latest.current.onTurnOver(drained);
    });
    return () => {
      stopped = true;
    };
  }, [stream, running]);

  return { history, lagLabel: streamLagLabel(view) };
}

function isHoldingBack({ running, hasLiveLines }: ChatTurn): boolean {
  return running && hasLiveLines;
}
