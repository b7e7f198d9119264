import { BRIEF_MAX } from "@zova/contracts/jobs/dispatch-input";
import { Schedule, ScheduleClaim, ScheduleRule } from "@zova/contracts/schedules/schedule";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { z } from "zod";
import { Done, requestId, title } from "./forms.ts";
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
  createSchedule: operation({
    method: "POST",
    path: "/api/schedules",
    access: "operator",
    args: [],
    key: "requestId",
    pick: "schedule",
    input: z.strictObject({
      title,
      /** What the orchestrator is told each time. */
      objective: z.string().trim().min(1).max(BRIEF_MAX),
      workspacePath: z.string().min(1),
      vendor: VendorId,
      model: z.string().min(1).max(200).optional(),
      effort: z.string().min(1).max(200).optional(),
      rule: ScheduleRule,
      maxWallMs: z.int().min(60_000).max(14_400_000).default(3_600_000),
      maxDescendantWallMs: z.int().min(60_000).max(14_400_000).default(9_600_000),
      requestId,
    }),
    answer: z.strictObject({ schedule: Schedule }),
  }),
  /** A paused schedule never falls due; when it goes on, the times that passed are left out. */
  updateSchedule: operation({
    method: "PATCH",
    path: "/api/schedules/:scheduleId",
    access: "operator",
    args: [],
    pick: "schedule",
    input: z.strictObject({ scheduleId: z.string(), status: Schedule.shape.status }),
    answer: z.strictObject({ schedule: Schedule }),
  }),
  updateScheduleOccurrence: operation({
    method: "PATCH",
    path: "/api/schedules/:scheduleId/occurrences/:occurrenceId",
    access: "operator",
    args: [],
    input: z.strictObject({
      scheduleId: z.string(),
      occurrenceId: z.string(),
      status: z.enum(["running", "done", "failed"]),
      /** Left out, the one that was named before stays. */
      chatId: z.string().optional(),
      rootJobId: z.string().optional(),
      error: z.string().max(4000).optional(),
    }),
    answer: Done,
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
