import { execFile } from "node:child_process";

export interface ZenityAnswer {
  accepted: boolean;
  text: string;
}

/** Shows a dialog of the desktop; null when zenity isn't there or has no display. */
export function runZenity(args: readonly string[]): Promise<ZenityAnswer | null> {
  return new Promise((resolve) => {
    execFile("zenity", args, (error, stdout) => {
      // 1 is the person's no; anything else is zenity's own failure.
      if (error && error.code !== 1) return resolve(null);
      resolve({ accepted: !error, text: stdout.replace(/\n$/, "") });
    });
  });
}
