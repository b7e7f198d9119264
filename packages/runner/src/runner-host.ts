import type { RunnerHostOptions } from "./runner-host-options.ts";

/** Claims jobs and runs their agents until it was drained. */
export async function runRunnerHost(_options: RunnerHostOptions): Promise<void> {
  throw new Error("This build can't run jobs: it has no job loop.");
}
