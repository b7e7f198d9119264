/*
 * Pins the state, chip and advice that a lane shows for given readiness facts, the wording of a
 * usage limit's reset time, and the age of the last check. The limit tests pass in a fixed time,
 * so the date they run on doesn't matter.
 */
import { describe, expect, it } from "vitest";
import { readiness } from "../testing/desktop-fixtures.ts";
import { buildLaneStatus, buildLaneStatuses, freshnessLabel } from "./lane-status.ts";
import { describeLaneQuota } from "./vendor-quota.ts";

/**
 * With no fields the lane is expected to be ready, so each case names only what differs from that.
 */
const lane = (fields = {}) => buildLaneStatus({ vendor: "codex", readiness: readiness("codex", fields) });
const observedAt = "2026-05-04T09:00:00Z";
const signedOut = { authenticated: false, authState: "signed-out" };

describe("a vendor's lane", () => {
  // Several cases fix the precedence: an exhausted quota beats an API key, a limited one leaves
  // the lane ready, and a missing install beats being signed out.
  it.each([
    [{}, "ready", "ready"],
    [{ credentialMethod: "api-key" as const }, "ready-byok", "ready · BYOK"],
    [{ quota: { state: "limited" as const, observedAt } }, "ready", "ready"],
    [
      { credentialMethod: "api-key" as const, quota: { state: "exhausted" as const, observedAt } },
      "exhausted",
      "Exhausted · reset unknown",
    ],
    [signedOut, "signed-out", "signed out"],
    [{ authenticated: null, authState: "unknown" }, "unknown", "check failed"],
    [{ ...signedOut, installed: false }, "missing", "not installed"],
  ])("with %o is %s", (fields, state, chip) => expect(lane(fields)).toMatchObject({ state, chip }));

  it("tells what to do about it", () => {
    expect(lane().action).toBeNull();
    expect(lane({ ...signedOut, fixHint: "codex login" }).action).toBe("codex login");
    expect(lane(signedOut).action).toBe("Finish Codex setup in its own CLI, then re-check.");
  });

  // Without rows, a probing meta means checking rather than unchecked, and neither lane may ask
  // for attention yet.
  it("needs nothing while the first check runs", () => {
    const meta = { state: "probing", checkedAt: null, ageMs: null, error: null } as const;
    const lanes = buildLaneStatuses({ vendors: ["codex", "kiro"], readiness: null, meta });
    expect(lanes.map(({ state, needsAttention }) => [state, needsAttention])).toEqual([
      ["checking", false],
      ["checking", false],
    ]);
  });
});

describe("a usage limit", () => {
  // The cases below count from this noon: 17:05 the same day shows only the time, another day adds
  // the date, another year the year too, and 11:00 has already passed.
  const now = new Date("2026-05-04T12:00:00Z");
  const chip = (resetsAt?: string, timeZone = "UTC") =>
    describeLaneQuota({ state: "exhausted", kind: "usage_limit", observedAt, resetsAt }, { now, timeZone }).chip;

  it.each([
    ["2026-05-04T17:05:00Z", "Exhausted · resets 17:05"],
    ["2026-05-09T17:05:00Z", "Exhausted · resets May 9 17:05"],
    ["2027-01-02T07:05:00Z", "Exhausted · resets Jan 2, 2027 07:05"],
    ["2026-05-04T11:00:00Z", "Exhausted · reset time passed"],
    [undefined, "Exhausted · reset unknown"],
  ])("until %s reads %s", (resetsAt, text) => expect(chip(resetsAt)).toBe(text));

  it("quotes a time that can't be read, cut short", () => {
    const quota = { state: "exhausted", kind: "billing", observedAt, resetsAt: "x".repeat(60) } as const;
    expect(describeLaneQuota(quota, { now }).sentence).toContain(`Billing limit reached. ZOVA could not read`);
    // Sixty characters are cut to 40 plus an ellipsis.
    expect(describeLaneQuota(quota, { now }).sentence).toContain(`("${"x".repeat(40)}…")`);
  });

  it("is given in the local zone where the named one doesn't exist", () => {
    // The hour is left open, as it depends on the zone of the machine.
    expect(chip("2026-05-04T17:05:00Z", "Mars/Base")).toMatch(/resets .*\d\d:05/);
  });
});

// The ages sit on both sides of the edges: 4,999 ms floors to 4 seconds, and 3,599,999 ms to 59
// minutes.
it.each([
  [4_999, "Checked just now"],
  [5_000, "Checked 5s ago"],
  [3_599_999, "Checked 59m ago"],
  [3_600_000, "Checked 1h ago"],
])("a report %d ms old reads %s", (ageMs, text) => {
  expect(freshnessLabel({ state: "fresh", checkedAt: null, ageMs, error: null })).toBe(text);
});
