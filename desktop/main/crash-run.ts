const RUN_MS = 60_000;
const RELOADS = 2;

/** Counts the crashes of a page that come at most a minute apart; after two reloads a third won't help. */
export function createCrashRun() {
  let previous = Number.NEGATIVE_INFINITY;
  let crashes = 0;
  return {
    /** Whether to reload the page that crashed now. */
    mayReload(now: number): boolean {
      if (now - previous > RUN_MS) crashes = 0;
      previous = now;
      crashes++;
      return crashes <= RELOADS;
    },
    get reloads() {
      return crashes - 1;
    },
  };
}
