import { describe, expect, test } from "vitest";
import { carriesDangerous } from "./base/dangerous-text.ts";
import { hasControlCharacter } from "./base/forms.ts";
import { HostileTextCorpus } from "./base/hostile-text.ts";
import { sampleRecords, type TextGuard } from "./sample-records.ts";
import { withValueAt } from "./sample-refusals.ts";

type Path = readonly string[];

function textPaths(value: unknown, path: Path = []): Path[] {
  if (typeof value === "string") return [path];
  if (typeof value !== "object" || value === null) return [];
  return Object.entries(value).flatMap(([key, member]) => textPaths(member, [...path, key]));
}

function nested(depth: number): unknown {
  let value: unknown = "bottom";
  for (let i = 0; i < depth; i++) value = i % 2 ? [value] : { value };
  return value;
}

const refusedBy: Record<TextGuard, (text: string) => boolean> = {
  line: (text) => carriesDangerous(text),
  body: (text) => carriesDangerous(text, "\n\t"),
  controls: hasControlCharacter,
};

const corpus = HostileTextCorpus.map(({ text }) => text);
const loneSurrogate = "a\ud800b";
/** Long runs of one piece, on which a careless pattern takes the square of their length. */
const longTexts = ["a", " ", "/", "\\", ".", "-", "0", "=x", "a/", "api", "key: ", "\n"].map((piece) =>
  piece.repeat(100_000),
);
const deep = nested(100_000);

// To put a record's texts under test, add it to the sample records.
describe.each(Object.entries(sampleRecords))("%s", (_, { schema, record, guards }) => {
  test("the sample is valid", () => {
    expect(schema.safeParse(record).error).toBeUndefined();
  });

  test("hostile text is judged, never a crash or a hang", () => {
    for (const path of textPaths(record)) {
      const guard = guards[path.join(".")];
      for (const text of [...corpus, loneSurrogate, ...longTexts]) {
        const { success } = schema.safeParse(withValueAt(record, path, text));
        if (guard && refusedBy[guard](text))
          expect([path.join("."), text, success]).toEqual([path.join("."), text, false]);
      }
      expect([path.join("."), schema.safeParse(withValueAt(record, path, deep)).success]).toEqual([
        path.join("."),
        false,
      ]);
    }
  });

  test("every guard names a text of the sample", () => {
    const paths = textPaths(record).map((path) => path.join("."));
    expect(paths).toEqual(expect.arrayContaining(Object.keys(guards)));
  });
});
