/*
 * Keeps chats and the task that belongs to each of them, in two tables that must change together.
 * Chat and task share one id, which is how a rename or an archiving reaches both. Changes read the
 * chat first, so that an unknown id is refused, and return it freshly read. Archiving also ends
 * what still waits for an answer in the chat.
 */
import type { Chat } from "@zova/contracts/chat/chat";
import { cancelApprovalsOfChat } from "../approvals/approvals.ts";
import { refuse } from "../http/refusal.ts";
import { withdrawQuestionsOfChat } from "../questions/questions.ts";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";
import { existingFolder } from "./existing-folder.ts";

const columns = `id, id AS taskId, title, status, workspace_path AS workspacePath,
  created_at AS createdAt, updated_at AS updatedAt`;

export function getChat(store: Store, chatId: string): Chat {
  const chat = store.get<Chat>(`SELECT ${columns} FROM chats WHERE id = ?`, [chatId]);
  return chat ?? refuse(404, "chat.not_found", "This chat doesn't exist.");
}

export function getOpenChat(store: Store, chatId: string): Chat {
  const chat = getChat(store, chatId);
  return chat.status === "active" ? chat : refuse(409, "chat.archived", "This chat is archived.");
}

export function listChats(store: Store, status: Chat["status"] | "all"): Chat[] {
  const { condition, values } = where({ status: status === "all" ? undefined : status });
  return store.all<Chat>(
    `SELECT ${columns} FROM chats WHERE ${condition} ORDER BY updated_at DESC, id DESC LIMIT 500`,
    values,
  );
}

/** Every chat has a task of its own, which carries the chat's id and its stream. */
export function createChat(store: Store, folder: string, title = "New chat"): Chat {
  const id = store.newId();
  const now = store.now();
  // Refuses a folder that can't be opened before anything is inserted.
  const workspacePath = existingFolder(folder);
  store.insert("chats", {
    id,
    title,
    status: "active",
    workspace_path: workspacePath,
    created_at: now,
    updated_at: now,
  });
  // The task points to itself as its chat, so archiveChat finds it by chat_id together with the
  // chat's other tasks.
  store.insert("tasks", {
    id,
    chat_id: id,
    title,
    status: "open",
    created_by: "chat",
    workspace_path: workspacePath,
    created_at: now,
    last_activity_at: now,
  });
  return getChat(store, id);
}

export function renameChat(store: Store, chatId: string, title: string): Chat {
  // Only for the refusal: an update of an unknown id would change no row and say nothing.
  getChat(store, chatId);
  store.run("UPDATE chats SET title = ?, updated_at = ? WHERE id = ?", [title, store.now(), chatId]);
  // Matched by id, not by chat_id, so the chat's other tasks keep their titles.
  store.run("UPDATE tasks SET title = ? WHERE id = ?", [title, chatId]);
  return getChat(store, chatId);
}

/** Puts the chat first in the list. */
export function touchChat(store: Store, chatId: string): void {
  store.run("UPDATE chats SET updated_at = ? WHERE id = ?", [store.now(), chatId]);
}

export function archiveChat(store: Store, chatId: string): Chat {
  const chat = getChat(store, chatId);
  // Keeps the first archived_at and the chat's place in the list when it is archived again.
  if (chat.status === "archived") return chat;
  const now = store.now();
  store.run("UPDATE chats SET status = 'archived', archived_at = ?, updated_at = ? WHERE id = ?", [now, now, chatId]);
  store.run("UPDATE tasks SET archived = 1 WHERE chat_id = ?", [chatId]);
  cancelApprovalsOfChat(store, chatId);
  withdrawQuestionsOfChat(store, chatId);
  return getChat(store, chatId);
}
