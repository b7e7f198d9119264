import { realpathSync, statSync } from "node:fs";
import { isAbsolute } from "node:path";
import { refuse } from "../http/refusal.ts";

/** The folder's real path, so that one folder has one name whatever links lead to it. */
export function existingFolder(path: string): string {
  try {
    if (isAbsolute(path) && statSync(path).isDirectory()) return realpathSync(path);
  } catch {
    // Said below.
  }
  return refuse(400, "workspace.not_found", `This folder can't be opened: ${path}`);
}
