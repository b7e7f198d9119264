/*
 * Pins exact names and hashes, so that a change to the word lists, their order or the hash can
 * show up, and checks what launch samples are refused for.
 */
import { expect, test } from "vitest";
import { refusalsOf } from "../sample-refusals.ts";
import { fnv1a, sessionSlug } from "./slug.ts";

// For "abc", 440920331 % 48 is 11, crisp; the quotient 9185840 % 48 is 32, oxbow.
test.each<[string | null, string]>([
  ["abc", "crisp-oxbow-abc"],
  ["", "unnamed-0000"],
  [null, "unnamed-0000"],
])("%j is called %s", (id, name) => {
  expect(sessionSlug(id)).toBe(name);
});

// "--" is not empty, so it is still hashed; only its fragment falls back to 0000.
test.each([
  ["-A-9-", "a9"],
  ["JOB-WXYZ", "wxyz"],
  ["--", "0000"],
])("the name of %s ends in %s", (id, end) => {
  expect(sessionSlug(id).split("-").at(-1)).toBe(end);
});

test("hashes are unsigned and of code units", () => {
  expect(fnv1a("abc")).toBe(440920331);
  // The loop does not run for an empty text, so the starting value comes back.
  expect(fnv1a("")).toBe(2166136261);
});

test.each<[string, Record<string, unknown>, string[]]>([
  ["SessionLaunchFingerprint", { mcpBindings: [] }, ["mcpBindings: too_small"]],
  ["SessionLaunchFingerprint", { mcpBindings: Array(129).fill("zova") }, ["mcpBindings: too_big"]],
  ["SessionLaunchFingerprint", { model: "  " }, ["model: too_small"]],
  ["WarmPoolClaim", { generation: 1 }, ["generation: too_small"]],
])("%s with %j", (name, changes, refusals) => {
  expect(refusalsOf(name, changes)).toEqual(refusals);
});
