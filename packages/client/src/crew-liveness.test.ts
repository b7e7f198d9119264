/*
 * Runs single job facts through `deriveCrewLiveness` at a fixed time and checks the state, the
 * input state and the reason. Many cases sit right on a limit or a step beside it, so they pin
 * down which side the limit itself belongs to. Others pin the order of the checks, such as queued
 * before approval.
 */
import { expect, test } from "vitest";
import { deriveCrewLiveness, type JobFacts } from "./crew-liveness.ts";

/**
 * Passed in as the current time, so ages come out exact however long the run takes. A negative
 * argument to `ago` lies in the future.
 */
const NOW = Date.parse("2027-01-01T12:00:00.000Z");
const ago = (seconds: number) => new Date(NOW - seconds * 1000).toISOString();

/**
 * Startup warns from 45 s on, so 44.999 s is still launching. Progress is fresh up to and
 * including 15 s, and stalled from 120 s on.
 */
const cases: [string, JobFacts, object][] = [
  ["a clean end", { status: "done", exitCode: 0 }, { state: "done", inputState: "terminal" }],
  ["a bad exit", { status: "done", exitCode: 2 }, { state: "needs-attention", attention: true }],
  [
    "a spent budget names its reason without the marker",
    { status: "failed", result: "[zova:budget-exhausted]  out of time\nmore" },
    { state: "needs-attention", reason: "out of time" },
  ],
  [
    "queued work stays queued while it waits for an approval",
    { status: "queued", waitingApproval: true },
    { state: "queued", inputState: "blocked" },
  ],
  [
    "an approval holds a working job",
    { status: "running", waitingApproval: true, lastProgressAt: ago(1) },
    { state: "waiting-approval", inputState: "blocked", reason: "waiting for an operator approval" },
  ],
  ["just started", { status: "running", createdAt: ago(44.999) }, { state: "launching", inputState: "working" }],
  ["silent for 45 s", { status: "running", createdAt: ago(45) }, { state: "stalled", attention: true }],
  ["unreadable start", { status: "running", createdAt: "soon" }, { state: "launching" }],
  ["progress 15 s ago", { status: "running", lastProgressAt: ago(15) }, { state: "progressing" }],
  ["progress 16 s ago", { status: "running", lastProgressAt: ago(16) }, { state: "live", lastProgressAgeMs: 16_000 }],
  ["progress 2 min ago", { status: "running", lastProgressAt: ago(120) }, { state: "stalled" }],
  ["progress ahead of the clock", { status: "running", lastProgressAt: ago(-5) }, { lastProgressAgeMs: 0 }],
  [
    "little budget left",
    { status: "running", lastProgressAt: ago(1), remainingBudgetMs: 60_000 },
    { state: "budget-low", attention: true },
  ],
  [
    "an attached seat is never stalled",
    { status: "running", attachedSeat: true, lastProgressAt: ago(600) },
    { state: "live", attention: false },
  ],
  ["idle at its prompt", { status: "running", idleAtPrompt: true }, { inputState: "waiting_input" }],
  ["a status nobody knows", { status: "paused" }, { inputState: "unknown" }],
];

// `toMatchObject` compares only the named fields, so a case may leave the others open.
test.each(cases)("%s", (_name, job, expected) => {
  expect(deriveCrewLiveness(job, NOW)).toMatchObject(expected);
});
