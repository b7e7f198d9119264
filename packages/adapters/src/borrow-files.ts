import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

/** Where the operator's own file waits meanwhile. */
const SAVED = ".before-zova";
const holders = new Map<string, number>();

export interface BorrowedFile {
  path: string;
  content: string;
}

/** Puts files into the operator's folder for the time of a run. The answered function puts back what was there. */
export function borrowFiles(files: readonly BorrowedFile[]): () => void {
  for (const { path, content } of files) {
    const others = holders.get(path) ?? 0;
    holders.set(path, others + 1);
    mkdirSync(dirname(path), { recursive: true });
    // After a crash the file in its place is ours already.
    const isOwn = existsSync(path + SAVED) || (existsSync(path) && readFileSync(path, "utf8") === content);
    if (others === 0 && existsSync(path) && !isOwn) renameSync(path, path + SAVED);
    writeFileSync(path, content);
  }
  return () => {
    for (const { path } of files) {
      const others = (holders.get(path) ?? 1) - 1;
      holders.set(path, others);
      if (others > 0) continue;
      if (existsSync(path + SAVED)) renameSync(path + SAVED, path);
      else rmSync(path, { force: true });
    }
  };
}
