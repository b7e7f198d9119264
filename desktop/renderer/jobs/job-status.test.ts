/*
 * Pins which fact wins when several compete for a session's status, and how job states translate
 * and roll up.
 */
import { describe, expect, it } from "vitest";
import { foldJobStatus, jobStatusFromJobState, sessionStatus } from "./job-status.ts";

describe("sessionStatus", () => {
  // Rows with two facts show the precedence, as where one open question outweighs three failures.
  // Stopped jobs and waiting input give a detail while the state stays idle.
  it.each([
    [{ openQuestions: 1, failedJobs: 3 }, "awaiting-approval", "1 question"],
    [{ blockedApprovals: 2, openQuestions: 1 }, "awaiting-approval", "2 gates · 1 question"],
    [{ parked: { reason: "Out of quota" } }, "awaiting-approval", "Out of quota"],
    [{ failedJobs: 2, runningJobs: 1 }, "failed", "2 failed"],
    [{ runningJobs: 1, doneUnseen: 1 }, "working", null],
    [{ doneUnseen: 1, known: false }, "done-unseen", null],
    [{ known: false }, "unknown", null],
    [{ stoppedJobs: 1 }, "idle", "1 job stopped"],
    [{ waitingInput: true }, "idle", "Waiting for input"],
    [{}, "idle", null],
  ])("%o is %s", (facts, state, detail) => {
    // Matches a part of the result, leaving glyph, word and class name free to change.
    expect(sessionStatus(facts)).toMatchObject({ state, detail });
  });
});

it("rolls up to the most pressing status", () => {
  expect(foldJobStatus(["idle", "done-unseen"])).toBe("done-unseen");
  // An empty list falls back to the lowest rank.
  expect(foldJobStatus([])).toBe("unknown");
});

it("reads a job's own status", () => {
  expect(jobStatusFromJobState("done")).toBe("done-unseen");
  expect(jobStatusFromJobState("done", true)).toBe("idle");
  expect(jobStatusFromJobState("interrupted")).toBe("failed");
  expect(jobStatusFromJobState("cancelled")).toBe("unknown");
});
