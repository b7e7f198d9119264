/*
 * Pins how loosely counts are read: JavaScript's number rules apply, so "1e2" is 100 and a space
 * is 0, while a repeated key keeps its last value and non-finite numbers are dropped.
 */
import { expect, test } from "vitest";
import { parseCanonicalCounts } from "./counts.ts";

test.each<[string, [string, number][]]>([
  [
    "claude-code=2,codex=1",
    [
      ["claude-code", 2],
      ["codex", 1],
    ],
  ],
  [",codex,=3,kiro=,cursor=many,codex=1", [["codex", 1]]],
  ["codex=1,codex=2=3", [["codex", 2]]],
  [
    "a=-1,b=1.5,c=1e2,d=0x10, a= ,__proto__=4",
    [
      ["a", -1],
      ["b", 1.5],
      ["c", 100],
      ["d", 16],
      [" a", 0],
      ["__proto__", 4],
    ],
  ],
  ["a=Infinity,b=1e999,c=-0x10", []],
  ["", []],
])("%j", (text, counts) => {
  expect([...parseCanonicalCounts(text)]).toEqual(counts);
});
