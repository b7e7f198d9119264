/*
 * Checks the pure helpers behind an option list: stepping over disabled entries, searching by
 * typed letters and placing the list. Times and window heights are passed in as numbers, so
 * neither a clock nor a DOM is needed.
 */
import { describe, expect, it } from "vitest";
import { enabledIndices, placeList, stepFrom, typeAhead } from "./option-list.ts";

const options = [
  { value: "claude-code", label: "Claude Code" },
  { value: "codex", label: "Codex" },
  { value: "cursor", label: "Cursor", disabled: true },
  { value: "cloud", label: "Cloud" },
];

it("moves among the enabled options, around both ends", () => {
  const enabled = enabledIndices(options);
  expect(enabled).toEqual([0, 1, 3]);
  expect(stepFrom(enabled, 1, 1, 0)).toBe(3);
  expect(stepFrom(enabled, 3, 1, 0)).toBe(0);
  expect(stepFrom(enabled, 0, -1, 0)).toBe(3);
  // With -1 as the current index, the step lands on the fallback given last.
  expect(stepFrom(enabled, -1, -1, 3)).toBe(3);
  expect(stepFrom([], -1, 1, undefined)).toBeUndefined();
});

it("searches by letters typed together; a late letter starts anew", () => {
  const c = typeAhead(options, { text: "", at: 0 }, "c", 10_000);
  expect(c.match).toBe(0);
  // The 700 ms gap still joins the letters to "co", while the 1300 ms gap below starts over.
  const co = typeAhead(options, c.typed, "O", 10_700);
  expect(co.match).toBe(1);
  expect(typeAhead(options, co.typed, "c", 12_000).match).toBe(0);
  expect(typeAhead(options, co.typed, "z", 10_800).match).toBeUndefined();
});

describe("the list", () => {
  const trigger = (top: number) => ({ top, bottom: top + 30, left: 40, width: 120 });

  it("opens below, and above where the room is short and there is more above", () => {
    expect(placeList(trigger(100), 800)).toMatchObject({ top: 134, left: 40, minWidth: 120 });
    // Measured from the window's lower edge: 800 - 700 + 4 = 104.
    expect(placeList(trigger(700), 800)).toMatchObject({ bottom: 104 });
    // There are 100 pixels on either side here, and a tie stays below.
    expect(placeList(trigger(100), 230)).toMatchObject({ top: 134 });
  });
});
