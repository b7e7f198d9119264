import { setTimeout as sleep } from "node:timers/promises";
import { ZovaApiHttpError } from "./api-error.ts";

const FIRST_PAUSE_MS = 50;
const LONGEST_PAUSE_MS = 1000;
const PATIENCE_MS = 60_000;

/** Repeats a call while the brain is away: it comes back. Throws what the brain refuses, and once the signal is given. */
export async function untilAnswered<Answer>(
  call: () => Promise<Answer>,
  signal = AbortSignal.timeout(PATIENCE_MS),
): Promise<Answer> {
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(pause * 2, LONGEST_PAUSE_MS)) {
    try {
      return await call();
    } catch (error) {
      if (isRefusal(error) || signal.aborted) throw error;
      await sleep(pause, undefined, { signal });
    }
  }
}

/** A restarted brain doesn't know the old token, until the client found the new one. */
export function isRefusal(error: unknown): error is ZovaApiHttpError {
  return error instanceof ZovaApiHttpError && error.status < 500 && ![401, 408, 429].includes(error.status);
}
