import type { Coordinates, Rebase } from "./api-client.ts";
import { brainBaseOf, readLiveLockfile } from "./lockfile.ts";

/** Lets a client follow the brain of a data directory over its restarts, always with the same kind of token. */
export function lockfileTokenRebase(options: {
  dataDir: string;
  /** What the client was made for; the lockfile has the last word. */
  baseUrl: string;
  tokenField: "token" | "agentToken";
}): Rebase {
  return (): Coordinates | undefined => {
    const lock = readLiveLockfile(options.dataDir);
    return lock && { baseUrl: brainBaseOf(lock), apiToken: lock[options.tokenField] || undefined };
  };
}
