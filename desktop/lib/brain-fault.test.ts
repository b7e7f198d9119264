/*
 * Writes a small brain log with records of two processes and reads the fault of each back by pid.
 * A missing log and a pid without records both have to give undefined.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { brainFault } from "./brain-fault.ts";

test("tells the last fault of that very brain", () => {
  const dataDir = mkdtempSync(join(tmpdir(), "zova-fault-"));
  onTestFinished(() => rmSync(dataDir, { recursive: true }));
  expect(brainFault(dataDir, 1), "no log yet").toBeUndefined();
  const records = [
    { level: 60, pid: 1, msg: "SqliteError: database or disk is full\n    at run" },
    { level: 30, pid: 1, msg: "stopping: a fault" },
    { level: 60, pid: 2, msg: "Error: The data directory was written by a newer ZOVA.\n    at migrate" },
  ];
  mkdirSync(join(dataDir, "logs"));
  // The log ends in a half-written line, which mustn't stop the search for the whole ones before
  // it.
  writeFileSync(join(dataDir, "logs/brain.log"), `${records.map((one) => JSON.stringify(one)).join("\n")}\n{"cut`);
  expect(brainFault(dataDir, 1)).toBe("database or disk is full");
  expect(brainFault(dataDir, 2)).toBe("The data directory was written by a newer ZOVA");
  expect(brainFault(dataDir, 3)).toBeUndefined();
});
