import { mkdirSync } from "node:fs";
import { defaultDataDir } from "@zova/client/data-dir";
import { BRAIN_EXIT_FAULT } from "@zova/client/exit-codes";
import { describeError, log } from "../log.ts";
import { DirectoryBusyError } from "./own-directory.ts";
import { type Brain, startBrain } from "./start-brain.ts";

const STOP_WITHIN_MS = 4000;

/** The life of the brain's process. Answers a function that ends it. */
export function runBrain(): (reason: string) => void {
  let brain: Brain | undefined;
  let stopping = false;

  const stop = async (reason: string, exitCode = 0) => {
    if (stopping) return;
    stopping = true;
    log("info", `stopping: ${reason}`);
    setTimeout(() => process.exit(exitCode), STOP_WITHIN_MS).unref();
    await starting;
    await brain?.stop().catch((error) => log("error", describeError(error)));
    process.exit(exitCode);
  };
  const fail = (error: unknown) => {
    log("fatal", describeError(error));
    void stop("a fault", BRAIN_EXIT_FAULT);
  };
  process.on("SIGTERM", () => void stop("asked to"));
  process.on("SIGINT", () => void stop("asked to"));
  process.on("uncaughtException", fail);
  process.on("unhandledRejection", fail);

  // Whoever read the log may be gone.
  process.stdout.on("error", () => {});

  process.umask(0o077);
  const dataDir = defaultDataDir();
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  process.chdir(dataDir);
  const starting = startBrain(dataDir).then(
    (started) => {
      brain = started;
    },
    (error) => {
      log("fatal", error instanceof DirectoryBusyError ? error.message : describeError(error));
      process.exit(error instanceof DirectoryBusyError ? error.exitCode : BRAIN_EXIT_FAULT);
    },
  );
  return (reason) => void stop(reason);
}
