import {
  type ObservatoryEvent,
  observatorySpoolBytes,
  readObservatoryEvents,
  spoolObservatoryEvent,
} from "@zova/client/observatory-spool";
import type { ObservatorySummary } from "../shared/requests.ts";

export type { ObservatoryEvent };
export type RecordEvent = (event: ObservatoryEvent) => void;

const CRASH_REASONS = ["clean-exit", "crashed", "killed", "oom", "unresponsive", "uncaught-exception"];

/** Counts what the desktop does, for its owner only: events stay in the data directory, and only with consent. */
export function createObservatory(options: { dataDir: string; version: string; enabled(): boolean }): RecordEvent {
  const { dataDir, version, enabled } = options;
  let firsts: Set<string> | undefined;

  return (event) => {
    if (!enabled()) {
      firsts = undefined;
      return;
    }
    try {
      // What happens for the first time is told by every look at the desktop's state.
      if (event.name.startsWith("funnel.")) {
        firsts ??= new Set(readObservatoryEvents(dataDir).map(({ name }) => name));
        if (firsts.has(event.name)) return;
        firsts.add(event.name);
      }
      spoolObservatoryEvent(dataDir, { ...event, version });
    } catch {
      // Counting never stands in the way of what is counted.
    }
  };
}

/** A page's last words may hold anything; a known word is all that is kept. */
export function coarseCrashReason(reason: string): string {
  return CRASH_REASONS.includes(reason) ? reason : "other";
}

const COUNTED = {
  launches: "app.launch",
  updateChecks: "update.check",
  updatesApplied: "update.applied",
  gatePassed: "identity.gate_passed",
  gateRefused: "identity.gate_refused",
  mcpToolCalls: "mcp.tool_call",
  aiGenerations: "ai.generation",
  surfaceStarts: "surface.start",
  dispatchesCompleted: "dispatch.completed",
  refusalsRaised: "refusal.raised",
} as const satisfies Partial<Record<keyof ObservatorySummary, string>>;

export function summarizeObservatory(dataDir: string): ObservatorySummary {
  const events = readObservatoryEvents(dataDir);
  const timeOf = (name: string) => events.findLast((event) => event.name === name)?.at;
  const counts = Object.entries(COUNTED).map(([count, name]) => [
    count,
    events.filter((event) => event.name === name).length,
  ]);

  const crashes: Record<string, number> = {};
  for (const { name, reason } of events) {
    if (name.startsWith("app.crash.")) crashes[String(reason)] = (crashes[String(reason)] ?? 0) + 1;
  }
  return {
    ...(Object.fromEntries(counts) as Record<keyof typeof COUNTED, number>),
    crashes,
    funnel: {
      first_chat: timeOf("funnel.first_chat"),
      first_dispatch: timeOf("funnel.first_dispatch"),
      first_merge: timeOf("funnel.first_merge"),
    },
    consentGrantedAt: timeOf("consent.granted"),
    spoolBytes: observatorySpoolBytes(dataDir),
  };
}
