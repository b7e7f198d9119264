import { useVirtualizer } from "@tanstack/react-virtual";
import { type ReactNode, type Ref, useEffect, useImperativeHandle, useMemo, useRef, useState } from "react";
import { ChevronGlyph } from "../controls/icons.tsx";
import type { ChatMessage } from "./chat-history.ts";
import { buildChatTranscript, type TranscriptItem } from "./chat-transcript.ts";
import { KeptState } from "./kept-state.ts";
import { type Subagent, TranscriptMessage, TranscriptWork } from "./transcript-rows.tsx";

/** Still counts as being at the end. */
const END_TOLERANCE = 80;

export interface ChatLogHandle {
  /** Shows the end, and what is added there from now on. */
  follow(): void;
}

export interface ChatLogProps {
  history: readonly ChatMessage[];
  live: readonly ChatMessage[];
  running: boolean;
  subagents?: readonly Subagent[];
  onOpenSubagent?: (jobId: string) => void;
  lagLabel: string | null;
  /** What shows when nothing was said yet. */
  empty: ReactNode;
  ref?: Ref<ChatLogHandle>;
}

/** The conversation. Only what is in sight is on the page, so that a long one scrolls like a short one. */
export function ChatLog(props: ChatLogProps) {
  const { history, live, running, subagents, onOpenSubagent, lagLabel, empty, ref } = props;
  const items = useMemo(() => buildChatTranscript({ history, live, running }), [history, live, running]);
  const lastWork = items.findLastIndex((item) => item.kind === "work");
  const scroller = useRef<HTMLDivElement>(null);
  const [kept] = useState(() => new Map<string, unknown>());
  const rows = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: (index) => estimateHeight(items[index]!),
    overscan: 4,
    paddingStart: 28,
    paddingEnd: 28,
    gap: 22,
    anchorTo: "end",
    followOnAppend: true,
    scrollEndThreshold: END_TOLERANCE,
    directDomUpdates: true,
  });
  useImperativeHandle(ref, () => ({ follow: () => rows.scrollToEnd() }), [rows]);

  // The composer grows and shrinks below: who reads the end goes on reading it.
  useEffect(() => {
    const log = scroller.current!;
    let height = log.clientHeight;
    const observer = new ResizeObserver(() => {
      const wasAtEnd = log.scrollHeight - log.scrollTop - height <= END_TOLERANCE;
      height = log.clientHeight;
      if (wasAtEnd) rows.scrollToEnd();
    });
    observer.observe(log);
    return () => observer.disconnect();
  }, [rows]);

  const isAtEnd = rows.isAtEnd(END_TOLERANCE);
  return (
    <div className="chat-log-frame">
      <div
        ref={scroller}
        className="chat-log"
        role="log"
        aria-label="Mission conversation log"
        // Rows that come back into sight are no news.
        aria-live={isAtEnd ? "polite" : "off"}
        aria-busy={running}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard.
        tabIndex={0}
      >
        {items.length === 0 && empty}
        {lagLabel && (
          <p className="chat-log__lag" role="status">
            {lagLabel}
          </p>
        )}
        <KeptState value={kept}>
          <div ref={rows.containerRef} className="chat-log__rows" hidden={items.length === 0}>
            {rows.getVirtualItems().map(({ index, key }) => {
              const item = items[index]!;
              return (
                <div key={key} ref={rows.measureElement} data-index={index} className="chat-log__row">
                  {item.kind === "message" ? (
                    <TranscriptMessage item={item} />
                  ) : (
                    <TranscriptWork
                      item={item}
                      id={String(index)}
                      subagents={index === lastWork ? subagents : undefined}
                      onOpenSubagent={index === lastWork ? onOpenSubagent : undefined}
                    />
                  )}
                </div>
              );
            })}
          </div>
        </KeptState>
      </div>
      {items.length > 0 && !isAtEnd && (
        <button type="button" className="chat-log__latest" onClick={() => rows.scrollToEnd()}>
          <ChevronGlyph size={14} />
          Latest
        </button>
      )}
    </div>
  );
}

/** Close enough that the scroll bar hardly moves when a row is measured. */
function estimateHeight(item: TranscriptItem): number {
  if (item.kind === "work") return item.live || item.needsAttention ? 60 + 34 * item.activities.length : 26;
  return 44 + 22 * Math.ceil(item.text.length / 95);
}
