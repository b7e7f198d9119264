import { Schedule, ScheduleClaim } from "@zova/contracts/schedules/schedule";
import { z } from "zod";
import { operation } from "./operation.ts";

export const scheduleOperations = {
  /** Newest first, at most 200. */
  listSchedules: operation({
    method: "GET",
    path: "/api/schedules",
    access: "operator",
    args: [],
    pick: "schedules",
    input: z.strictObject({}),
    answer: z.strictObject({ schedules: z.array(Schedule) }),
  }),
  /** Hands the oldest due occurrence to one caller; null when nothing is due. */
  claimDueSchedule: operation({
    method: "POST",
    path: "/api/schedules/claim",
    access: "operator",
    args: [],
    pick: "claim",
    input: z.strictObject({}),
    answer: z.strictObject({ claim: ScheduleClaim.nullable() }),
  }),
};
