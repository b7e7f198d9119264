/*
 * Answers the two memory operations: adding a note and recalling the notes of a task. The task,
 * chat and workspace of a new note are worked out here before addNote stores it.
 */
import type { memoryOperations } from "@zova/client/operations/memory";
import type { Handlers } from "../http/call.ts";
import { callingJob } from "../jobs/calling-job.ts";
import { getTask, workspaceOfTask } from "../tasks/tasks.ts";
import { addNote, recallForTask } from "./notes.ts";

export const memoryHandlers: Handlers<keyof typeof memoryOperations> = {
  addMemoryNote: ({ store, input, principal }) =>
    store.write(() => {
      const job = principal.kind === "job" ? callingJob(store, principal) : undefined;
      // A task named in the input wins over the calling job's own. With neither, the note has no
      // chat and no workspace.
      const taskId = input.taskId ?? job?.taskId ?? null;
      // A job can't claim high trust, which becomes medium, and its vendor replaces a given
      // createdBy.
      const note = addNote(store, {
        ...input,
        taskId,
        chatId: taskId === null ? null : getTask(store, taskId).chatId,
        workspacePath: taskId === null ? null : workspaceOfTask(store, taskId),
        createdBy: job?.vendor ?? input.createdBy ?? "operator",
        trust: job && input.trust === "high" ? "medium" : input.trust,
      });
      return { note };
    }),
  recallRelatedToTask: ({ store, input }) => ({ notes: recallForTask(store, getTask(store, input.taskId).id) }),
};
