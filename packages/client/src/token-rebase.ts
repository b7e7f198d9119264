import type { Coordinates, Rebase } from "./api-client.ts";
import { readLockfile } from "./lockfile.ts";
import { isProcessAlive } from "./process-alive.ts";

/** Lets a client follow the brain of a data directory over its restarts, always with the same kind of token. */
export function lockfileTokenRebase(options: {
  dataDir: string;
  /** What the client was made for; the lockfile has the last word. */
  baseUrl: string;
  tokenField: "token" | "agentToken";
}): Rebase {
  return (): Coordinates | undefined => {
    const lock = readLockfile(options.dataDir);
    // The port of a dead brain may belong to any program by now: it must not get a token.
    if (!lock || !isProcessAlive(lock.pid)) return undefined;
    return { baseUrl: `http://127.0.0.1:${lock.port}`, apiToken: lock[options.tokenField] || undefined };
  };
}
