import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process";
import { closeSync, existsSync, realpathSync } from "node:fs";
import { dirname, isAbsolute, join, parse, relative, resolve, sep } from "node:path";
import { runnerRuntimeLogPath } from "@zova/client/runner-log-path";
import { logMaxBytesFromEnv } from "./log-sink.ts";
import { openPrivateLog, rotatePrivateLog } from "./private-log.ts";

export type Spawn = (executable: string, args: readonly string[], options: SpawnOptions) => ChildProcess;

/** Starts the brain so that it can outlive the desktop: its own log on descriptor 3, a message channel on 4. */
export const spawnBrainRuntime: Spawn = (executable, args, options) => {
  const runtimeEntry = brainRuntimeEntry(args);
  if (!runtimeEntry) return spawn(executable, args, options);
  if (!options.cwd) throw new Error("The brain needs a working directory.");
  const log = join(realpathSync(options.cwd), "logs", "brain.log");
  return withPrivateLog(log, (descriptor) => {
    rotatePrivateLog(log, descriptor, logMaxBytesFromEnv(process.env));
    const stdio: SpawnOptions["stdio"] = ["ignore", "ignore", "ignore", descriptor, "ipc"];
    // detached and stdio come after the spread, so the caller's options can't override them.
    return spawn(executable, [runtimeEntry], { ...options, detached: true, stdio });
  });
};

/** Starts the runner with a pipe on descriptor 3 that closes with the desktop, a message channel on 4 and its own log on 5. */
export function createRunnerRuntimeSpawn(logRoot: string, dataDir: string): Spawn {
  const log = runnerRuntimeLogPath(resolve(logRoot), resolve(dataDir));
  if (isInside(resolve(dataDir), resolve(logRoot))) {
    throw new Error("The runner's log must not lie in the data directory, which its agents can reach.");
  }
  return (executable, args, options) => {
    if (!args.some(isRunnerEntry)) return spawn(executable, args, options);
    return withPrivateLog(log, (descriptor) =>
      spawn(executable, args, { ...options, stdio: ["ignore", "ignore", "ignore", "pipe", "ipc", descriptor] }),
    );
  };
}

function brainRuntimeEntry(args: readonly string[]): string | undefined {
  const [entry] = args;
  if (args.length !== 1 || !entry || parse(entry).name !== "index") return undefined;
  // An entry of /app/index.js becomes /app/runtime-entry.js. Without that file the brain starts as
  // an ordinary child with the caller's own options.
  const runtimeEntry = join(dirname(entry), `runtime-entry${parse(entry).ext}`);
  return existsSync(runtimeEntry) ? runtimeEntry : undefined;
}

function isRunnerEntry(arg: string): boolean {
  return parse(arg.replaceAll("\\", "/")).name === "runner-entry";
}

function isInside(directory: string, path: string): boolean {
  const way = relative(directory, path);
  // Seen from /data, /data/logs gives "logs" and /data itself gives "", both inside, while /logs
  // gives "../logs". Comparing the whole first segment keeps a directory named "..logs" inside.
  // Between Windows drives the result is absolute, hence outside.
  return !isAbsolute(way) && way.split(sep)[0] !== "..";
}

function withPrivateLog(path: string, start: (descriptor: number) => ChildProcess): ChildProcess {
  const descriptor = openPrivateLog(path);
  try {
    return start(descriptor);
  } finally {
    // The child has its own duplicate by the time spawn returns, so this closes only the desktop's
    // copy, also when start throws.
    closeSync(descriptor);
  }
}
