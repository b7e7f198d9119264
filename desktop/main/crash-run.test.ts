/*
 * Feeds crash times to one crash run and checks which crashes may reload the page.
 */
import { expect, test } from "vitest";
import { createCrashRun } from "./crash-run.ts";

test("two reloads in a run of crashes; a quiet minute begins a new run", () => {
  const crashes = createCrashRun();
  // Gaps count from the previous crash: 89 and 140 are the third and fourth of one run, while 201
  // comes 61 seconds after 140 and starts anew.
  const seconds = [0, 30, 89, 140, 201, 210, 220];
  expect(seconds.map((second) => crashes.mayReload(second * 1000))).toEqual([
    true,
    true,
    false,
    false,
    true,
    true,
    false,
  ]);
  expect(crashes.reloads).toBe(2);
});
