import { join } from "node:path";
import { z } from "zod";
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

/** A dead brain leaves its file behind: test `isProcessAlive(pid)` before a token of it is sent anywhere. */
export function readLockfile(dataDir: string): BrainLockfile | undefined {
  return readJsonFile(lockfilePath(dataDir), BrainLockfile);
}
