/*
 * Runs a command as a child process and resolves with its exit code and the end of its output. It
 * doesn't reject when the command fails or can't be started, so the caller only has to look at the
 * result. A timeout and the abort signal share one way of stopping.
 */
import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { endPtyChild, trackLanePtyChild } from "@zova/adapters/pty-children";
import type { HarnessCheck } from "@zova/contracts/workflow/check";
import { FAMILY_MARK } from "@zova/core/process-family";

const TIMEOUT_MS = 10 * 60_000;
const STOP_PATIENCE_MS = 2000;
const TAIL_LENGTH = 8000;

export interface CheckOptions {
  cwd: string;
  env: Record<string, string>;
  stopped: AbortSignal;
}

export interface CheckResult {
  name: string;
  ok: boolean;
  exitCode: number;
  /** The end of what it printed. */
  tail: string;
}

/** Runs one check of an agent's work, and ends all that it started when it is stopped or takes too long. */
export function runCheck({ name, command, args = [] }: HarnessCheck, options: CheckOptions): Promise<CheckResult> {
  const { cwd, env, stopped } = options;
  // Goes into the child's environment and is also handed to the functions that track and end it.
  const mark = randomUUID();
  const child = spawn(command, args, {
    cwd,
    env: { ...env, [FAMILY_MARK]: mark },
    detached: true,
    stdio: ["ignore", "pipe", "pipe"],
  });
  let tail = "";
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding("utf8").on("data", (text: string) => {
      // Cut at each piece, so a check that prints without end doesn't fill the memory.
      tail = (tail + text).slice(-TAIL_LENGTH);
    });
  }
  return new Promise((resolve) => {
    const { pid } = child;
    const forget = pid === undefined ? () => {} : trackLanePtyChild(pid, mark);
    const stop = () => void (pid !== undefined && endPtyChild(pid, mark, STOP_PATIENCE_MS));
    const timeout = setTimeout(stop, TIMEOUT_MS);
    stopped.addEventListener("abort", stop, { once: true });
    const end = (exitCode: number) => {
      clearTimeout(timeout);
      stopped.removeEventListener("abort", stop);
      forget();
      resolve({ name, ok: exitCode === 0, exitCode, tail });
    };
    // A command that can't be started has no output, so the error's message takes its place.
    child.once("error", (error) => {
      tail = error.message;
      end(127);
    });
    // Waits for close and not for exit, so the tail has the last output. A child ended by a signal
    // has no code and counts as 1, a failure.
    child.once("close", (code) => end(code ?? 1));
  });
}
