/*
 * Pins how the status and result text of an ended job are read: an interrupt is uncertain even
 * without a result, and the budget marker counts only at the start of the text.
 */
import { expect, it } from "vitest";
import { isPreLaunchInterrupt, isUncertainTerminalOutcome, withoutBudgetMarker } from "./terminal-outcome.ts";

it.each([
  [{ status: "interrupted", result: null }, true],
  [{ status: "failed", result: "[zova:budget-exhausted] late" }, true],
  [{ status: "done", result: "It ended with [zova:budget-exhausted]" }, false],
])("of %j nobody knows how far it got: %s", (job, isUncertain) => {
  expect(isUncertainTerminalOutcome(job)).toBe(isUncertain);
});

// Pre-launch sentences are matched whole, so one added full stop is enough to miss.
it("reads its own words only", () => {
  expect(withoutBudgetMarker("[zova:budget-exhausted]  pool spent")).toBe("pool spent");
  expect(withoutBudgetMarker(null)).toBeNull();
  expect(isPreLaunchInterrupt("runner authority was lost before vendor launch")).toBe(true);
  expect(isPreLaunchInterrupt("runner authority was lost before vendor launch.")).toBe(false);
});
