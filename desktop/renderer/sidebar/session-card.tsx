/*
 * Draws the card that stands beside a session's row and lists its facts. The position is measured
 * from the anchor on each render and kept inside the window. The caller gets the element through
 * onSurface and decides by the pointer events when the card goes; the card holds no state of its
 * own.
 */
import { useEffect, useId } from "react";
import { Rows } from "../controls/rows.tsx";
import { showInTopLayer } from "../controls/top-layer.ts";
import "./session-card.css";

export interface SessionHoverRecord {
  chatId: string;
  taskId: string;
  title: string;
  coordinate: string;
  path: string;
  worktree?: string;
  gate?: string;
}

export interface SessionCardProps {
  record: SessionHoverRecord;
  /** The row that the card stands beside. */
  anchor: HTMLElement;
  decision: string | undefined;
  onSurface: (element: HTMLElement | null) => void;
  onPointerEnter: () => void;
  onPointerLeave: () => void;
}

/** Where a session lives and what it offers, beside its row. */
export function SessionCard({ record, anchor, decision, onSurface, ...events }: SessionCardProps) {
  const factsId = useId();
  const box = anchor.getBoundingClientRect();
  // In a window 1000 wide, a row ending at 300 puts the card at 308, and one ending at 900 puts it
  // at 632. The outer max keeps 8 pixels free even in a very narrow window.
  const left = Math.max(8, Math.min(box.right + 8, window.innerWidth - 368));
  const top = Math.max(8, Math.min(box.top, window.innerHeight - 320));

  // The row itself doesn't render for it: a thousand others would too.
  useEffect(() => {
    anchor.setAttribute("aria-describedby", factsId);
    return () => anchor.removeAttribute("aria-describedby");
  }, [anchor, factsId]);

  const optional = [
    ["Worktree", record.worktree],
    ["Gate", record.gate],
    ["Last decision", decision],
  ] as const;
  const rows = [
    { label: "Session", value: <code>{record.coordinate}</code> },
    { label: "Path", value: record.path },
    ...optional.flatMap(([label, value]) => (value?.trim() ? { label, value } : [])),
  ];

  return (
    <section
      ref={(element) => {
        // This ref is a new function on each render, so React calls it with null and then with the
        // element again each time.
        onSurface(element);
        showInTopLayer(element);
      }}
      popover="manual"
      role="dialog"
      aria-label={record.title}
      className="glass-surface session-hover-card"
      data-material="float"
      style={{ left, top, maxHeight: `calc(100vh - ${top + 8}px)` }}
      {...events}
    >
      <h3>{record.title}</h3>
      <div id={factsId}>
        <Rows rows={rows} />
      </div>
    </section>
  );
}
