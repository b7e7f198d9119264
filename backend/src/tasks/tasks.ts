/*
 * Creates, finds, lists and closes tasks, which may belong to a chat or stand alone. Reads that
 * answer a Task share one column list, and a new task is read back through getTask, so they all
 * have the same shape. Refusals happen before a row is written.
 */
import { compareCodeUnits } from "@zova/contracts/base/canonical-json";
import type { Task } from "@zova/contracts/chat/task";
import { getOpenChat } from "../chats/chats.ts";
import { existingFolder } from "../chats/existing-folder.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";

/**
 * The aliases must match the fields of Task, since rows are handed out as they are. The folder
 * isn't among them and has its own query.
 */
const columns = "id, chat_id AS chatId, title, status, last_activity_at AS lastActivityAt";

export function getTask(store: Store, taskId: string): Task {
  const task = store.get<Task>(`SELECT ${columns} FROM tasks WHERE id = ?`, [taskId]);
  return task ?? refuse(404, "task.not_found", "This task doesn't exist.");
}

/**
 * Null means either that the task has no folder or that there is no such task.
 */
export function workspaceOfTask(store: Store, taskId: string): string | null {
  const sql = "SELECT workspace_path AS workspacePath FROM tasks WHERE id = ?";
  return store.get<{ workspacePath: string | null }>(sql, [taskId])?.workspacePath ?? null;
}

/** When there are more than a thousand, the open chats' come first. */
export function listTasks(store: Store, chatId?: string): Task[] {
  // Without a chat the condition is "1", which holds for every row.
  const { condition, values } = where({ chat_id: chatId });
  // Sorting by archived first decides what the limit cuts: with 990 open and 50 archived tasks,
  // the 10 latest archived ones still fit.
  const tasks = store.all<Task>(
    `SELECT ${columns} FROM tasks WHERE ${condition} ORDER BY archived, last_activity_at DESC LIMIT 1000`,
    values,
  );
  // Mixes archived and open tasks again, purely by last activity. Comparing text works as long as
  // the timestamps share one format.
  return tasks.sort((a, b) => compareCodeUnits(b.lastActivityAt, a.lastActivityAt));
}

interface NewTask {
  title: string;
  chatId?: string | undefined;
  workspacePath?: string | undefined;
  createdBy: string;
}

export function createTask(store: Store, { title, chatId, workspacePath, createdBy }: NewTask): Task {
  // Refuses a chat that isn't open before anything is stored.
  const chat = chatId === undefined ? undefined : getOpenChat(store, chatId);
  const id = store.newId();
  const now = store.now();
  // A given folder goes through existingFolder; otherwise the chat's is taken, and without a chat
  // it is null.
  store.insert("tasks", {
    id,
    chat_id: chatId ?? null,
    title,
    status: "open",
    created_by: createdBy,
    workspace_path: workspacePath === undefined ? (chat?.workspacePath ?? null) : existingFolder(workspacePath),
    created_at: now,
    last_activity_at: now,
  });
  return getTask(store, id);
}

/** Closes the open tasks of one maker and answers which. */
export function closeTasksOf(store: Store, createdBy: string): string[] {
  // Only rows changed by this call are returned, so a second call answers an empty list unless new
  // tasks were opened.
  const closed = store.all<{ id: string }>(
    "UPDATE tasks SET status = 'closed' WHERE created_by = ? AND status = 'open' RETURNING id",
    [createdBy],
  );
  return closed.map(({ id }) => id);
}
