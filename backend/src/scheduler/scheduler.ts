/*
 * Repeats each pass on its own timer and keeps a failing one from stopping itself or the others.
 * The first run comes only after a full interval.
 */
import { describeError, log } from "../log.ts";
import { endIfDamaged } from "../storage/damage.ts";
import type { Store } from "../storage/store.ts";
import { passes } from "./passes.ts";

/** A duty that comes back. It does a bounded piece of work each time. */
export interface Pass {
  name: string;
  everyMs: number;
  run(store: Store): void | Promise<void>;
}

const REPEAT_FAILURE_AFTER_MS = 60_000;

/** Answers a function that ends them all. */
export function startPasses(store: Store): () => void {
  const timers = new Set(passes.map((pass) => repeat(store, pass)));
  return () => timers.forEach(clearInterval);
}

function repeat(store: Store, pass: Pass): NodeJS.Timeout {
  let running = false;
  let loggedAt = Number.NEGATIVE_INFINITY;
  return setInterval(async () => {
    // A tick that finds the previous run still going is dropped, not queued.
    if (running) return;
    running = true;
    try {
      await pass.run(store);
    } catch (error) {
      endIfDamaged(error);
      // The first failure is logged at once, later ones at most once a minute for each pass.
      if (performance.now() - loggedAt > REPEAT_FAILURE_AFTER_MS) {
        loggedAt = performance.now();
        log("error", `${pass.name}: ${describeError(error)}`);
      }
    } finally {
      running = false;
    }
  }, pass.everyMs);
}
