/*
 * Connects the schedule operations to the functions that carry them out. Changes of status,
 * reports and claims each run inside a store write, while creation goes through once with the
 * whole call.
 */
import type { scheduleOperations } from "@zova/client/operations/schedules";
import type { Handlers } from "../http/call.ts";
import { once } from "../http/once.ts";
import { changeSchedule, claimDueOccurrence, createSchedule, listSchedules, reportOccurrence } from "./schedules.ts";

export const scheduleHandlers: Handlers<keyof typeof scheduleOperations> = {
  listSchedules: ({ store }) => ({ schedules: listSchedules(store) }),
  createSchedule: (call) => once(call, () => ({ schedule: createSchedule(call.store, call.input) })),
  updateSchedule: ({ store, input }) => ({
    schedule: store.write(() => changeSchedule(store, input.scheduleId, input.status)),
  }),
  updateScheduleOccurrence: ({ store, input }) => {
    // A refused report throws here, so the caller gets ok only after the report was accepted.
    store.write(() => reportOccurrence(store, input));
    return { ok: true };
  },
  claimDueSchedule: ({ store }) => ({ claim: store.write(() => claimDueOccurrence(store)) }),
};
