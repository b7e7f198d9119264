import { Chat } from "@zova/contracts/chat/chat";
import { Task } from "@zova/contracts/chat/task";
import { z } from "zod";
import { operation } from "./operation.ts";

const requestId = z.string().min(1).max(200).optional();
const title = z.string().trim().min(1).max(200);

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
  createTask: operation({
    method: "POST",
    path: "/api/tasks",
    access: "either",
    needs: "coordinator",
    args: [],
    key: "requestId",
    input: z.strictObject({
      title,
      chatId: z.string().optional(),
      workspacePath: z.string().min(1).optional(),
      /** A label, such as "quickstart"; never an authority. */
      createdBy: z.string().min(1).max(100).optional(),
      requestId,
    }),
    answer: Task,
  }),
  /** Newest activity first, at most 1000; when some must be left out, they are those of archived chats. */
  listTasks: operation({
    method: "GET",
    path: "/api/tasks",
    access: "either",
    args: [],
    pick: "tasks",
    input: z.strictObject({ chatId: z.string().optional() }),
    answer: z.strictObject({ tasks: z.array(Task) }),
  }),
};
