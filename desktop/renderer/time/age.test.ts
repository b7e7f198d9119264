/*
 * Checks that ages round down and that future or unreadable times count as now, against a clock
 * fixed at 1e12 milliseconds.
 */
import { expect, it } from "vitest";
import { clockTime, formatAge } from "./age.tsx";

it.each([
  [30, "now"],
  [-90, "now"],
  [59 * 60, "59m"],
  [60 * 60, "1h"],
  [49 * 3600, "2d"],
])("%i seconds are %s", (seconds, age) => {
  expect(formatAge(new Date(1e12 - seconds * 1000).toISOString(), 1e12)).toBe(age);
});

it("reads no time into what is none", () => {
  expect(formatAge("soon", 1e12)).toBe("now");
  expect(clockTime("soon")).toBeNull();
});
