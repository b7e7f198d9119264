/*
 * Loads and saves how the session rail is arranged and which states were seen. Stored data is
 * checked on reading, so damaged entries fall back or drop out instead of reaching the interface.
 */
import { isPlainObject } from "@zova/contracts/base/canonical-json";
import { readStoredJson, removeStored, writeStored } from "../storage.ts";
import type { SeenStates } from "./rail-rows.ts";

export interface RailPreferences {
  mode: "grouped" | "needs-me-first";
  seen: SeenStates;
}

const MODE_KEY = "zova.rail.mode";
const SEEN_KEY = "zova.rail.seen";

export function readRailPreferences(): RailPreferences {
  removeOldKeys();
  const seen = readStoredJson(SEEN_KEY);
  // Anything but a plain object counts as nothing seen; below, entries whose value is not a string
  // are dropped one by one.
  const entries = isPlainObject(seen) ? Object.entries(seen) : [];
  return {
    mode: readStoredJson(MODE_KEY) === "needs-me-first" ? "needs-me-first" : "grouped",
    seen: Object.fromEntries(entries.filter((entry): entry is [string, string] => typeof entry[1] === "string")),
  };
}

export function writeRailPreferences({ mode, seen }: RailPreferences): void {
  writeStored(MODE_KEY, JSON.stringify(mode));
  writeStored(SEEN_KEY, JSON.stringify(seen));
}

/** Earlier versions kept more here. */
function removeOldKeys(): void {
  try {
    // The keys are collected before the first removal, so deleting can't disturb the walk. This
    // runs on each read: a new key with this prefix has to be exempted below, or it is deleted.
    const keys = Object.keys(localStorage).filter((key) => key.startsWith("zova.rail."));
    for (const key of keys) if (key !== MODE_KEY && key !== SEEN_KEY) removeStored(key);
  } catch {
    // No storage.
  }
}
