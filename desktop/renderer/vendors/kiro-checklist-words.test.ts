/*
 * Pins the wording of the checklist summary and the rule for picking a copyable command out of a
 * fix.
 */
import type { KiroChecklistStep } from "@zova/contracts/vendors/kiro-checklist";
import { expect, test } from "vitest";
import { kiroChecklistSummary, kiroFixCommand } from "./kiro-checklist-words.ts";

test("sums up what is left to do", () => {
  // Builds a checklist from status and blocking pairs alone, since the summary's wording depends
  // on nothing else.
  const summaryOf = (...steps: [KiroChecklistStep["status"], boolean][]) =>
    kiroChecklistSummary({
      ready: false,
      steps: steps.map(([status, blocking]) => ({ id: "", title: "", detail: "", status, blocking })),
    });
  expect(summaryOf(["fail", true], ["fail", true], ["warn", false])).toMatch(/^2 things to fix/);
  expect(summaryOf(["fail", false], ["warn", false])).toBe("Kiro is ready for ZOVA (1 note above).");
  expect(summaryOf(["ok", true])).toBe("Kiro is ready for ZOVA.");
});

// The last row has neither backticks nor a listed command at its start, so there is nothing to
// copy.
test.each([
  ["sign into Kiro first: `kiro-cli login`, or export a key", "kiro-cli login"],
  ["Sign in: kiro-cli login", "kiro-cli login"],
  ["mv a b", "mv a b"],
  ["Give Kiro a seat in the crew panel.", undefined],
])("%s", (fix, command) => expect(kiroFixCommand(fix)).toBe(command));
