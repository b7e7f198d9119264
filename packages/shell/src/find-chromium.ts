import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome"];

/** Absolute path of the machine's Chromium, or null. */
export function findChromium(env: NodeJS.ProcessEnv = process.env): string | null {
  // Ubuntu keeps its Chromium in the last one, which not every session has on its PATH.
  const directories = [...(env.PATH ?? "").split(delimiter), "/snap/bin"].filter((path) => path.startsWith("/"));
  const candidates = NAMES.flatMap((name) => directories.map((directory) => join(directory, name)));
  return candidates.find(isExecutable) ?? null;
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
