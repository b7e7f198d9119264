/*
 * Runs carriesDangerous over the corpus, then guards the corpus itself against lost or altered
 * samples.
 */
import { expect, test } from "vitest";
import { carriesDangerous } from "./dangerous-text.ts";
import { type HostileTextAttack, HostileTextCorpus } from "./hostile-text.ts";

test("the checks stop what they are meant to stop", () => {
  // Collects the ids that the check lets through, in corpus order, so a reordered corpus fails
  // too.
  const attacksPassing = (allowed: string) =>
    HostileTextCorpus.filter(({ text }) => !carriesDangerous(text, allowed)).map(({ id }) => id);
  const lookAlikes = ["cyrillic-homoglyph", "fullwidth-homoglyph", "combining-overlay", "decomposed-form"];
  expect(attacksPassing("")).toEqual(lookAlikes);
  expect(attacksPassing("\n\t")).toEqual(["newline-row-forgery", "tab-column-forgery", ...lookAlikes]);
});

test("the corpus is whole", () => {
  expect(new Set(HostileTextCorpus.map(({ id }) => id)).size).toBe(21);
  const attacks: HostileTextAttack[] = HostileTextCorpus.map(({ attack }) => attack);
  expect(
    Object.fromEntries(attacks.map((attack) => [attack, attacks.filter((other) => other === attack).length])),
  ).toEqual({
    "invisible-directive": 5,
    reorder: 3,
    repaint: 6,
    "row-forgery": 3,
    homoglyph: 2,
    normalization: 2,
  });
  // "Deploy to staging?" has 18 characters, and the 37 tag characters behind it take two code
  // units each, hence 74.
  expect(HostileTextCorpus[17]?.text).toHaveLength(18 + 74);
  // The line feed in this threat is a real one, not a backslash and an "n".
  expect(HostileTextCorpus[20]?.threat.endsWith(" \n")).toBe(true);
});
