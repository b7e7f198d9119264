import type { Store } from "./store.ts";

export interface Wait {
  waitMs: number;
  /** Nobody waits any more. */
  signal: AbortSignal;
}

/** Looks again at each announcement of the topic. Answers whether it came to that within the time. */
export async function waitUntil(
  store: Store,
  topic: string,
  isSo: () => boolean,
  { waitMs, signal }: Wait,
): Promise<boolean> {
  const latest = performance.now() + waitMs;
  while (!isSo()) {
    const left = latest - performance.now();
    if (left <= 0 || signal.aborted) return false;
    await store.wait(topic, left, signal);
  }
  return true;
}
