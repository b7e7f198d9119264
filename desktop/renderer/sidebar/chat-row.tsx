/*
 * Draws one chat as a sidebar row: a button that selects it, chips with facts about it, whatever
 * the caller puts under it, and a two-step archive button. The row's props are the single source
 * for the status, the chips and the hover card, each derived by its own helper on render. The only
 * state kept here is whether archiving is armed.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { Chat } from "@zova/contracts/chat/chat";
import { type ReactNode, useState } from "react";
import { focusComposer } from "../chat/composer.tsx";
import { cn } from "../controls/cn.ts";
import { IconFolder } from "../controls/icons.tsx";
import { countOf } from "../count-of.ts";
import { type JobStatus, paintJobStatus, type SessionStatus, sessionStatus } from "../jobs/job-status.ts";
import { Age, clockTime, formatAge } from "../time/age.tsx";
import type { SessionHoverRecord } from "./session-card.tsx";
import { useSessionHoverCard } from "./session-hover-card.tsx";
import { SessionRowCopy } from "./session-row-copy.tsx";
import "./chat-row.css";

/** Where a session's main job works: apart from the workspace, or in it. */
export type SessionTree = { kind: "worktree"; label: string; path: string } | { kind: "workspace" };

export interface ChatRowProps {
  chat: Chat;
  /** Under the row: who works for the chat. */
  after?: ReactNode;
  active: boolean;
  /** Queued ones too. */
  runningJobs: number;
  /** The active chat is led from the operator's own terminal. */
  coordinatorAttached?: boolean;
  /**
   * When given, it overrides the state worked out from the counts below.
   */
  jobStatus?: JobStatus;
  /**
   * The waiting chip needs both this count above zero and `blockedSince`; one without the other
   * shows nothing.
   */
  blockedApprovals: number;
  /** The oldest of them. */
  blockedSince: Pick<ApprovalRecord, "kind" | "createdAt"> | null;
  openQuestions: number;
  stoppedJobs: number;
  sessionTree: SessionTree | null;
  sessionName: string | null;
  onSelect: () => void;
  onArchive: () => void;
}

/** One chat in the sidebar. */
export function ChatRow(props: ChatRowProps) {
  const { chat, after, active, runningJobs, onSelect, onArchive } = props;
  const { trigger } = useSessionHoverCard();
  // Lives in the row and not in the archive button, because the pointer leaving the row must
  // disarm it too. Otherwise a later single click could archive.
  const [armed, setArmed] = useState(false);
  const disarm = () => setArmed(false);
  return (
    <div className={cn("chat-row", active && "active")} onPointerLeave={disarm}>
      <button
        type="button"
        className="chat-item"
        data-workspace={chat.workspacePath}
        aria-current={active ? "page" : undefined}
        onClick={(event) => {
          // Selection comes first for mouse and keyboard alike; only the handling of focus differs
          // after it.
          onSelect();
          // By keyboard one goes on choosing; with the pointer one chose where to type.
          if (event.detail === 0) return;
          // `active` is still the value from before this click. Clicking a chat that was already
          // open therefore moves the focus to the composer, while clicking another one only drops
          // it from the row.
          event.currentTarget.blur();
          if (active) focusComposer();
        }}
        {...trigger(hoverRecord(props))}
      >
        <SessionRowCopy title={chat.title} status={statusOf(props)}>
          <FactChips {...props} />
        </SessionRowCopy>
        <span className="visually-hidden">{chat.workspacePath}</span>
      </button>
      {after}
      <ArchiveButton armed={armed} runningJobs={runningJobs} onArm={setArmed} onArchive={onArchive} />
    </div>
  );
}

interface ArchiveButtonProps {
  armed: boolean;
  runningJobs: number;
  /**
   * Receives the state to change to, not the current one.
   */
  onArm: (armed: boolean) => void;
  onArchive: () => void;
}

