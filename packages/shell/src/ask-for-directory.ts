/*
 * Asks for a folder in the program's own window and repeats the question, with the last entry
 * filled in, until the path is an existing directory. Without a window, or on an answer other than
 * the first button, the result is null.
 */
import { statSync } from "node:fs";
import { homedir } from "node:os";
import { resolve } from "node:path";
import type { DirectoryQuestion } from "./desktop/pick-directory.ts";
import type { OwnWindow } from "./window.ts";

/** Where the desktop has no dialog for it: the person types the path in the window, until it is one. */
export async function askForDirectory(
  { title, startIn = homedir() }: DirectoryQuestion,
  window: OwnWindow | undefined,
): Promise<string | null> {
  let entry = startIn;
  let detail = "This desktop has no dialog to choose a folder. Type its path:";
  while (window) {
    const box = {
      title,
      message: title,
      detail,
      entry,
      buttons: ["Use this folder", "Cancel"],
      defaultId: 0,
      cancelId: 1,
    };
    const answer = await window.askPerson(box);
    if (answer?.button !== 0) return null;
    entry = answer.text.trim();
    // With the home /home/a, "~/code" becomes /home/a/code and "code" does too, while "~bob" is
    // taken as a plain name below home.
    const path = resolve(homedir(), entry.replace(/^~(?=\/|$)/, homedir()));
    // An empty entry would resolve to the home folder, so it is turned down here.
    if (entry && isDirectory(path)) return path;
    detail = `There is no folder at "${entry}". Type the path of one that exists:`;
  }
  return null;
}

function isDirectory(path: string): boolean {
  try {
    return statSync(path).isDirectory();
  } catch {
    return false;
  }
}
