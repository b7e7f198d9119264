/*
 * Checks which entries of a preset list survive normalizing, and how stock presets change with the
 * crew's vendor.
 */
import { expect, test } from "vitest";
import {
  alignStockPresetsToVendor,
  DEFAULT_DESKTOP_PRESETS,
  defaultPresetsForVendor,
  normalizeDesktopPresets,
} from "./presets.ts";

/**
 * A valid preset under an id that no stock preset has, so it counts as the operator's own.
 */
const preset = { ...DEFAULT_DESKTOP_PRESETS[0]!, id: "fast" };

test("a list keeps its valid presets, the first of each id, out of the first twelve", () => {
  expect(normalizeDesktopPresets(undefined)).toEqual(DEFAULT_DESKTOP_PRESETS);
  expect(normalizeDesktopPresets(null)).toEqual([]);
  expect(
    normalizeDesktopPresets([
      { ...preset, name: "" },
      { ...preset, name: " A " },
      { ...preset, name: "B" },
    ]),
  ).toEqual([{ ...preset, name: "A" }]);
  // The empty object takes one of the twelve places before it is dropped, which leaves 11.
  const many = Array.from({ length: 14 }, (_, index) => ({ ...preset, id: `p${index}` }));
  expect(normalizeDesktopPresets([{}, ...many])).toHaveLength(11);
});

// Each row breaks one rule; the name is one character over its limit of 40.
test.each([
  { vendor: "cursor" },
  { effort: "xhigh" },
  { permission: "yolo" },
  { name: "n".repeat(41) },
  { model: "-m" },
  { id: "A" },
])("%j is no preset", (member) => expect(normalizeDesktopPresets([{ ...preset, ...member }])).toEqual([]));

test("stock presets follow the crew's vendor", () => {
  const codex = defaultPresetsForVendor("codex");
  const quick = DEFAULT_DESKTOP_PRESETS[2]!;
  // A list of stock presets alone becomes the full set of three, even from one.
  expect(alignStockPresetsToVendor([quick], "codex")).toEqual(codex);
  // One preset of the operator's own keeps the list at its length.
  expect(alignStockPresetsToVendor([quick, preset], "codex")).toEqual([codex[2], preset]);
  expect(alignStockPresetsToVendor([], "codex")).toEqual([]);
});
