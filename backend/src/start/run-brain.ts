/*
 * Runs the brain as a process: prepares the data directory, starts the brain in it, and sends
 * signals, faults and the loss of the desktop through one common stop. That stop first waits for
 * the start to finish, so a signal that comes in between still closes what was opened. A start
 * that fails doesn't go that way but exits at once, with a code that tells a busy directory from a
 * fault.
 */
import { mkdirSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { defaultDataDir } from "@zova/client/data-dir";
import { BRAIN_EXIT_FAULT } from "@zova/client/exit-codes";
import { describeError, log } from "../log.ts";
import { isRunnerEnding } from "../runners/runner-hosts.ts";
import { DirectoryBusyError } from "./own-directory.ts";
import { type Brain, startBrain } from "./start-brain.ts";

const STOP_WITHIN_MS = 4000;
/**
 * This wait comes before the stop and its 4 seconds, so once the brain has started, its end with
 * the desktop can take about 16 seconds.
 */
const RUNNER_ENDS_WITHIN_MS = 12_000;

/** The life of the brain's process. Answers what to call when the desktop that it belongs to is gone. */
export function runBrain(): () => Promise<void> {
  let brain: Brain | undefined;
  let stopping = false;

  async function stop(reason: string, exitCode = 0): Promise<void> {
    // The first reason wins: a second signal, or a fault while stopping, changes neither the exit
    // code nor the time limit.
    if (stopping) return;
    stopping = true;
    log("info", `stopping: ${reason}`);
    // Set before the first await, so that a start or a stop that hangs can't keep the process
    // alive.
    setTimeout(() => process.exit(exitCode), STOP_WITHIN_MS);
    await starting;
    // An error while stopping is logged and goes no further, so the process still ends with the
    // code that was asked for.
    await brain?.stop().catch((error) => log("error", describeError(error)));
    process.exit(exitCode);
  }

  /** The runner goes too, and first tells how its jobs ended. */
  async function stopWithDesktop(): Promise<void> {
    await starting;
    const latest = performance.now() + RUNNER_ENDS_WITHIN_MS;
    // Looks again every 200 ms. A signal in the meantime sets stopping and so cuts the wait short.
    while (brain && !stopping && isRunnerEnding(brain.store) && performance.now() < latest) await sleep(200);
    await stop("the desktop is gone");
  }

  function fail(error: unknown): void {
    log("fatal", describeError(error));
    void stop("a fault", BRAIN_EXIT_FAULT);
  }

  process.on("SIGTERM", () => stop("asked to"));
  process.on("SIGINT", () => stop("asked to"));
  process.on("uncaughtException", fail);
  process.on("unhandledRejection", fail);
  // Whoever read the log may be gone.
  process.stdout.on("error", () => {});

  // Comes before anything is created, so files made without a mode of their own are closed to
  // other users as well: 0o666 becomes 0o600.
  process.umask(0o077);
  const dataDir = defaultDataDir();
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  process.chdir(dataDir);
  const starting = startBrain(dataDir).then(
    (started) => {
      brain = started;
    },
    (error) => {
      // Both outcomes are handled here, so starting never rejects and the functions above can
      // await it without a catch.
      const isBusy = error instanceof DirectoryBusyError;
      log("fatal", isBusy ? error.message : describeError(error));
      process.exit(isBusy ? error.exitCode : BRAIN_EXIT_FAULT);
    },
  );
  return stopWithDesktop;
}
