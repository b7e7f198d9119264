import { randomUUID } from "node:crypto";
import { lstatSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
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
    const isOwn = exists(path + SAVED) || holds(path, content);
    if (others === 0 && exists(path) && !isOwn) renameSync(path, path + SAVED);
    // Put in place whole: written to directly, a link that lies there would lead out of the folder.
    const fresh = `${path}.${randomUUID()}`;
    writeFileSync(fresh, content, { flag: "wx" });
    renameSync(fresh, path);
  }
  return () => {
    for (const { path } of files) {
      const others = (holders.get(path) ?? 1) - 1;
      holders.set(path, others);
      if (others > 0) continue;
      if (exists(path + SAVED)) renameSync(path + SAVED, path);
      else rmSync(path, { force: true });
    }
  };
}

function exists(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
}

/** Reads files alone: a pipe or a device that lies in their place has no end. */
function holds(path: string, content: string): boolean {
  const found = lstatSync(path, { throwIfNoEntry: false });
  return (
    found?.isFile() === true && found.size === Buffer.byteLength(content) && readFileSync(path, "utf8") === content
  );
}
