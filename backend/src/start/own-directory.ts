import { join } from "node:path";
import { BRAIN_EXIT_DATA_DIR_BUSY } from "@zova/client/exit-codes";
import Database from "better-sqlite3";

/** Of two that start at the same moment each may find the other in its way: whoever waits a little lets one of them win. */
const LOCK_WAIT_MS = 250;

export class DirectoryBusyError extends Error {
  readonly exitCode = BRAIN_EXIT_DATA_DIR_BUSY;
}

/**
 * Takes the data directory for this process. The system gives the lock back when the process ends,
 * however it ends, so a crash never leaves the directory locked.
 */
export function ownDirectory(dataDir: string): { release(): void } {
  const lock = new Database(join(dataDir, "brain.owner.db"), { timeout: LOCK_WAIT_MS });
  try {
    lock.exec("BEGIN EXCLUSIVE");
  } catch (error) {
    lock.close();
    if ((error as { code?: string }).code !== "SQLITE_BUSY") throw error;
    throw new DirectoryBusyError("Another ZOVA is using this data directory.");
  }
  return { release: () => lock.close() };
}
