import type { ReadinessMeta } from "../shared/desktop-state.ts";

/** So old may a report be before it is asked for again. */
export const READINESS_DISPLAY_TTL_MS = 30_000;

export interface ReadinessSnapshot<Report> {
  report: Report | null;
  meta: ReadinessMeta;
}

export interface ReadinessCache<Report> {
  /** The last report at once; an old one is asked for again in the background. */
  read(): ReadinessSnapshot<Report>;
  refresh(): Promise<ReadinessSnapshot<Report>>;
  prime(): void;
  clear(): void;
}

/** Keeps the last report on the agent vendors. A probe that fails never takes it away. */
export function createReadinessCache<Report>(options: {
  probe: (forced: boolean) => Promise<Report | null | undefined>;
  ttlMs?: number;
  now?: () => number;
  onError?: (error: string) => void;
}): ReadinessCache<Report> {
  const { probe, ttlMs = READINESS_DISPLAY_TTL_MS, now = Date.now, onError } = options;
  let entry: { report: Report; at: number } | undefined;
  let error: string | null = null;
  let background: Promise<ReadinessSnapshot<Report>> | undefined;
  let forced: Promise<ReadinessSnapshot<Report>> | undefined;

  const age = () => (entry ? Math.max(0, now() - entry.at) : null);
  const isOld = () => (age() ?? ttlMs) >= ttlMs;
  const state = (): ReadinessMeta["state"] => {
    const probing = background !== undefined || forced !== undefined;
    if (!entry) return probing ? "probing" : "unknown";
    if (!isOld()) return "fresh";
    return probing ? "refreshing" : "stale";
  };
  const snapshot = (): ReadinessSnapshot<Report> => ({
    report: entry?.report ?? null,
    meta: { state: state(), checkedAt: entry ? new Date(entry.at).toISOString() : null, ageMs: age(), error },
  });
  const fail = (message: string) => {
    error = message;
    onError?.(message);
  };

  const run = async (isForced: boolean) => {
    const startedAt = now();
    try {
      const report = await probe(isForced);
      if (report) {
        // A slow probe never replaces what a later one found.
        if (!entry || entry.at <= startedAt) entry = { report, at: startedAt };
        error = null;
      } else {
        fail("Provider checks are unavailable on this control plane.");
      }
    } catch (cause) {
      fail((cause instanceof Error && cause.message) || "Provider checks could not run.");
    }
  };
  const startBackground = () => {
    if (forced || background) return;
    background = run(false)
      .finally(() => {
        background = undefined;
      })
      .then(snapshot);
  };

  return {
    read() {
      if (isOld()) startBackground();
      return snapshot();
    },
    refresh() {
      forced ??= run(true)
        .finally(() => {
          forced = undefined;
        })
        .then(snapshot);
      return forced;
    },
    prime() {
      if (isOld()) startBackground();
    },
    clear() {
      entry = undefined;
      error = null;
    },
  };
}
