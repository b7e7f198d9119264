import {
  chmodSync,
  closeSync,
  fsyncSync,
  lstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { isPlainObject } from "@zova/contracts/base/canonical-json";
import { parseJson } from "./parse-json.ts";

const LOCK_WAIT_MS = 250;
const LOCK_RETRY_MS = 5;

export type SettingsFields = Record<string, unknown>;

type SettingsFile =
  { health: "ok"; fields: SettingsFields } | { health: "absent" | "unreadable" | "malformed"; fields?: undefined };

export const settingsPath = (dataDir: string) => join(dataDir, "settings.json");

/** A directory stands here while a writer commits. Whoever finds one that stays must ask the person, never remove it. */
export const settingsLockPath = (dataDir: string) => join(dataDir, "settings.json.write-lock");

export function readSettingsFile(dataDir: string): SettingsFile {
  const path = settingsPath(dataDir);
  let text: string;
  try {
    text = readFileSync(path, "utf8");
  } catch {
    // A link to nothing is something that a person put there.
    return { health: entryExists(path) ? "unreadable" : "absent" };
  }
  const fields = parsedRecord(text);
  return fields ? { health: "ok", fields } : { health: "malformed" };
}

/**
 * Changes the settings while no other writer does. The change gets the members that the file holds now and answers
 * those that it shall hold; a member of value undefined is dropped. The file is replaced whole or stays as it was.
 */
export function changeSettingsFile(
  dataDir: string,
  change: (fields: SettingsFields) => SettingsFields,
): SettingsFields {
  return withSettingsLock(dataDir, () => {
    const { health, fields = {} } = readSettingsFile(dataDir);
    if (health === "unreadable" || health === "malformed") {
      throw new Error(`${settingsPath(dataDir)} is ${health}. Repair it in Settings first; nothing was saved.`);
    }
    const changed = change(fields);
    replaceFile(dataDir, changed);
    return changed;
  });
}

/** Puts fresh settings in the place of a damaged file, whose bytes stay beside it. Answers where. */
export function replaceDamagedSettingsFile(dataDir: string, fields: SettingsFields): string {
  return withSettingsLock(dataDir, () => {
    const path = settingsPath(dataDir);
    const backupPath = `${path}.corrupt-${new Date().toISOString().replaceAll(/[:.]/g, "-")}`;
    renameSync(path, backupPath);
    if (lstatSync(backupPath).isFile()) chmodSync(backupPath, 0o600);
    replaceFile(dataDir, fields);
    return backupPath;
  });
}

function withSettingsLock<Result>(dataDir: string, action: () => Result): Result {
  const lock = settingsLockPath(dataDir);
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  takeLock(lock);
  try {
    return action();
  } finally {
    rmSync(lock, { recursive: true, force: true });
  }
}

/** Another writer commits within milliseconds, so a short wait spares the person a refusal. */
function takeLock(lock: string): void {
  const deadline = Date.now() + LOCK_WAIT_MS;
  for (;;) {
    try {
      mkdirSync(lock, { mode: 0o700 });
      return;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
      if (Date.now() > deadline) {
        throw new Error(
          `The settings are locked by ${lock}. Quit every ZOVA on this machine, delete it, then try again.`,
        );
      }
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, LOCK_RETRY_MS);
    }
  }
}

/** Only under the lock. */
function replaceFile(dataDir: string, fields: SettingsFields): void {
  const temporary = `${settingsPath(dataDir)}.tmp`;
  // Left by a writer that was killed.
  rmSync(temporary, { force: true });
  const descriptor = openSync(temporary, "wx", 0o600);
  try {
    writeFileSync(descriptor, `${JSON.stringify(fields, null, 2)}\n`);
    fsyncSync(descriptor);
    renameSync(temporary, settingsPath(dataDir));
  } finally {
    closeSync(descriptor);
  }
}

function parsedRecord(text: string): SettingsFields | undefined {
  const value = parseJson(text);
  return isPlainObject(value) ? value : undefined;
}

function entryExists(path: string): boolean {
  try {
    lstatSync(path);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== "ENOENT";
  }
}
