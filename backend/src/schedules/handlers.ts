import type { scheduleOperations } from "@zova/client/operations/schedules";
import type { Handlers } from "../http/call.ts";
import { claimDueOccurrence, listSchedules } from "./schedules.ts";

export const scheduleHandlers: Handlers<keyof typeof scheduleOperations> = {
  listSchedules: ({ store }) => ({ schedules: listSchedules(store) }),
  claimDueSchedule: ({ store }) => ({ claim: store.write(() => claimDueOccurrence(store)) }),
};
