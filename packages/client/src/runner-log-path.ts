import { createHash } from "node:crypto";
import { realpathSync } from "node:fs";
import { join, resolve } from "node:path";

export const RUNNER_LOG_ROOT_DIRNAME = ".zova-runner";

/** Outside every data directory, which agents can write to. A home reached through a link counts by its real path. */
export function defaultRunnerLogRoot(home: string): string {
  return join(realPath(home), RUNNER_LOG_ROOT_DIRNAME);
}

/** One log for each data directory, however it is written. */
export function runnerRuntimeLogPath(root: string, dataDir: string): string {
  const name = createHash("sha256").update(realPath(dataDir)).digest("hex").slice(0, 16);
  return join(root, `${name}.log`);
}

function realPath(path: string): string {
  try {
    return realpathSync(path);
  } catch {
    return resolve(path);
  }
}
