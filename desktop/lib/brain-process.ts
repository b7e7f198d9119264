import { existsSync, mkdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { BRAIN_EXIT_DATA_DIR_BUSY, graphDir } from "@zova/client";

const ENTRY = join("backend", "dist", "index.js");
const SEARCHED_DIRECTORIES = 8;

/** The brain's program: the one that `ZOVA_BRAIN_ENTRY` names, else the built one nearest above `from`. */
export function resolveBrainEntry(env: NodeJS.ProcessEnv, from: string): string | undefined {
  const candidates = [env.ZOVA_BRAIN_ENTRY?.trim(), ...directoriesUp(from).map((directory) => join(directory, ENTRY))];
  return candidates.find((path) => path && existsSync(path));
}

/** The nearest first. */
function directoriesUp(from: string): string[] {
  const directories = [from];
  for (let next = dirname(from); directories.length < SEARCHED_DIRECTORIES; next = dirname(next)) {
    if (next === directories.at(-1)) break;
    directories.push(next);
  }
  return directories;
}

export function brainEnvironment(options: {
  dataDir: string;
  appVersion: string | undefined;
  recoverGraph: boolean;
  parentEnv: NodeJS.ProcessEnv;
}): NodeJS.ProcessEnv {
  const { dataDir, appVersion, recoverGraph, parentEnv } = options;
  // The operator's own database is none of the brain's business.
  const { DATABASE_URL, ...inherited } = parentEnv;
  return {
    ...inherited,
    ...brainCompileCacheEnv(dataDir, parentEnv),
    ZOVA_DATA_DIR: dataDir,
    ZOVA_GRAPH_DIR: graphDir(dataDir),
    ...(appVersion && { ZOVA_APP_VERSION: appVersion }),
    ...(recoverGraph && { ZOVA_GRAPH_FORCE_RECOVER: "1" }),
  };
}

/** Compiled code is kept between starts, unless the operator chose a place for it. */
export function brainCompileCacheEnv(dataDir: string, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  if (env.NODE_COMPILE_CACHE) return {};
  const directory = join(dataDir, "cache", "compile");
  try {
    mkdirSync(directory, { recursive: true, mode: 0o700 });
    return { NODE_COMPILE_CACHE: directory };
  } catch {
    return {};
  }
}

/** Native code that crashed may have left a broken graph behind; it is rebuilt at the next start. */
export function shouldForceGraphRecoveryAfterExit(
  code: number | null,
  signal: NodeJS.Signals | null,
  stopped: boolean,
): boolean {
  return !stopped && (signal !== null || (code !== null && code >= 128 && code <= 159));
}

/** Another brain owns the data directory: work with that one. */
export function shouldAdoptAfterExit(code: number | null): boolean {
  return code === BRAIN_EXIT_DATA_DIR_BUSY;
}
