import { randomUUID } from "node:crypto";
import {
  closeSync,
  constants,
  fchmodSync,
  fstatSync,
  ftruncateSync,
  lstatSync,
  mkdirSync,
  openSync,
  readSync,
  realpathSync,
  renameSync,
  rmSync,
  writeSync,
} from "node:fs";
import { dirname, resolve } from "node:path";

const COPY_BYTES = 65536;

/**
 * A descriptor of a log that nobody but this user can read or has put in our way.
 * It starts at offset 0 without append mode: the process that inherits it names the end itself.
 */
export function openPrivateLog(path: string): number {
  const directory = dirname(resolve(path));
  let descriptor: number | undefined;
  try {
    mkdirSync(directory, { recursive: true, mode: 0o700 });
    if (realpathSync(directory) !== directory) throw unavailable();
    descriptor = openSync(path, constants.O_RDWR | constants.O_CREAT | constants.O_NOFOLLOW, 0o600);
    const opened = fstatSync(descriptor);
    const entry = lstatSync(path);
    const ours =
      opened.isFile() &&
      opened.nlink === 1 &&
      opened.dev === entry.dev &&
      opened.ino === entry.ino &&
      realpathSync(directory) === directory &&
      (process.getuid === undefined || opened.uid === process.getuid());
    if (!ours) throw unavailable();
    fchmodSync(descriptor, 0o600);
    return descriptor;
  } catch {
    if (descriptor !== undefined) closeSync(descriptor);
    throw unavailable();
  }
}

/** Copies the newest `limit` bytes of a log that outgrew it to `<path>.1` and empties the log. On any trouble the log stays as it was. */
export function rotatePrivateLog(path: string, descriptor: number, limit: number): void {
  const size = fstatSync(descriptor).size;
  if (size <= limit) return;
  const copy = `${path}.${randomUUID()}.tmp`;
  try {
    copyTail(descriptor, size - limit, size, copy);
    if (fstatSync(descriptor).size !== size) return;
    renameSync(copy, `${path}.1`);
    ftruncateSync(descriptor, 0);
  } catch {
    // The log is worth more than its rotation.
  } finally {
    rmSync(copy, { force: true });
  }
}

function copyTail(source: number, from: number, to: number, path: string): void {
  const copy = openSync(path, "wx", 0o600);
  try {
    const buffer = Buffer.alloc(Math.min(to - from, COPY_BYTES));
    for (let position = from; position < to; ) {
      const length = readSync(source, buffer, 0, Math.min(buffer.length, to - position), position);
      if (length === 0) throw new Error("The log became shorter while it was copied.");
      for (let written = 0; written < length; ) written += writeSync(copy, buffer, written, length - written);
      position += length;
    }
  } finally {
    closeSync(copy);
  }
}

function unavailable(): Error {
  return new Error("runtime_log_unavailable");
}
