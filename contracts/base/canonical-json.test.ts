/*
 * Pins the exact text that canonicalJson gives and the reason with which canonicalValue refuses a
 * value. The first table runs a value through sorting, composing and printing; the second expects
 * the walk to stop with an error. Results are compared as strings, since comparing objects would
 * overlook the order of members.
 */
import { describe, expect, test } from "vitest";
import { canonicalJson, canonicalValue, compareCodeUnits } from "./canonical-json.ts";

/**
 * U+10000 is stored as the units D800 DC00, so it sorts before U+FFFF although its code point is
 * higher.
 */
const surrogatePairKey = "\u{10000}";
const highPlaneKey = "\uffff";

describe("canonical JSON", () => {
  // Whatever the sort yields, a JavaScript object lists array indices first, in numeric order.
  // "4294967295" is one past the highest index, so it stays among the texts.
  test.each<[string, unknown, string]>([
    ["members are sorted, elements are not", { b: 1, a: [true, null, "x"] }, '{"a":[true,null,"x"],"b":1}'],
    ["absent members go, null ones stay", { a: undefined, b: null }, '{"b":null}'],
    ["values are composed, keys are not", { "e\u0301": "e\u0301" }, '{"e\u0301":"\u00e9"}'],
    [
      "array-index keys come first",
      { b: 1, "10": 1, a: 1, "9": 1, "01": 1, "4294967295": 1, "007": 1 },
      '{"9":1,"10":1,"007":1,"01":1,"4294967295":1,"a":1,"b":1}',
    ],
    [
      "keys sort by code units, not by code points",
      { [highPlaneKey]: 1, [surrogatePairKey]: 2 },
      `{"${surrogatePairKey}":2,"${highPlaneKey}":1}`,
    ],
    [
      "numbers are the shortest that read back",
      [0.1 + 0.2, 1e21, 1e20, 1e-7, 1e-6, -0, Number.NaN, Number.POSITIVE_INFINITY],
      "[0.30000000000000004,1e+21,100000000000000000000,1e-7,0.000001,0,null,null]",
    ],
    ["texts are escaped", '"\\/\b\t\n\f\r\u0001\u007f\ud800', '"\\"\\\\/\\b\\t\\n\\f\\r\\u0001\u007f\\ud800"'],
    ["a member named __proto__ takes part", JSON.parse('{"__proto__":{"a":1}}'), '{"__proto__":{"a":1}}'],
    ["records without a prototype count", Object.create(null), "{}"],
  ])("%s", (_, value, text) => {
    expect(canonicalJson(value)).toBe(text);
  });

  // An undefined element or a hole is refused, whereas an undefined member is dropped. In the last
  // row keys are sorted before their values are visited, so the symbol under "a" is met before the
  // bigint under "b".
  test.each<[unknown, string]>([
    [undefined, "undefined"],
    [[undefined], "undefined"],
    [new Array(1), "undefined"],
    [{ a: () => 1 }, "function"],
    [Symbol("a"), "symbol"],
    [{ a: [1n] }, "bigint"],
    [{ a: new Date(0) }, "non_plain_object"],
    [new Map(), "non_plain_object"],
    [new (class Seat {})(), "non_plain_object"],
    [{ b: 1n, a: Symbol("first by key") }, "symbol"],
  ])("%o is refused as %s", (value, reason) => {
    expect(() => canonicalValue(value)).toThrow(expect.objectContaining({ name: "CanonicalJsonError", reason }));
  });

  test("code units decide the order", () => {
    expect(
      ["Z:a", "ab:abc", "b:a", "a:a"].map((pair) => compareCodeUnits(...(pair.split(":") as [string, string]))),
    ).toEqual([-1, -1, 1, 0]);
  });
});
