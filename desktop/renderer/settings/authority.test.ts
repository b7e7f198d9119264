/*
 * Checks the two pure helpers behind the approvals and commitments panels. The first test feeds a
 * mix of loops, plans and jobs through the builder and pins the split into active and ended, the
 * order, and what can be paused or resumed. The second pins the rounding of the remaining time and
 * the order of precedence among the status words.
 */
import type { LoopRun } from "@zova/contracts/workflow/loop-run";
import { expect, it } from "vitest";
import { job, onlineState } from "../testing/desktop-fixtures.ts";
import { expiryLabel, grantStatusLabel } from "./approval-grant.ts";
import { buildAutonomyCommitments } from "./autonomy-commitments.ts";

/**
 * Takes a single digit only, as the zero before it is fixed.
 */
const at = (hour: number) => `2026-05-04T0${hour}:00:00.000Z`;

it("lists all that ZOVA does on its own: what goes on first, then what ended last", () => {
  // Stopped by the operator and tied to job j3, which is interrupted; that makes it a loop that
  // can go on from j3.
  const loop: LoopRun = {
    id: "l1",
    taskId: "task",
    dispatchJobId: "j3",
    kind: "check_repair",
    status: "aborted",
    iterations: 1,
    budget: { maxIterations: 3 },
    progress: null,
    stopReason: "paused_by_operator",
    startedAt: at(3),
  };
  // Has no `startedAt`, so its creation at hour 4 places it after j1.
  const plan = { chatId: "c", request: "", proposal: { summary: "", steps: [] }, createdAt: at(4) };
  const { active, ended } = buildAutonomyCommitments({
    ...onlineState(),
    loopRuns: [loop],
    workflowRuns: [{ ...plan, id: "w1", status: "proposed" }],
    dispatchJobs: [
      job("j1", { startedAt: at(1) }),
      job("j2", { startedAt: at(2), status: "done" }),
      job("j3", { startedAt: at(3), status: "interrupted", kind: "loop" }),
    ],
  });
  // A proposed workflow counts as active but has nothing to pause yet.
  expect(active.map(({ id, pausable }) => [id, pausable])).toEqual([
    ["j1", true],
    ["w1", false],
  ]);
  // l1 and j3 both start at hour 3, so the id decides: j3 before l1 going up, and l1 first once
  // the ended ones are reversed. Of the two, only the loop offers a resume.
  expect(ended.map(({ id, resumeFromJobId }) => [id, resumeFromJobId])).toEqual([
    ["l1", "j3"],
    ["j3", null],
    ["j2", null],
  ]);
});

it.each([
  [90, "live", "in 2h"],
  [59.66, "live", "in 1h"],
  [12, "live", "in 12m"],
  [5 * 24 * 60, "live", "in 5d"],
])("tells how long an approval still stands: %d minutes", (minutes, status, label) => {
  // With `now` at 0, the expiry in milliseconds since the epoch is also the time left.
  const grant = { expiresAt: new Date(minutes * 60_000).toISOString() };
  expect([grantStatusLabel(grant, 0), expiryLabel(grant, 0)]).toEqual([status, label]);
  expect(grantStatusLabel({ ...grant, revokedAt: at(1) }, 0)).toBe("revoked");
  expect(grantStatusLabel(grant, minutes * 60_000 + 1)).toBe("expired");
});