/** Asks for a second click. */
function ArchiveButton({ armed, runningJobs, onArm, onArchive }: ArchiveButtonProps) {
  // Only words for the label: with running jobs it warns that they are stopped first. The button
  // stops nothing itself; that is left to `onArchive`.
  const stops = runningJobs > 0 ? ` — stops ${countOf(runningJobs, "active job")} first` : "";
  const label = armed ? `Confirm archive${stops}` : "Archive chat";
  return (
    <button
      type="button"
      className={cn("chat-delete", armed && "confirming")}
      aria-label={label}
      title={label}
      onBlur={() => onArm(false)}
      onClick={() => {
        // Both lines read the same `armed` from this render. The first click arms and does nothing
        // more; the second disarms and then archives, so a row that stays on screen is back at its
        // first step.
        onArm(!armed);
        if (armed) onArchive();
      }}
    >
      {armed ? "✓" : "✕"}
    </button>
  );
}

function FactChips(props: ChatRowProps) {
  const { chat, blockedApprovals, blockedSince, sessionName, sessionTree } = props;
  // Takes the first time that parses, the update before the creation. If neither does, the chip is
  // left out rather than showing a broken age.
  const changed = [chat.updatedAt, chat.createdAt].find((time) => !Number.isNaN(Date.parse(time)));
  return (
    <>
      {blockedApprovals > 0 && blockedSince && (
        <span className="session-card-since" title={gateTitle(blockedSince)}>
          {blockedSince.kind !== "gate" && `${blockedSince.kind} · `}
          <Age since={blockedSince.createdAt} />
        </span>
      )}
      {sessionName && <span className="session-card-name">{sessionName}</span>}
      {changed && (
        <span className="slug-text">
          <Age since={changed} sentence />
        </span>
      )}
      {sessionTree && <TreeBadge tree={sessionTree} workspacePath={chat.workspacePath} />}
    </>
  );
}

function TreeBadge({ tree, workspacePath }: { tree: SessionTree; workspacePath: string }) {
  // A workspace session has no path of its own in `SessionTree`, so the title takes the chat's.
  if (tree.kind === "workspace") {
    const title = `No isolated worktree — this session works directly in ${workspacePath}`;
    return (
      <span className="session-tree-badge workspace" title={title}>
        workspace
      </span>
    );
  }
  return (
    <span className="session-tree-badge worktree" title={tree.path} role="img" aria-label={`Worktree ${tree.path}`}>
      <IconFolder size={11} /> {tree.label}
    </span>
  );
}

function statusOf(props: ChatRowProps): SessionStatus {
  const { blockedApprovals, openQuestions, runningJobs, stoppedJobs, jobStatus, coordinatorAttached } = props;
  // The counts alone give a complete status, which is the answer for a chat without a `jobStatus`.
  const counted = sessionStatus({ blockedApprovals, openQuestions, runningJobs, stoppedJobs });
  if (!jobStatus) return counted;
  // The order of the spreads matters: the job's state and paint replace the counted ones, and
  // fields that they don't set keep their counted value.
  const status = { ...counted, state: jobStatus, ...paintJobStatus(jobStatus) };
  // An attached terminal changes only the word, and only for an idle job; any other job status
  // keeps its own word.
  return coordinatorAttached && jobStatus === "idle" ? { ...status, word: "Running from your terminal" } : status;
}

function hoverRecord({ chat, sessionTree, blockedSince }: ChatRowProps): SessionHoverRecord {
  // Without a tree or a blocked approval the matching key is absent, not undefined. The gate's age
  // is plain text worked out at render, so it stands still until the row renders again, unlike the
  // `Age` chip.
  return {
    chatId: chat.id,
    taskId: chat.taskId,
    title: chat.title,
    coordinate: `session/${chat.id.slice(0, 12)}`,
    path: chat.workspacePath,
    ...(sessionTree && {
      worktree: sessionTree.kind === "worktree" ? sessionTree.path : "Workspace (no isolated worktree)",
    }),
    ...(blockedSince && { gate: `${blockedSince.kind} · ${formatAge(blockedSince.createdAt, Date.now())}` }),
  };
}

function gateTitle({ kind, createdAt }: Pick<ApprovalRecord, "kind" | "createdAt">): string {
  // If there is no clock time to show, the title ends after "waiting".
  const since = clockTime(createdAt);
  return `${kind} gate waiting${since ? ` since ${since}` : ""}`;
}
