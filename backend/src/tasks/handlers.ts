/*
 * Answers the operations on tasks and handoffs by joining what the chats, jobs, events, notes and
 * claims modules know. Reads go straight to the store, while creating a task and filing a handoff
 * run inside once. Who is calling matters in three places: a job's own identity decides how its
 * task is created, whose work it hands over and whose predecessors it reads.
 */
import type { taskOperations } from "@zova/client/operations/tasks";
import { getChat } from "../chats/chats.ts";
import { listEvents } from "../events/events.ts";
import type { Handlers } from "../http/call.ts";
import { once } from "../http/once.ts";
import { refuse } from "../http/refusal.ts";
import { callingJob } from "../jobs/calling-job.ts";
import { listJobs } from "../jobs/jobs.ts";
import { recallForTask } from "../memory/notes.ts";
import { listLiveClaims } from "../peers/claims.ts";
import { requireHeldJob } from "../runners/held-job.ts";
import type { Store } from "../storage/store.ts";
import { fileHandoff, listHandoffs } from "./handoffs.ts";
import { readPredecessors } from "./predecessor-context.ts";
import { createTask, getTask, listTasks } from "./tasks.ts";

export const taskHandlers: Handlers<keyof typeof taskOperations> = {
  createTask: (call) =>
    once(call, () => {
      // For a job the input's createdBy and workspacePath are dropped: its tasks are marked
      // "agent" whatever it sends.
      const { title, chatId, workspacePath, createdBy = "operator" } = call.input;
      // An agent's tasks lie where its chat does.
      if (call.principal.kind === "job") return createTask(call.store, { title, chatId, createdBy: "agent" });
      return createTask(call.store, { title, chatId, workspacePath, createdBy });
    }),
  listTasks: ({ store, input }) => ({ tasks: listTasks(store, input.chatId) }),
  getTaskDetail: ({ store, input }) => detailOf(store, input.taskId),
  listTaskEvents: ({ store, input }) => ({ events: listEvents(store, { taskId: input.taskId, limit: 100 }) }),
  getTaskContext: ({ store, input }) => {
    const task = detailOf(store, input.taskId);
    const { chatId } = task;
    // A task can stand outside any chat. It then has no claims to list, and its chat is null.
    const claims = chatId === null ? [] : listLiveClaims(store, chatId);
    return {
      task,
      chat: chatId === null ? null : getChat(store, chatId),
      notes: recallForTask(store, task.id),
      claims: claims.map(({ jobId, coordinate, intent }) => ({ jobId, coordinate, intent })),
    };
  },
  fileHandoff: (call) =>
    once(call, () => {
      const { store, input, principal } = call;
      // An agent is known by its principal, so its job is found without the input. Another caller
      // names the job, which requireHeldJob looks up for that principal.
      const job =
        principal.kind === "job" ? callingJob(store, principal) : requireHeldJob(store, input.jobId, principal);
      // Needed for agents, whose job was found without looking at input.jobId: one that names
      // another job is refused here.
      if (job.id !== input.jobId) refuse(403, "handoff.foreign", "An agent hands over its own work only.");
      return { id: fileHandoff(store, job, input.packet) };
    }),
  // The job comes from the principal alone; the input can only pick a handoff.
  readHandoff: ({ store, input, principal }) => readPredecessors(store, callingJob(store, principal), input.handoffId),
};

/**
 * Shared by the detail and the context of a task, so both show the same handoffs and at most ten
 * jobs. An unknown task is refused by getTask.
 */
function detailOf(store: Store, taskId: string) {
  const jobs = listJobs(store, { taskId, latest: true, limit: 10 });
  return { ...getTask(store, taskId), handoffs: listHandoffs(store, taskId), jobs };
}
