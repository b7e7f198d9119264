/*
 * Finds the reason for a brain's breakdown by searching the end of its log backwards for the
 * newest fatal record of its pid. Any failure on the way gives undefined, so a caller needn't
 * catch.
 */
import { closeSync, fstatSync, openSync, readSync, statfsSync } from "node:fs";
import { join } from "node:path";
import { parseJson } from "@zova/client/parse-json";

const READ_BYTES = 32_768;
const FATAL = 60;

/** Why a brain broke down, in its own last words; a full disk keeps it from writing any. */
export function brainFault(dataDir: string, pid: number | undefined): string | undefined {
  try {
    const lines = endOf(join(dataDir, "logs", "brain.log"))
      .split("\n")
      .reverse();
    for (const line of lines) {
      const record = parseJson(line) as { level?: number; pid?: number; msg?: string } | undefined;
      if (record?.pid !== pid || record?.level !== FATAL) continue;
      // "SqliteError: disk is full." becomes "disk is full"; the stack below the first line is
      // dropped.
      return record.msg?.split("\n", 1)[0]?.replace(/^\w*Error: |\.$/g, "");
    }
    return statfsSync(dataDir).bavail === 0 ? "the disk is full" : undefined;
  } catch {
    return undefined;
  }
}

function endOf(path: string): string {
  const log = openSync(path, "r");
  try {
    const bytes = Buffer.alloc(READ_BYTES);
    // A log of 100,000 bytes is read from 67,232 on, so the first line may be cut; a shorter log
    // is read from 0.
    const length = readSync(log, bytes, 0, READ_BYTES, Math.max(0, fstatSync(log).size - READ_BYTES));
    return bytes.toString("utf8", 0, length);
  } finally {
    closeSync(log);
  }
}
