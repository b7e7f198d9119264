/*
 * Checks which command lines count as a person's launch and how an ignored launch is named in
 * print.
 */
import { expect, test } from "vitest";
import { isUserStyleLaunch, launchName } from "./second-launch.ts";

// "-e-x" passes because a dash follows the letter, while "-e1" is an internal option. One refused
// argument is enough, as in "-v --require".
test.each([
  [[], true],
  [["-psn_0_12345"], true],
  [["--new-window", "-v"], true],
  [["-e-x"], true],
  [["--brainy"], true],
  [["file.txt"], false],
  [["--x=/tmp/a.MJS"], false],
  [["--runner"], false],
  [["--zova-brain"], false],
  [["--brain=1"], false],
  [["--eval=1"], false],
  [["-e1"], false],
  [["-p"], false],
  [["-v", "--require"], false],
])("arguments %j bring the window forward: %s", (options, expected) => {
  expect(isUserStyleLaunch(["zova", ...options])).toBe(expected);
});

test.each([
  [["zova"], ""],
  [["zova", "/a/b/run\u0007er.js"], "run?er.js"],
  [["zova", "C:\\x\\y.js"], "y.js"],
])("an ignored launch %j is named %j", (argv, name) => {
  expect(launchName(argv)).toBe(name);
});
