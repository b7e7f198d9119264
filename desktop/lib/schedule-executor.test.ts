/*
 * Drives the executor with fake timers and a client that records what it is told, then checks the
 * two functions that decide on and run a scheduled turn. `runOnce` takes an executor through poll,
 * start and stop and answers the updates it sent. The turn itself runs against a fake client whose
 * job has already failed.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import type { ScheduleClaim } from "@zova/contracts/schedules/schedule";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createGovernedScheduleExecutor, type ScheduleOutcome } from "./schedule-executor.ts";
import { mayRunSchedules, runScheduledTurn, type ScheduleDesk } from "./scheduled-turn.ts";

const claim = {
  schedule: { id: "s", title: "T".repeat(200), objective: "Update", workspacePath: "/w", vendor: "claude-code" },
  occurrence: { id: "o" },
} as unknown as ScheduleClaim;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "log").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Each update is recorded before it may be refused, so `told` also holds refused ones; `refusals`
 * is how many of the first updates throw.
 */
async function runOnce(execute: () => Promise<ScheduleOutcome>, { canClaim = true, refusals = 0 } = {}) {
  const told: object[] = [];
  const client = {
    claimDueSchedule: vi.fn(async () => claim),
    async updateScheduleOccurrence(update: object) {
      told.push(update);
      if (told.length <= refusals) throw new Error("no room");
    },
  };
  const executor = createGovernedScheduleExecutor({
    client: () => client as unknown as ZovaApiClient,
    canClaim: async () => canClaim,
    execute,
  });
  // Without a start there is no timer, and poll must claim nothing.
  await executor.poll();
  expect(client.claimDueSchedule, "before its start").not.toHaveBeenCalled();
  executor.start();
  await vi.advanceTimersByTimeAsync(0);
  executor.stop();
  // Four periods of 15 seconds go by after the stop; a timer left behind would claim again.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(client.claimDueSchedule).toHaveBeenCalledTimes(canClaim ? 1 : 0);
  return told;
}

test("an occurrence is told how it ended, whatever happened", async () => {
  const occurrence = { scheduleId: "s", occurrenceId: "o" };
  const outcome = { chatId: "c", rootJobId: "j" };
  expect(await runOnce(async () => outcome)).toEqual([{ ...occurrence, ...outcome, status: "done" }]);
  expect(await runOnce(async () => ({ ...outcome, error: "e".repeat(5000) }))).toEqual([
    { ...occurrence, ...outcome, status: "failed", error: "e".repeat(4000) },
  ]);
  const fail = async () => {
    throw new Error("not ready");
  };
  expect(await runOnce(fail)).toEqual([{ ...occurrence, status: "failed", error: "not ready" }]);
  // Both writes are refused: first "done", then the "failed" that replaces it. The second keeps
  // the chat but not the root job, and its own refusal is only logged.
  const [, second] = await runOnce(async () => outcome, { refusals: 2 });
  expect(second).toEqual({ ...occurrence, chatId: "c", status: "failed", error: "no room" });
  expect(console.log).toHaveBeenCalledWith("[schedule] terminal write failed for 'o': no room");
  expect(await runOnce(fail, { canClaim: false })).toEqual([]);
});

test.each([
  [true, true, false, true],
  [false, true, false, false],
  [true, false, false, false],
  [true, true, true, false],
])("consent %s, runner %s, locked %s: may run %s", async (enabled, live, locked, may) => {
  const desk = {
    client: { getRunner: async () => ({ live }) },
    gate: { locked: () => locked },
    consent: { refresh: async () => ({ enabled }) },
  };
  expect(await mayRunSchedules(desk as unknown as ScheduleDesk)).toBe(may);
});

test("a scheduled turn has a chat of its own; without its agent there is none", async () => {
  const row = { vendor: "claude-code", installed: true, authenticated: true };
  const client = {
    getVendorReadiness: vi.fn(async () => [row]),
    createChat: vi.fn(async () => ({ id: "c" })),
    updateScheduleOccurrence: vi.fn(async () => {}),
    enqueueDispatch: vi.fn(async () => ({ id: "j" })),
    // No output and a job that ended with exit code 1 make the turn fail, so its result comes back
    // as the error.
    listStreamChunks: async () => [],
    getDispatchJob: async () => ({ status: "failed", exitCode: 1, result: "No network.", endedAt: "now" }),
    // The child job comes first, so the root must be found by its null parent.
    listDispatchJobs: async () => [
      { id: "w", parentJobId: "j" },
      { id: "j", parentJobId: null },
    ],
  };
  const turns = { take: vi.fn(), free: vi.fn() };
  const desk = { client, turns } as unknown as ScheduleDesk;
  expect(await runScheduledTurn(desk, claim)).toEqual({ chatId: "c", rootJobId: "j", error: "No network." });
  // The prefix has 12 characters, so 108 of the 200 in the title fit into the limit of 120.
  const title = `Scheduled · ${"T".repeat(108)}`;
  expect(client.createChat).toHaveBeenCalledExactlyOnceWith({ title, workspacePath: "/w" });
  expect(client.updateScheduleOccurrence).toHaveBeenCalledWith(
    expect.objectContaining({ status: "running", chatId: "c" }),
  );
  expect(turns.free).toHaveBeenCalledWith("c");

  // The agent is checked before a chat is made, so the count of chats stays at one.
  client.getVendorReadiness.mockResolvedValue([{ ...row, installed: false }]);
  await expect(runScheduledTurn(desk, claim)).rejects.toThrow();
  expect(client.createChat).toHaveBeenCalledOnce();
});
