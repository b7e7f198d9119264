/*
 * Picks the approvals and questions still worth deciding, and finds the chat each belongs to.
 * waitingDecisions first drops what has lost its use with an ended job, and decisionsOfChat
 * narrows that result to one chat.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { StoredQuestion } from "@zova/contracts/questions/question-record";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { isActiveJob } from "../jobs/job-status.ts";

/** What agents wait for the operator to decide. */
export interface WaitingDecisions {
  approvals: readonly ApprovalRecord[];
  questions: readonly StoredQuestion[];
}

/** Without what only a job that has ended meanwhile could use. */
export function waitingDecisions({
  approvals,
  questions,
  dispatchJobs,
}: Pick<DesktopState, "approvals" | "questions" | "dispatchJobs">): WaitingDecisions {
  // Holds only jobs that are listed and no longer active. A decision whose job isn't listed is
  // therefore kept.
  const ended = new Set(dispatchJobs.filter((job) => !isActiveJob(job)).map(({ id }) => id));
  // Other kinds, such as a merge, still matter after the job has ended.
  const isForItsJob = ({ kind }: ApprovalRecord) => kind === "command" || kind === "dangerous_action";
  return {
    approvals: approvals.filter((one) => !(isForItsJob(one) && one.jobId && ended.has(one.jobId))),
    questions: questions.filter(({ jobId }) => !jobId || !ended.has(jobId)),
  };
}

/** The chat whose agents asked. */
export function chatOfDecision(
  { dispatchJobs, chats }: Pick<DesktopState, "dispatchJobs" | "chats">,
  { chatId, jobId, taskId }: { chatId?: string | null; jobId?: string | null; taskId: string },
): string | undefined {
  // The decision's own chat comes first, then its job's, then the one with the same task. A null
  // at one step moves on to the next.
  return (
    chatId ?? dispatchJobs.find((job) => job.id === jobId)?.chatId ?? chats.find((chat) => chat.taskId === taskId)?.id
  );
}

export function decisionsOfChat(desktop: DesktopState, chatId: string | null): WaitingDecisions {
  // For a null chatId both lists are empty, because a decision without a chat yields undefined,
  // which isn't equal to null.
  const { approvals, questions } = waitingDecisions(desktop);
  return {
    approvals: approvals.filter((approval) => chatOfDecision(desktop, approval) === chatId),
    questions: questions.filter((question) => chatOfDecision(desktop, question) === chatId),
  };
}
