import type { ReactNode } from "react";
import { cn } from "../controls/cn.ts";
import type { SessionStatus } from "../jobs/job-status.ts";
import "./session-row-copy.css";

export interface SessionRowCopyProps {
  title: string;
  status: SessionStatus;
  className?: string;
  /** Short facts, the most important first: those that don't fit the line are not seen. */
  children?: ReactNode;
}

/** A session's two lines: its title, then what it needs and a few facts. */
export function SessionRowCopy({ title, status, className, children }: SessionRowCopyProps) {
  return (
    <span className={cn("workspace-row-copy", className)}>
      <span className="chat-title session-card-title">{title}</span>
      <span className="session-card-line">
        <span className={cn("session-card-status", status.className)} data-state={status.state}>
          <span className="status-glyph" data-glyph={status.glyph} aria-hidden="true">
            {status.glyph}
          </span>
          {status.word}
        </span>
        {status.detail && <span className="session-card-detail">{status.detail}</span>}
        {children}
      </span>
    </span>
  );
}
