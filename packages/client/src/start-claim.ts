import { join } from "node:path";
import { z } from "zod";
import { isProcessAlive } from "./process-alive.ts";
import { readJsonFile } from "./read-json-file.ts";

/** Written by a brain that has the data directory and isn't ready to answer yet. */
export const BrainStartClaim = z.object({ pid: z.int().positive(), startedAt: z.string() });
export type BrainStartClaim = z.infer<typeof BrainStartClaim>;

export function startClaimPath(dataDir: string): string {
  return join(dataDir, "brain.start.json");
}

export function readLiveBrainStartClaim(dataDir: string): BrainStartClaim | undefined {
  const claim = readJsonFile(startClaimPath(dataDir), BrainStartClaim);
  return claim && isProcessAlive(claim.pid) ? claim : undefined;
}
