/*
 * Looks the approval up by id in the newest desktop state and hands the dialog its chat, folder
 * and online flag. Nothing is copied into local state, so a poll that drops the approval also
 * takes the dialog away.
 */
import type { DesktopState } from "../../shared/desktop-state.ts";
import { ApprovalDialog } from "../decisions/approval-dialog.tsx";
import { chatOfDecision } from "../decisions/waiting-decisions.ts";
import { decide } from "./decision-actions.ts";
import { useApp } from "./use-app.ts";

/** The approval under review; it closes when somebody decides elsewhere. */
export function ApprovalHost({ approvalId, desktop }: { approvalId: string; desktop: DesktopState }) {
  const app = useApp();
  const approval = desktop.approvals.find(({ id }) => id === approvalId);
  if (!approval) return null;
  const chatId = chatOfDecision(desktop, approval);
  const chat = desktop.chats.find(({ id }) => id === chatId);
  // The job's own execution path comes first; the chat's workspace stands in when the job isn't
  // listed or has no path.
  const job = desktop.dispatchJobs.find(({ id }) => id === approval.jobId);
  return (
    <ApprovalDialog
      approval={approval}
      chat={chat}
      folder={job?.executionPath ?? chat?.workspacePath}
      online={desktop.online}
      onDecide={(...decision) => decide(app, approval, ...decision)}
      onClose={() => app.state.set({ focusedApprovalId: null })}
    />
  );
}
