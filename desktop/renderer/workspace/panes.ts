import type { FleetAgent } from "@zova/contracts/fleet/fleet";

/** How many agents the grid shows. */
export const PANE_CAP = 4;

export type PaneAgentSummary = Pick<FleetAgent, "id" | "status" | "currentJobId">;

export interface PaneChange {
  /** Job ids, the newest last. */
  open: readonly string[];
  /** Null before the first poll, which opens nothing. */
  previous: readonly PaneAgentSummary[] | null;
  next: readonly PaneAgentSummary[];
  aliveJobIds?: ReadonlySet<string>;
  cap?: number;
}

/** A pane opens by itself only when an agent starts to work or turns to another job. */
export function reducePanes({ open, previous, next, aliveJobIds, cap = PANE_CAP }: PaneChange): string[] {
  const alive = aliveJobIds ?? new Set(next.flatMap((agent) => agent.currentJobId || []));
  const started = next.flatMap((agent) => {
    if (previous === null || agent.status !== "working" || !agent.currentJobId) return [];
    const before = previous.find(({ id }) => id === agent.id);
    return before?.status === "working" && before.currentJobId === agent.currentJobId ? [] : agent.currentJobId;
  });
  return newest(
    [...new Set([...open, ...started])].filter((jobId) => alive.has(jobId)),
    cap,
  );
}

export function openPane(open: readonly string[], jobId: string, cap = PANE_CAP): string[] {
  return newest([...open.filter((id) => id !== jobId), jobId], cap);
}

function newest(jobIds: string[], cap: number): string[] {
  return jobIds.slice(-cap);
}
