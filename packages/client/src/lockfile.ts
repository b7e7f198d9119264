import { join } from "node:path";
import { z } from "zod";
import { isProcessAlive } from "./process-alive.ts";
import { readJsonFile } from "./read-json-file.ts";

/** What a serving brain says about itself to the programs that may read its data directory. */
export const BrainLockfile = z.object({
  pid: z.int().positive(),
  port: z.int().min(1).max(65535),
  token: z.string().default(""),
  agentToken: z.string().default(""),
});
export type BrainLockfile = z.infer<typeof BrainLockfile>;

export function lockfilePath(dataDir: string): string {
  return join(dataDir, "brain.lock.json");
}

/** A dead brain leaves its file behind. Before a token of it is sent anywhere, ask for the living one. */
export function readLockfile(dataDir: string): BrainLockfile | undefined {
  return readJsonFile(lockfilePath(dataDir), BrainLockfile);
}

/** Of a brain that lives. The port of a dead one may belong to any program by now: it must not get a token. */
export function readLiveLockfile(dataDir: string): BrainLockfile | undefined {
  const lock = readLockfile(dataDir);
  return lock && isProcessAlive(lock.pid) ? lock : undefined;
}

export function brainBaseOf({ port }: Pick<BrainLockfile, "port">): string {
  return `http://127.0.0.1:${port}`;
}
