/*
 * Shares one interval among the components that use the hook: the first subscriber sets the clock
 * and starts it, each tick notifies all listeners, and the last to leave stops it.
 */
import { useSyncExternalStore } from "react";

const listeners = new Set<() => void>();
let minute = 0;
let timer: ReturnType<typeof setInterval> | undefined;

/** The time, moving on once a minute, for all views together. */
export function useMinute(): number {
  return useSyncExternalStore(subscribe, () => minute);
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  if (listeners.size === 1) {
    // Sets the time at once, since the interval first fires after a full minute.
    minute = Date.now();
    timer = setInterval(() => {
      minute = Date.now();
      for (const notify of listeners) notify();
    }, 60_000);
  }
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) clearInterval(timer);
  };
}
