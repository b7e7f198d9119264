import type { questionOperations } from "@zova/client/operations/questions";
import type { Handlers } from "../http/call.ts";
import { listOpenQuestions } from "./questions.ts";

export const questionHandlers: Handlers<keyof typeof questionOperations> = {
  listOpenQuestions: ({ store, input }) => listOpenQuestions(store, input),
};
