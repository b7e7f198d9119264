/*
 * Declares the one read of lane events, which a chat or a kind can narrow; through `pick` the
 * client's method answers the bare array, not the record around it.
 */
import { LaneEvent } from "@zova/contracts/events/lane-event";
import { z } from "zod";
import { operation } from "./operation.ts";

export const eventOperations = {
  /** Newest first. */
  listRecentEvents: operation({
    method: "GET",
    path: "/api/events",
    access: "either",
    args: [],
    pick: "events",
    input: z.strictObject({
      chatId: z.string().optional(),
      kind: z.string().min(1).max(100).optional(),
      limit: z.int().min(1).max(200).default(50),
    }),
    answer: z.strictObject({ events: z.array(LaneEvent) }),
  }),
};
