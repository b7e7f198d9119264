/*
 * Brings the brain up in a fixed order: take the directory, announce the start, open and settle
 * the store, listen, publish the port and the tokens, begin the regular passes. What has to be
 * undone later is put on one list along the way, and stop works through that list from its end. An
 * orderly stop and a start that fails halfway thus share the same path.
 */
import { randomBytes } from "node:crypto";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { lockfilePath, readLockfile } from "@zova/client/lockfile";
import { startClaimPath } from "@zova/client/start-claim";
import { digestOf } from "../digest-of.ts";
import { createServer } from "../http/server.ts";
import { hideFromLog, log } from "../log.ts";
import { startPasses } from "../scheduler/scheduler.ts";
import type { TimeSource } from "../storage/clock.ts";
import { openStore, type Store } from "../storage/store.ts";
import { ownDirectory } from "./own-directory.ts";
import { writePrivateFile } from "./private-file.ts";
import { settle } from "./settle.ts";

export interface Brain {
  port: number;
  /** The operator's token and the installation's agent token: new at each start. */
  token: string;
  agentToken: string;
  store: Store;
  stop(): Promise<void>;
}

/** What the settings of a new desktop expect. */
const FIRST_PORT = 4000;

/** Answers when the brain is ready: it listens only after its data is. */
export async function startBrain(dataDir: string, time?: TimeSource): Promise<Brain> {
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  // Stands before the first write and outside the try: a second brain fails here and leaves the
  // claim and the lockfile of the first alone.
  const owner = ownDirectory(dataDir);
  const claim = startClaimPath(dataDir);
  const endings: (() => unknown)[] = [() => owner.release()];
  const stop = async () => {
    // Each ending is taken off the list before it runs, so a second call doesn't repeat it. The
    // order is the reverse of the start: passes, lockfile, server, store, claim and last the
    // directory's lock, so no other brain gets in while the store is open.
    for (let end = endings.pop(); end; end = endings.pop()) await end();
  };
  try {
    writePrivateFile(claim, JSON.stringify({ pid: process.pid, startedAt: new Date().toISOString() }));
    endings.push(() => rmSync(claim, { force: true }));

    const store = openStore(join(dataDir, "zova.db"), time);
    endings.push(() => store.close());
    settle(store);

    const [token, agentToken] = [newToken(), newToken()];
    // The server is given digests only; the tokens themselves go into the lockfile and to the
    // caller.
    const server = createServer(store, { operator: digestOf(token), install: digestOf(agentToken) });
    endings.push(() => server.close());
    // The Set drops a repeated port: a last port of 4100 gives 4100, 4000, 0, and one of 4000
    // gives 4000, 0. Port 0 lets the system pick a free one.
    const port = await server.listen([...new Set([lastPort(dataDir), FIRST_PORT, 0])]);
    writePrivateFile(join(dataDir, "brain.port"), String(port));
    // Written only once the server listens, because whoever finds this pid in the lockfile takes
    // the brain to be ready.
    writePrivateFile(lockfilePath(dataDir), JSON.stringify({ pid: process.pid, port, token, agentToken }));
    endings.push(() => removeOwnLockfile(dataDir));
    // From here the lockfile speaks for the brain. The ending for the claim stays on the list, and
    // force lets it pass over a file that is gone.
    rmSync(claim, { force: true });

    endings.push(startPasses(store));
    log("info", `ready on port ${port}`);
    return { port, token, agentToken, store, stop };
  } catch (error) {
    // Gives back what was taken up to the step that failed, the directory's lock included, and
    // then passes on the first error.
    await stop();
    throw error;
  }
}

function newToken(): string {
  const token = randomBytes(32).toString("hex");
  // Done before the token is handed out, so that no caller can log it earlier.
  hideFromLog(token);
  return token;
}

/** A runner keeps the address of its brain for life, so a brain comes back where it was. */
function lastPort(dataDir: string): number {
  try {
    const port = Number(readFileSync(join(dataDir, "brain.port"), "utf8"));
    // A file that is missing or holds no whole number from 1 to 65,535 leads to FIRST_PORT, so a
    // spoilt file can't stop the start.
    return Number.isInteger(port) && port > 0 && port < 65_536 ? port : FIRST_PORT;
  } catch {
    return FIRST_PORT;
  }
}

function removeOwnLockfile(dataDir: string): void {
  // If the lockfile names another process by now, it isn't this brain's to remove.
  if (readLockfile(dataDir)?.pid === process.pid) rmSync(lockfilePath(dataDir), { force: true });
}
