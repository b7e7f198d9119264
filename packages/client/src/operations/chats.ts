/*
 * Describes the requests that create, read, list, rename and archive chats: for each one its
 * route, who may call it, and the schemas of its input and answer.
 */
import { Chat } from "@zova/contracts/chat/chat";
import { z } from "zod";
import { requestId, title } from "./forms.ts";
import { operation } from "./operation.ts";

/**
 * The title may be left out when a chat is created, but a change must bring one, since it is all
 * that `updateChat` can change. `listChats` asks for active chats unless told otherwise; archived
 * ones need "archived" or "all".
 */
export const chatOperations = {
  createChat: operation({
    method: "POST",
    path: "/api/chats",
    access: "operator",
    args: [],
    key: "requestId",
    input: z.strictObject({ workspacePath: z.string().min(1), title: title.optional(), requestId }),
    answer: Chat,
  }),
  getChat: operation({
    method: "GET",
    path: "/api/chats/:chatId",
    access: "either",
    args: ["chatId"],
    input: z.strictObject({ chatId: z.string() }),
    answer: Chat,
  }),
  /** Newest change first, at most 500. */
  listChats: operation({
    method: "GET",
    path: "/api/chats",
    access: "either",
    args: [],
    pick: "chats",
    input: z.strictObject({ status: z.enum(["active", "archived", "all"]).default("active") }),
    answer: z.strictObject({ chats: z.array(Chat) }),
  }),
  updateChat: operation({
    method: "PATCH",
    path: "/api/chats/:chatId",
    access: "either",
    needs: "coordinator",
    args: [],
    input: z.strictObject({ chatId: z.string(), title }),
    answer: Chat,
  }),
  archiveChat: operation({
    method: "POST",
    path: "/api/chats/:chatId/archive",
    access: "operator",
    args: ["chatId"],
    input: z.strictObject({ chatId: z.string() }),
    answer: Chat,
  }),
};
