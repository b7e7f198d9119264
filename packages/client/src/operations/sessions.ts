/*
 * Describes how sessions are read: each row joins a GET path and the access it needs to a strict
 * input schema and an answer schema. A chat or task id can narrow the list, while recovery and
 * feed name one session in the path. The feed is read in pages, by `afterCursor` and `limit`.
 */
import { ManagedSession, SessionFeed, SessionRecovery } from "@zova/contracts/session/managed-session";
import { z } from "zod";
import { operation } from "./operation.ts";

const sessionId = z.string();

export const sessionOperations = {
  /** Newest first, at most 200. */
  listSessions: operation({
    method: "GET",
    path: "/api/sessions",
    access: "either",
    args: [],
    pick: "sessions",
    input: z.strictObject({ chatId: z.string().optional(), taskId: z.string().optional() }),
    answer: z.strictObject({ sessions: z.array(ManagedSession) }),
  }),
  getSessionRecovery: operation({
    method: "GET",
    path: "/api/sessions/:sessionId/recovery",
    access: "either",
    args: ["sessionId"],
    input: z.strictObject({ sessionId }),
    answer: SessionRecovery,
  }),
  getSessionFeedPage: operation({
    method: "GET",
    path: "/api/sessions/:sessionId/feed",
    access: "either",
    args: ["sessionId"],
    input: z.strictObject({
      sessionId,
      afterCursor: z.int().min(0).default(0),
      limit: z.int().min(1).max(200).default(100),
    }),
    answer: SessionFeed,
  }),
};
