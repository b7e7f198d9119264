import { parseJson } from "@zova/client/parse-json";

/** Page storage that never throws: what can't be read is absent, what can't be written is let go. */
export function readStored(key: string, storage = () => localStorage): string | null {
  try {
    return storage().getItem(key);
  } catch {
    return null;
  }
}

/** Undefined for what isn't there, or is no JSON. */
export function readStoredJson(key: string, storage = () => localStorage): unknown {
  return parseJson(readStored(key, storage) ?? "");
}

export function writeStored(key: string, value: string, storage = () => localStorage): void {
  try {
    storage().setItem(key, value);
  } catch {
    // Full or forbidden.
  }
}

export function removeStored(key: string, storage = () => localStorage): void {
  try {
    storage().removeItem(key);
  } catch {
    // Forbidden.
  }
}

/** For `storage`: what ends with the window's session. */
export const forSession = () => sessionStorage;
