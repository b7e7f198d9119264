/*
 * Maps a RailRow onto the props of ChatRow and hangs the rows of its active agents below it. The
 * memo compares props by identity, so it helps only while the caller passes the same row, actions
 * and onOpen for an unchanged session.
 */
import { sessionSlug } from "@zova/contracts/session/slug";
import { memo } from "react";
import type { JobStatus } from "../jobs/job-status.ts";
import { ChatRow, type SessionTree } from "./chat-row.tsx";
import { MissionAgentRows } from "./mission-agent-rows.tsx";
import { workspaceLabel } from "./rail-groups.ts";
import type { RailRow } from "./rail-rows.ts";
import type { SidebarActions } from "./sidebar.tsx";

export interface SessionRowProps {
  row: RailRow;
  /**
   * Passed beside the row because it also depends on what the operator has seen, which row.status
   * leaves out.
   */
  status: JobStatus;
  active: boolean;
  actions: SidebarActions;
  onOpen: (row: RailRow) => void;
}

/** One session in the list; drawn again only when its own facts change. */
export const SessionRow = memo(function SessionRow({ row, status, active, actions, onOpen }: SessionRowProps) {
  // An attached coordinator is told only for the open session. Tree and name stay null until the
  // chat has a main job.
  return (
    <ChatRow
      chat={row.chat}
      after={<MissionAgentRows chatId={row.id} jobs={row.activeJobs} onOpenJob={actions.openJob} />}
      active={active}
      runningJobs={row.activeJobs.length}
      coordinatorAttached={active && row.coordinatorAttached}
      jobStatus={status}
      blockedApprovals={row.blockedApprovals}
      blockedSince={row.blockedSince}
      openQuestions={row.openQuestions}
      stoppedJobs={row.stoppedJobs}
      sessionTree={row.mainJob && treeOf(row.mainJob.executionPath, row.chat.workspacePath)}
      sessionName={row.mainJob && sessionSlug(row.mainJob.id)}
      onSelect={() => onOpen(row)}
      onArchive={() => actions.archiveChat(row.id)}
    />
  );
});

/**
 * A missing or blank path, or one equal to the workspace, means the workspace itself. A job in
 * "/tmp/trees/fix" for the workspace "/work/orbit" gives a worktree labelled "fix".
 */
function treeOf(executionPath: string | null, workspacePath: string): SessionTree {
  const path = executionPath?.trim();
  return path && path !== workspacePath
    ? { kind: "worktree", label: workspaceLabel(path), path }
    : { kind: "workspace" };
}
