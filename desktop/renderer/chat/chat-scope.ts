/*
 * Narrows the desktop's records to those of one chat. It first collects the tasks that are the
 * chat's own, then uses them to pick the jobs, and the tasks of both to pick approvals and audit
 * events. Proposals are matched by their chat id alone. The input is left unchanged, and without a
 * chat the result is empty.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { Chat } from "@zova/contracts/chat/chat";
import type { Task } from "@zova/contracts/chat/task";
import type { LaneEvent } from "@zova/contracts/events/lane-event";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import type { WorkflowRun } from "@zova/contracts/workflow/workflow-run";

/** What of the desktop belongs to one chat. */
export interface ChatScope {
  activeTaskId: string | null;
  jobs: DispatchJob[];
  approvals: ApprovalRecord[];
  auditEvents: LaneEvent[];
  proposals: WorkflowRun[];
  agentIds: ReadonlySet<string>;
}

export interface ChatScopeInput {
  chat: Pick<Chat, "id" | "taskId" | "title"> | null;
  jobs: readonly DispatchJob[];
  approvals: readonly ApprovalRecord[];
  auditEvents: readonly LaneEvent[];
  proposals: readonly WorkflowRun[];
  tasks?: readonly Pick<Task, "id" | "chatId">[];
}

export function scopeDesktopStateToChat(input: ChatScopeInput): ChatScope {
  const { chat, tasks = [] } = input;
  if (!chat) {
    return { activeTaskId: null, jobs: [], approvals: [], auditEvents: [], proposals: [], agentIds: new Set() };
  }

  const chatOfTask = new Map(tasks.map((task) => [task.id, task.chatId]));
  // A task is the chat's own if the chat names it, if it names the chat, or if one of the chat's
  // jobs works on it.
  const ownTasks = new Set([
    chat.taskId,
    ...tasks.filter((task) => task.chatId === chat.id).map((task) => task.id),
    ...input.jobs.filter((job) => job.chatId === chat.id).map((job) => job.taskId),
  ]);
  const belongs = (job: DispatchJob) => {
    // The job's own chat wins, then its task's. With neither, as for a job of t1 whose chatId is
    // null, membership in ownTasks decides.
    const chatId = job.chatId || chatOfTask.get(job.taskId);
    return chatId ? chatId === chat.id : ownTasks.has(job.taskId);
  };

  const jobs = input.jobs
    .filter(belongs)
    // A coordinator's brief is the whole conversation; the chat's title names it better.
    .map((job) => (isCoordinatorCapabilityMode(job.capabilityMode) ? { ...job, brief: chat.title } : job));
  const scopedTasks = new Set([...ownTasks, ...jobs.map((job) => job.taskId)]);
  // The null check matters when the chat has no task: the set may then hold null, and records
  // without a task would match it.
  const isScoped = ({ taskId }: { taskId: string | null }) => taskId !== null && scopedTasks.has(taskId);
  return {
    activeTaskId: chat.taskId || jobs[0]?.taskId || null,
    jobs,
    approvals: input.approvals.filter(isScoped),
    auditEvents: input.auditEvents.filter(isScoped),
    proposals: input.proposals.filter((proposal) => proposal.chatId === chat.id),
    agentIds: new Set(jobs.flatMap((job) => job.agentId || [])),
  };
}
