/*
 * Checks when schedules fall due and how their occurrences end, on a clock that moves only where a
 * test adds to it. The passes are called by hand after each step. The tests share one brain, so
 * schedules of one are still there in the next.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { advancePlans } from "../scheduler/advance-plans.ts";
import { endLapsedOccurrences } from "../scheduler/end-lapsed-occurrences.ts";
import { seedJob } from "../testing/seed-job.ts";
import { startTestBrain, type TestBrain } from "../testing/test-brain.ts";
import { nextDue } from "./next-due.ts";

let brain: TestBrain;
let clock = Date.parse("2027-03-01T08:00:00Z");
beforeAll(async () => {
  brain = await startTestBrain({ wall: () => clock, monotonic: () => clock });
});
afterAll(() => brain.stop());

/**
 * A text without a zone is read as local time, as nextDue does with the rule, so the cases hold in
 * whatever zone the machine is.
 */
const local = (text: string) => new Date(text).toISOString();

// A rule that holds exactly at the start time moves on to the next day. March 1, 2027 is a Monday,
// so weekdays 0 and 6 first match on Saturday the 6th.
it.each([
  [{ kind: "daily", at: "07:30" }, "2027-03-01T07:00", "2027-03-01T07:30"],
  [{ kind: "daily", at: "07:30" }, "2027-03-01T07:30", "2027-03-02T07:30"],
  [{ kind: "daily", at: "07:30", weekdays: [0, 6] }, "2027-03-01T07:00", "2027-03-06T07:30"],
  [{ kind: "every", minutes: 90 }, "2027-03-01T07:00", "2027-03-01T08:30"],
] as const)("%j after %s is %s", (rule, from, due) => {
  expect(nextDue(rule as Parameters<typeof nextDue>[0], local(from))).toBe(local(due));
});

it("falls due once however many times were missed, and not while it is paused", async () => {
  const { operator } = brain;
  const input = {
    title: "Tidy",
    objective: "Update",
    workspacePath: brain.workspace,
    rule: { kind: "every", minutes: 15 },
  } as const;
  await expect(operator.createSchedule({ ...input, vendor: "fake" })).rejects.toMatchObject({ code: "role.ceiling" });
  const { id } = await operator.createSchedule({ ...input, vendor: "codex" });
  // Moves the clock, notes what has fallen due and then tries to claim it; null means that there
  // was nothing to claim.
  const pass = async (minutes: number) => {
    clock += minutes * 60_000;
    await advancePlans.run(brain.store);
    return operator.claimDueSchedule();
  };
  expect(await pass(14)).toBeNull();
  // 114 minutes after creation seven intervals of 15 have gone by, but they come as one
  // occurrence.
  const claim = await pass(100);
  expect(claim).toMatchObject({ schedule: { id, vendor: "codex" } });
  // Another interval has passed, but the claimed occurrence hasn't ended, so no second one is
  // handed out.
  expect(await pass(20), "while it runs").toBeNull();

  const occurrence = { scheduleId: id, occurrenceId: claim!.occurrence.id };
  await operator.updateScheduleOccurrence({ ...occurrence, status: "running" });
  await operator.updateScheduleOccurrence({ ...occurrence, status: "done" });
  // An occurrence that is done can't be turned into a failed one.
  await expect(operator.updateScheduleOccurrence({ ...occurrence, status: "failed" })).rejects.toMatchObject({
    status: 409,
  });
  expect(await operator.listSchedules()).toMatchObject([{ lastStatus: "done" }]);

  await operator.updateSchedule({ scheduleId: id, status: "paused" });
  expect(await pass(60)).toBeNull();
  await operator.updateSchedule({ scheduleId: id, status: "active" });
  // The interval counts anew from the return to active: nothing at 14 minutes, a claim at 16.
  expect(await pass(14)).toBeNull();
  expect(await pass(2)).not.toBeNull();
});

it.each(["done", "failed"] as const)("tells how a turn ended whose desktop had gone: %s", async (status) => {
  const { operator, store, workspace } = brain;
  // Pauses what the earlier tests left, so that the claim below can only be for the new schedule.
  for (const { id } of await operator.listSchedules())
    await operator.updateSchedule({ scheduleId: id, status: "paused" });
  const rule = { kind: "every", minutes: 15 } as const;
  const wish = { title: "Nightly", objective: "Test", workspacePath: workspace, vendor: "codex", rule } as const;
  const { id: scheduleId, maxWallMs } = await operator.createSchedule(wish);
  clock += 15 * 60_000;
  await advancePlans.run(store);
  const occurrenceId = (await operator.claimDueSchedule())!.occurrence.id;
  const chat = await operator.createChat({ workspacePath: workspace });
  await operator.updateScheduleOccurrence({ scheduleId, occurrenceId, status: "running", chatId: chat.id });
  // The pass looks at the chat's first job to learn how the turn ended, so this one job decides
  // between done and failed.
  seedJob(store, { chatId: chat.id, mode: "orchestrator", status });

  // Reads the first entry, so the new schedule has to be listed before the earlier ones.
  const lastStatus = async () => (await operator.listSchedules())[0]?.lastStatus;
  // The turn is over, but the claim hasn't expired, so the pass leaves the occurrence alone.
  await endLapsedOccurrences.run(store);
  expect(await lastStatus()).toBeUndefined();
  // Goes two minutes past the schedule's time limit, by which the claim has expired.
  clock += maxWallMs + 120_000;
  await endLapsedOccurrences.run(store);
  expect(await lastStatus()).toBe(status);
});
