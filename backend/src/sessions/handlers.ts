/*
 * Binds the session operations to the functions that answer them, unpacking the store and the
 * input of each call and wrapping the list in an object.
 */
import type { sessionOperations } from "@zova/client/operations/sessions";
import type { Handlers } from "../http/call.ts";
import { listSessions, readFeed, recoveryOf } from "./sessions.ts";

export const sessionHandlers: Handlers<keyof typeof sessionOperations> = {
  listSessions: ({ store, input }) => ({ sessions: listSessions(store, input) }),
  getSessionRecovery: ({ store, input }) => recoveryOf(store, input.sessionId),
  getSessionFeedPage: ({ store, input }) => readFeed(store, input.sessionId, input.afterCursor, input.limit),
};
