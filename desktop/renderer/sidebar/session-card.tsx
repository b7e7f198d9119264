import { type FocusEvent, useEffect, useId } from "react";
import { Badge } from "../controls/badge.tsx";
import { Button } from "../controls/button.tsx";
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
  diff?: string;
  gate?: string;
  ports: readonly { port: number; label: string; onPreview?: () => void }[];
}

export interface SessionCardProps {
  record: SessionHoverRecord;
  /** The row that the card stands beside. */
  anchor: HTMLElement;
  decision: string | undefined;
  onSurface: (element: HTMLElement | null) => void;
  onPointerEnter: () => void;
  onPointerLeave: () => void;
  onFocus: () => void;
  onBlur: (event: FocusEvent) => void;
}

/** Where a session lives and what it offers, beside its row. */
export function SessionCard({ record, anchor, decision, onSurface, ...events }: SessionCardProps) {
  const factsId = useId();
  const box = anchor.getBoundingClientRect();
  const left = Math.max(8, Math.min(box.right + 8, window.innerWidth - 368));
  const top = Math.max(8, Math.min(box.top, window.innerHeight - 320));

  // The row itself doesn't render for it: a thousand others would too.
  useEffect(() => {
    anchor.setAttribute("aria-describedby", factsId);
    return () => anchor.removeAttribute("aria-describedby");
  }, [anchor, factsId]);

  const optional = [
    ["Worktree", record.worktree],
    ["Diff", record.diff],
    ["Gate", record.gate],
    ["Last decision", decision],
  ] as const;
  const rows = [
    ...(record.coordinate ? [{ label: "Session", value: <code>{record.coordinate}</code> }] : []),
    { label: "Path", value: record.path },
    ...optional.flatMap(([label, value]) => (value?.trim() ? { label, value } : [])),
  ];

  return (
    <section
      ref={(element) => {
        onSurface(element);
        showInTopLayer(element);
      }}
      popover="manual"
      role="dialog"
      aria-label={record.title}
      className="glass-surface session-hover-card"
      data-material="float"
      style={{ left, top, maxHeight: `calc(100vh - ${top + 8}px)` }}
      onKeyDown={(event) => {
        const first = event.currentTarget.querySelector("button");
        if (event.key !== "Tab" || !event.shiftKey || event.target !== first) return;
        event.preventDefault();
        anchor.focus();
      }}
      {...events}
    >
      <h3>{record.title}</h3>
      <div id={factsId}>
        <Rows rows={rows} />
      </div>
      {record.ports.length > 0 && (
        <div className="session-hover-ports">
          Ports:{" "}
          {record.ports.map(({ port, label, onPreview }) => (
            <span key={port}>
              <Badge>{label}</Badge>
              {onPreview && (
                <Button size="sm" variant="ghost" aria-label={`Preview localhost port ${port}`} onClick={onPreview}>
                  Preview
                </Button>
              )}
            </span>
          ))}
        </div>
      )}
    </section>
  );
}
