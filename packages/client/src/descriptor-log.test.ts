/*
 * Installs the log on a real file in a temporary directory, prints through both process streams,
 * and reads the file back.
 */
import { mkdtempSync, openSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { installDescriptorLog } from "./descriptor-log.ts";

let directory: string;
const streams = [process.stdout, process.stderr] as const;
/**
 * Installing the log replaces `write` on both streams. The originals are put back after the test,
 * or later output would still go to this file's descriptor.
 */
const writers = streams.map((stream) => stream.write);
beforeEach(() => {
  directory = mkdtempSync(join(tmpdir(), "zova-log-"));
});
afterEach(() => {
  streams.forEach((stream, index) => {
    stream.write = writers[index] as typeof stream.write;
  });
  rmSync(directory, { recursive: true });
});

it("writes behind what is there, and drops the oldest lines of a full file", () => {
  const path = join(directory, "runtime.log");
  writeFileSync(path, "older\n");
  const log = installDescriptorLog(openSync(path, "r+"), 60);
  process.stdout.write("one\n");
  process.stderr.write(Buffer.from("two\n"));
  expect(readFileSync(path, "utf8")).toBe("older\none\ntwo\n");
  // Each line has 8 bytes, so these 20 make 160 and force the 60-byte file to be cut repeatedly.
  for (let line = 10; line < 30; line += 1) process.stdout.write(`line ${line}\n`);
  const text = readFileSync(path, "utf8");
  expect(text.length).toBeLessThanOrEqual(60);
  expect(text).toMatch(/^(line \d\d\n)+$/);
  expect(text.endsWith("line 28\nline 29\n")).toBe(true);
  expect(log.healthy()).toBe(true);
});
