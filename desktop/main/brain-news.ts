/*
 * Folds the brain's reports into what is shown while it isn't ready: boot details and one line of
 * text. The functions are pure; the caller keeps the last news and passes it back in, which is how
 * a start time survives from report to report.
 */
import type { BrainStatus } from "../lib/brain.ts";
import type { BrainBootStatus } from "../shared/desktop-state.ts";

/** What the windows and the tray tell while no brain answers. */
export interface BrainNews {
  boot: BrainBootStatus | null;
  line: string | null;
}

export const NO_BRAIN_NEWS: BrainNews = { boot: null, line: null };

export function firstBrainNews(now: number): BrainNews {
  return {
    boot: { state: "booting", detail: "starting", elapsedMs: 0, startedAt: new Date(now).toISOString() },
    line: "Starting the brain… starting · 0s",
  };
}

type StartStatus = Exclude<BrainStatus, { state: "graph" }>;

/** One start keeps its beginning, however often it reports. */
export function brainNewsAfter(status: StartStatus, before: BrainNews, now: number): BrainNews {
  if (status.state === "unavailable") return { boot: null, line: status.detail };
  const { detail, elapsedMs } = status;
  // Zero elapsed time means a new start, and so does news without a boot. Its beginning is then
  // reckoned back: 30,000 ms elapsed at 00:01:00 give 00:00:30.
  const isSameStart = before.boot !== null && elapsedMs > 0;
  const startedAt = isSameStart ? before.boot!.startedAt : new Date(now - elapsedMs).toISOString();
  return {
    boot: { state: "booting", detail, elapsedMs, startedAt },
    line: `ZOVA is starting… ${Math.round(elapsedMs / 1000)}s`,
  };
}
