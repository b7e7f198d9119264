/*
 * Checks when a saved window place is kept and when the window moves to the main screen.
 */
import type { Bounds, Display } from "@zova/shell/shell";
import { expect, test } from "vitest";
import { reachablePlacement } from "./window-placement.ts";

const bounds = (x: number, y: number, width = 1360, height = 860): Bounds => ({ x, y, width, height });
const laptop: Display = { id: "1", workArea: bounds(0, 30, 1440, 870), primary: true };
const desk: Display = { id: "2", workArea: bounds(1440, 0, 2560, 1440), primary: false };

// On the laptop a lost window of 1360 by 860 is centred: (1440 - 1360) / 2 = 40 and 30 + (870 -
// 860) / 2 = 35. At x 1300 still 140 pixels show, more than the 120 needed, so that place stays.
test.each([
  ["on a screen", bounds(10, 40), [laptop], bounds(10, 40)],
  ["partly outside, still to be dragged", bounds(1300, 100), [laptop], bounds(1300, 100)],
  ["on a second screen", bounds(1500, 10), [laptop, desk], bounds(1500, 10)],
  ["on a screen that is gone", bounds(1500, 10), [laptop], bounds(40, 35)],
  ["its title bar above the screen", bounds(0, -400), [laptop], bounds(40, 35)],
  ["larger than the screen that is left", bounds(1500, 0, 2500, 1400), [laptop], bounds(0, 30, 1440, 870)],
  ["no screen known", bounds(5000, 0), [], bounds(5000, 0)],
])("%s", (_name, placement, displays, expected) => {
  expect(reachablePlacement(placement, displays)).toEqual(expected);
});
