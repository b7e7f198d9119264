/*
 * Pins the clamping of fleet counts and the test for a consent that covers the whole fleet.
 */
import { expect, test } from "vitest";
import { clampFleetCount, FLEET_VENDORS, isGlobalStandingConsent, stepFleet } from "./fleet.ts";

test("a step names every vendor of the fleet and stays within 0 and 3", () => {
  const none = { "claude-code": 0, codex: 0, cursor: 0, opencode: 0, kiro: 0 };
  // 3 + 1 is clamped back to 3, and kiro's 5 comes down to 3 though kiro isn't stepped.
  expect(stepFleet({ codex: 3, kiro: 5 }, "codex", 1)).toEqual({ ...none, codex: 3, kiro: 3 });
  expect(stepFleet({}, "codex", -1)).toEqual(none);
  expect(stepFleet({}, "nobody", 1)).toEqual({ ...none, nobody: 0 });
  expect([2.9, -1, 7, Number.NaN, Number.POSITIVE_INFINITY].map(clampFleetCount)).toEqual([2, 0, 3, 0, 0]);
});

test("a consent is global when it covers the whole fleet", () => {
  expect(isGlobalStandingConsent([...FLEET_VENDORS, "more"].reverse())).toBe(true);
  expect(isGlobalStandingConsent(FLEET_VENDORS.slice(1))).toBe(false);
});
