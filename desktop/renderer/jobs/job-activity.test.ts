import { expect, test } from "vitest";
import { jobActivity } from "./job-activity.ts";

test.each([
  ["Bash started", "Running a shell command"],
  ["Read started", "Reading a file"],
  ["mcp__zova__dispatch_status started", "Crew · dispatch_status"],
  ["mcp__zova__ship denied", "Governance · ship denied"],
  ["Reading the tests", "Reading the tests"],
  [null, ""],
])("%j reads %j", (currentActivity, text) => {
  expect(jobActivity({ currentActivity })).toBe(text);
});
