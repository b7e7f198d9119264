/*
 * Gives detectStuckPattern five or fewer outcomes and compares the sentence or null that comes
 * back.
 */
import { expect, test } from "vitest";
import { detectStuckPattern } from "./stuck-pattern.ts";

const steps = (...contents: string[]) => contents.map((content) => ({ kind: "activity" as const, content }));
const failures = Array<string>(5).fill("Bash failed");

test.each([
  ["the same failure again and again", failures, "the same step went wrong 5 times in a row: Bash failed."],
  ["a failure among others", ["Bash failed", ...failures.slice(2), "Read failed"], null],
  ["waiting", Array<string>(5).fill("mcp__zova__dispatch_status completed"), null],
  ["a short chat", ["Bash failed"], null],
])("%s", (_, contents, reason) => {
  // The started line before each outcome has to be passed over, or five equal failures would not
  // stand in a row.
  expect(detectStuckPattern(steps(...contents.flatMap((content) => ["Bash started", content])))).toBe(reason);
});
