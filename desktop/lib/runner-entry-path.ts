import { existsSync } from "node:fs";
import { join } from "node:path";

export interface RunnerEntry {
  path: string;
  /** "legacy-cli": the runner of a command-line tool, which takes its settings as arguments. */
  kind: "desktop" | "legacy-cli";
}

/** The runner's program: the named one, else the one built with this module, else a named older tool. */
export function resolveRunnerEntry(env: NodeJS.ProcessEnv, moduleDir: string): RunnerEntry | undefined {
  const candidates: { path: string | undefined; kind: RunnerEntry["kind"] }[] = [
    { path: env.ZOVA_RUNNER_ENTRY?.trim(), kind: "desktop" },
    { path: join(moduleDir, "runner-entry.js"), kind: "desktop" },
    { path: env.ZOVA_CLI_ENTRY?.trim(), kind: "legacy-cli" },
  ];
  for (const { path, kind } of candidates) {
    if (path && existsSync(path)) return { path, kind };
  }
  return undefined;
}
