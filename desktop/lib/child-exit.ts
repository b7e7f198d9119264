/*
 * Ends a child process in two steps and answers whether its exit was seen. SIGTERM gets the
 * caller's grace time, SIGKILL another 250 ms, and both waits end early when the child exits.
 */
import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";

const KILL_CONFIRM_MS = 250;

/** Asks the child and its process group to end, then ends them. False when no exit was seen: it may still run. */
export async function terminateChild(child: ChildProcess, graceMs: number): Promise<boolean> {
  signalChildTree(child, "SIGTERM");
  if (await exitsWithin(child, graceMs)) return true;
  signalChildTree(child, "SIGKILL");
  return exitsWithin(child, KILL_CONFIRM_MS);
}

export function signalChildTree(child: ChildProcess, signal: NodeJS.Signals): void {
  try {
    // A negative pid addresses the process group that the child leads. Where that throws, as when
    // there is no such group, the child alone is signalled. A child that never started has no pid,
    // and nothing is sent.
    if (child.pid) process.kill(-child.pid, signal);
  } catch {
    child.kill(signal);
  }
}

export function hasExited(child: ChildProcess): boolean {
  // A child ended by a signal keeps a null exitCode, so both fields count.
  return child.exitCode !== null || child.signalCode !== null;
}

async function exitsWithin(child: ChildProcess, ms: number): Promise<boolean> {
  if (hasExited(child)) return true;
  const waiting = new AbortController();
  const { signal } = waiting;
  await Promise.race([
    once(child, "exit", { signal }).catch(() => {}),
    sleep(Math.max(0, ms), undefined, { signal }).catch(() => {}),
  ]);
  // Drops whichever wait lost the race; otherwise its timer or exit listener would linger.
  waiting.abort();
  return hasExited(child);
}
