/*
 * Connects the chat operations to the functions that do the work. Changes that touch several rows
 * run inside store.write, and creating goes through once, so that a repeated request gets the
 * first chat back.
 */
import type { chatOperations } from "@zova/client/operations/chats";
import type { Handlers } from "../http/call.ts";
import { once } from "../http/once.ts";
import { visibleChat } from "../http/partition.ts";
import { archiveChat, createChat, getChat, listChats, renameChat } from "./chats.ts";

export const chatHandlers: Handlers<keyof typeof chatOperations> = {
  createChat: (call) => once(call, () => createChat(call.store, call.input.workspacePath, call.input.title)),
  getChat: ({ store, input }) => getChat(store, input.chatId),
  listChats: ({ store, input, principal }) => {
    const own = visibleChat(principal);
    // Null means that the caller isn't bound to one chat and sees them all.
    return { chats: listChats(store, input.status).filter((chat) => own === null || chat.id === own) };
  },
  updateChat: ({ store, input }) => store.write(() => renameChat(store, input.chatId, input.title)),
  archiveChat: ({ store, input }) => store.write(() => archiveChat(store, input.chatId)),
};
