/*
 * Runs the log helpers on real files inside a temporary directory that each test gets anew and
 * loses afterwards. The first tests open the log through paths in various states, the last one
 * feeds the open descriptor to the rotation twice.
 */
import {
  closeSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openPrivateLog, rotatePrivateLog } from "./private-log.ts";

let directory: string;
let log: string;

beforeEach(() => {
  // openPrivateLog refuses a directory whose real path differs from the given one, so a temporary
  // directory reached through a link has to be resolved first.
  directory = realpathSync(mkdtempSync(join(tmpdir(), "zova-log-")));
  log = join(directory, "logs", "brain.log");
});
afterEach(() => rmSync(directory, { recursive: true, force: true }));

test("makes a log that only its user can read", () => {
  closeSync(openPrivateLog(log));
  expect(statSync(log).mode & 0o777).toBe(0o600);
  expect(statSync(join(directory, "logs")).mode & 0o777).toBe(0o700);
});

test.each([
  ["a linked directory", () => symlinkSync(directory, join(directory, "logs"))],
  ["a linked file", () => symlinkSync(join(directory, "elsewhere"), log)],
  [
    "a file with a second name",
    () => {
      writeFileSync(log, "");
      linkSync(log, join(directory, "second"));
    },
  ],
])("refuses %s", (name, prepare) => {
  // In the first case "logs" itself becomes the link, and symlinkSync fails on a name that exists.
  if (name !== "a linked directory") mkdirSync(join(directory, "logs"));
  prepare();
  expect(() => openPrivateLog(log)).toThrow("runtime_log_unavailable");
});

test("moves the newest bytes of a log that outgrew its limit aside", () => {
  const descriptor = openPrivateLog(log);
  writeFileSync(log, `${"x".repeat(100_000)}newest`);
  // 100,006 bytes fit into 200,000, so nothing moves. With 70,000 the copy starts at byte 30,006
  // and keeps 69,994 times "x" plus the 6 bytes of "newest".
  rotatePrivateLog(log, descriptor, 200_000);
  expect(statSync(log).size).toBe(100_006);
  rotatePrivateLog(log, descriptor, 70_000);
  closeSync(descriptor);
  expect(statSync(log).size).toBe(0);
  expect(readFileSync(`${log}.1`, "utf8")).toBe(`${"x".repeat(69_994)}newest`);
});
