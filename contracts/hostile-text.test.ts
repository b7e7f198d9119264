/*
 * Feeds hostile, very long and very deeply nested values to the contracts' schemas. For each
 * sample record, every text in turn is replaced, and a text that its guard forbids must not pass
 * the schema. A second sweep imports the contract modules and tries the same texts on each string
 * schema that it can reach, looking only for crashes and hangs.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { z } from "zod";
import { carriesDangerous } from "./base/dangerous-text.ts";
import { hasControlCharacter } from "./base/forms.ts";
import { HostileTextCorpus } from "./base/hostile-text.ts";
import { sampleRecords, type TextGuard } from "./sample-records.ts";
import { withValueAt } from "./sample-refusals.ts";

type Path = readonly string[];

/**
 * Array places become keys as well: { a: ["x"] } gives [["a", "0"]]. Other values, such as numbers
 * and null, give no path.
 */
function textPaths(value: unknown, path: Path = []): Path[] {
  if (typeof value === "string") return [path];
  if (typeof value !== "object" || value === null) return [];
  return Object.entries(value).flatMap(([key, member]) => textPaths(member, [...path, key]));
}

function nested(depth: number): unknown {
  let value: unknown = "bottom";
  // Objects and arrays alternate: a depth of 3 gives { value: [{ value: "bottom" }] }. A loop
  // builds it, as recursion to a depth of 100,000 could exhaust the stack.
  for (let i = 0; i < depth; i++) value = i % 2 ? [value] : { value };
  return value;
}

const refusedBy: Record<TextGuard, (text: string) => boolean> = {
  line: (text) => carriesDangerous(text),
  body: (text) => carriesDangerous(text, "\n\t"),
  controls: hasControlCharacter,
};

/** Long runs of one piece, on which a careless pattern takes the square of their length. */
const longTexts = ["a", " ", "/", "\\", ".", "-", "0", "=x", "a/", "api", "key: ", "\n"].map((piece) =>
  piece.repeat(50_000),
);
const texts = [...HostileTextCorpus.map(({ text }) => text), "lone \ud800 surrogate", ...longTexts];
const deep = nested(100_000);

// To put a record's texts under test, add it to the sample records.
describe.each(Object.entries(sampleRecords))("%s", (_, { schema, record, guards }) => {
  test("the sample is valid", () => {
    expect(schema.safeParse(record).error).toBeUndefined();
  });

  test("hostile text is refused where it must be, and nowhere a crash or a hang", () => {
    const admitted = textPaths(record).flatMap((path) => {
      const place = path.join(".");
      const guard = guards[place];
      const passes = (value: unknown) => schema.safeParse(withValueAt(record, path, value)).success;
      // The result doesn't matter here; the call fails the test if the parse throws.
      passes(deep);
      // A text without a guard is still parsed, but never reported as wrongly admitted.
      return texts
        .filter((text) => passes(text) && guard && refusedBy[guard](text))
        .map((text) => `${place}: ${text.slice(0, 80)}`);
    });
    expect(admitted).toEqual([]);
  });

  // A misspelt place in the guards would otherwise go unnoticed, as its text would count as
  // unguarded.
  test("every guard names a text of the sample", () => {
    const paths = textPaths(record).map((path) => path.join("."));
    expect(paths).toEqual(expect.arrayContaining(Object.keys(guards)));
  });
});

/** The text fields of every schema that the value is or holds. */
function textFieldsIn(value: unknown, seen = new Set<unknown>()): z.ZodType[] {
  // The set of visited objects ends the walk on schemas that refer back to themselves, and keeps
  // shared ones from being listed twice.
  if (typeof value !== "object" || value === null || seen.has(value)) return [];
  seen.add(value);
  const isSchema = value instanceof z.ZodType;
  const fields = Object.values(isSchema ? value.def : value).flatMap((part) => textFieldsIn(part, seen));
  return isSchema && value.type === "string" ? [value, ...fields] : fields;
}

/**
 * Takes modules exactly one folder down. The name pattern allows no further dot, so test files
 * aren't imported.
 */
const contracts = readdirSync(import.meta.dirname, { recursive: true, encoding: "utf8" })
  .filter((file) => /^(?!dist|node_modules)[a-z0-9]+\/[a-z0-9-]+\.ts$/.test(file))
  .map((file) => import(join(import.meta.dirname, file)));
const textFields = textFieldsIn(await Promise.all(contracts));

test("no text field of any contract crashes or hangs", () => {
  // Without this, a walk that found no fields would let the test pass with nothing tried.
  expect(textFields.length).toBeGreaterThan(0);
  for (const field of textFields) for (const text of texts) field.safeParse(text);
});
