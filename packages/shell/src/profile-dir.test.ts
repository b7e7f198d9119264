/*
 * Checks that a Chromium outside the snap folder keeps the given profile folder, and that one
 * inside gets a folder depending on the given path.
 */
import { expect, test } from "vitest";
import { profileDirFor } from "./profile-dir.ts";

const HOME = "/home/ada";
const OWN = "/home/ada/.zova/chromium";

test("the profile lies where Chromium may write", () => {
  expect(profileDirFor("/usr/bin/chromium", OWN, HOME)).toBe(OWN);
  const inSnap = profileDirFor("/snap/bin/chromium", OWN, HOME);
  expect(inSnap).toMatch(/^\/home\/ada\/snap\/chromium\/common\/zova\/\w+$/);
  expect(profileDirFor("/snap/bin/chromium", "/data/chromium", HOME)).not.toBe(inSnap);
});
