/*
 * Checks the shared field forms, structured text and commit matching at the edges where they turn
 * from accepting to refusing. Where a schema words its own refusals, the tests compare the
 * complete list of messages, so an additional or missing issue fails as well; elsewhere only
 * success or the parsed value counts.
 */
import { describe, expect, test } from "vitest";
import { z } from "zod";
import { structuredText } from "./dangerous-text.ts";
import {
  ByteBoundedSummary,
  boundedList,
  OffsetTimestamp,
  typedId,
  UtcTimestamp,
  uniqueBoundedArray,
  uniqueNames,
} from "./forms.ts";
import { gitCommitsMatch } from "./git-commits.ts";

/**
 * Gives the messages in the order in which the checks ran, and an empty list when the value
 * passes.
 */
function messages(schema: z.ZodType, value: unknown): string[] {
  return schema.safeParse(value).error?.issues.map((issue) => issue.message) ?? [];
}

// 2024 is a leap year and 2023 is not, so only the first 29 February exists. Nine fraction digits
// are accepted; it is the +02:00 that UtcTimestamp refuses.
test.each<[string, boolean, boolean]>([
  ["2024-02-29T23:59Z", true, true],
  ["2023-02-29T10:00:00Z", false, false],
  ["2024-01-01T10:00:00.123456789+02:00", true, false],
  ["2024-01-01T10:00:00+0200", false, false],
  ["2024-01-01T24:00:00Z", false, false],
  ["2024-01-01T10:00:00", false, false],
])("time %s: with offset %s, in UTC %s", (time, withOffset, utc) => {
  expect([OffsetTimestamp.safeParse(time).success, UtcTimestamp.safeParse(time).success]).toEqual([withOffset, utc]);
});

describe("typed ids", () => {
  const alphabet = "tenant id must use the bounded identifier alphabet";
  const credential = "tenant id may not contain a credential-shaped substring";
  // A failed check doesn't stop the later ones, so "t1 " collects two messages. "my-bearer" is
  // caught because the word ends the text, while the "s" in "bearers" is neither a separator nor
  // the end.
  test.each<[string, string[]]>([
    ["t-1.a:b@c_d", []],
    ["t1 ", [alphabet, "tenant id may not have edge whitespace"]],
    ["-t", [alphabet]],
    ["t\u0001", [alphabet, "tenant id may not contain control characters"]],
    ["see+http://x", [alphabet, credential]],
    ["my-bearer", [credential]],
    ["apikey-1", [credential]],
    ["bearers", []],
  ])("%j", (id, refusals) => {
    expect(messages(typedId("tenant id"), id)).toEqual(refusals);
  });

  // Only the length is wrong here, yet the patterns still run over the whole text. A long run of
  // letters would expose a scheme search that rescans from each position.
  test("a very long text is refused at once", () => {
    const start = performance.now();
    expect(messages(typedId("tenant id"), "a".repeat(2_000_000))).toHaveLength(1);
    expect(performance.now() - start).toBeLessThan(2_000);
  });
});

test("lists say when they repeat or hide something", () => {
  const list = boundedList(z.string(), 2);
  expect(messages(list, { items: ["a"], total: 3, truncated: true })).toEqual([]);
  // One item against a total of 0 breaks both rules: 0 < 1, and since 0 > 1 is false, truncated
  // would have to be false.
  expect(messages(list, { items: ["a"], total: 0, truncated: true })).toEqual([
    "total cannot be smaller than the listed items",
    "truncated must equal total > items.length",
  ]);
  expect(messages(uniqueBoundedArray(z.string(), 4), ["a", "b", "a"])).toEqual(["values must be unique"]);
  const names = z.array(z.string()).superRefine((values, context) => uniqueNames(values, context, "tool"));
  expect(messages(names, ["a", "a", "b", "a"])).toEqual(["duplicate tool", "duplicate tool"]);
});

// "漢" takes three bytes, so 667 of them make 2001, one too many, although the text has far fewer
// than 2000 characters.
test("a summary is bounded in bytes", () => {
  expect(["", "x".repeat(2000), "漢".repeat(667)].map((text) => ByteBoundedSummary.safeParse(text).success)).toEqual([
    false,
    true,
    false,
  ]);
});

// Trimming would remove the leading line feed, but the check sees it first. A carriage return is
// refused even in multi-line text.
test("structured text is checked before it is trimmed", () => {
  expect(structuredText(1).parse(" x ")).toBe("x");
  expect(structuredText(9).safeParse("\nx").success).toBe(false);
  expect(structuredText(9, true).parse("\nx\ty")).toBe("x\ty");
  expect(structuredText(9, true).safeParse("x\ry").success).toBe(false);
});

// Seven characters are the least that may abbreviate an id. Without that floor an empty text would
// match everything, being a prefix of any other.
test.each<[string | null, string, boolean]>([
  ["abcdef", "abcdef0123", false],
  ["abcdef0", "abcdef0123", true],
  ["abcdef0123", "abcdef0", true],
  ["abcdef0123", "abcdef0124", false],
  ["", "", false],
  [null, "abcdef0123", false],
])("commits %s and %s match: %s", (a, b, match) => {
  expect(gitCommitsMatch(a, b)).toBe(match);
});
