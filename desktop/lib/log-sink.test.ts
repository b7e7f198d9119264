/*
 * Checks the log sink against real files in a temporary folder: rotation by size, private file
 * modes, and a tee that works even when the file can't be written. Each test waits for the stream
 * to finish before it looks at the disk.
 */
import { chmodSync, existsSync, mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { finished } from "node:stream/promises";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createLogSink, logMaxBytesFromEnv, rotatedPath } from "./log-sink.ts";

let directory: string;
let file: string;
beforeEach(() => {
  directory = mkdtempSync(join(tmpdir(), "zova-log-"));
  // The `logs` folder doesn't exist yet, so the sink has to create it.
  file = join(directory, "logs", "some.log");
});
afterEach(() => rmSync(directory, { recursive: true, force: true }));

test("the write that fills the log ends it, and only one older generation stays", async () => {
  // The limit of 1 is raised to 65,536 bytes. The second write reaches 80,000 and rotates the log,
  // the fourth does so again and replaces the first generation, and "e" starts a new file.
  const sink = createLogSink({ file, maxBytes: 1 });
  for (const letter of ["a", "b", "c", "d"]) sink.write(letter.repeat(40_000));
  sink.write("e");
  sink.end();
  await finished(sink);
  expect(statSync(rotatedPath(file)).size).toBe(80_000);
  expect(statSync(file).size).toBe(1);
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test("an older log becomes private and keeps its text", async () => {
  file = join(directory, "old.log");
  writeFileSync(file, "before ");
  chmodSync(file, 0o644);
  const sink = createLogSink({ file });
  sink.end("after");
  await finished(sink);
  // Seven bytes from before and five new ones.
  expect(statSync(file).size).toBe(12);
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test("the tee gets whole characters, also when the log can't be written", async () => {
  const texts: string[] = [];
  writeFileSync(join(directory, "logs"), "a file where the directory should be");
  const sink = createLogSink({ file, tee: (text) => texts.push(text) });
  const bytes = Buffer.from("…");
  // The character takes three bytes in UTF-8, so the decoder must hold the first back until the
  // rest arrives.
  sink.write(bytes.subarray(0, 1));
  sink.end(bytes.subarray(1));
  await finished(sink);
  expect(texts.join("")).toBe("…");
  expect(existsSync(file)).toBe(false);
  sink.write("a late word never throws");
});

// Parsing skips leading space and stops at the first non-digit, so " 2048kB" gives 2048. The
// minimum size isn't applied here but in the sink.
test.each([
  [undefined, 16_777_216],
  ["", 16_777_216],
  ["many", 16_777_216],
  ["-5", 16_777_216],
  ["0", Number.MAX_SAFE_INTEGER],
  [" 2048kB", 2048],
])("ZOVA_LOG_MAX_BYTES %j gives %d", (value, bytes) => {
  expect(logMaxBytesFromEnv({ ZOVA_LOG_MAX_BYTES: value })).toBe(bytes);
});
