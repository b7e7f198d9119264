/*
 * Answers the listing of recent events, passing the input on as filters and limit.
 */
import type { eventOperations } from "@zova/client/operations/events";
import type { Handlers } from "../http/call.ts";
import { listEvents } from "./events.ts";

export const eventHandlers: Handlers<keyof typeof eventOperations> = {
  listRecentEvents: ({ store, input }) => ({ events: listEvents(store, input) }),
};
