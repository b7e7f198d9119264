/*
 * Checks how an agent's raw activity reads to the operator: tools that started, completed or were
 * denied, free text kept as it is, and null as empty text.
 */
import { expect, test } from "vitest";
import { jobActivity } from "./job-activity.ts";

test.each([
  ["Bash started", "Running a shell command"],
  ["Read started", "Reading a file"],
  ["Bash completed", "Ran a shell command"],
  ["mcp__zova__dispatch started", "Crew · dispatch"],
  ["mcp__zova__dispatch_status started", "Waiting for the crew"],
  ["mcp__zova__ship denied", "Governance · ship denied"],
  ["Reading the tests", "Reading the tests"],
  [null, ""],
])("%j reads %j", (currentActivity, text) => {
  expect(jobActivity({ currentActivity })).toBe(text);
});
