import type { DesktopState } from "../../shared/desktop-state.ts";
import { reasonOf } from "../reason-of.ts";
import { openPane, type PaneAgentSummary, reducePanes } from "./panes.ts";
import {
  closeSubagentTab,
  openSubagentTab,
  reduceSubagentTabs,
  type SubagentJobSummary,
  type SubagentTab,
} from "./subagent-tabs.ts";

export interface StateStoreSnapshot {
  /** The last state that was read; null until the first. */
  state: DesktopState | null;
  /** Jobs whose agents show as panes, the newest last. */
  panes: readonly string[];
  tabs: readonly SubagentTab[];
  /** Why the last poll failed. */
  error: string | null;
}

export interface StateStoreOptions {
  fetchState(): Promise<DesktopState>;
  onChange(snapshot: StateStoreSnapshot): void;
  paneCap?: number;
  tabCap?: number;
  tabGraceMs?: number;
}

export interface StateStore {
  /** Reads the state now, unless a read is under way. */
  tick(): Promise<void>;
  start(periodMs: number): void;
  stop(): void;
  openPane(jobId: string): void;
  closePane(jobId: string): void;
  openTab(job: SubagentJobSummary): void;
  closeTab(jobId: string): void;
}

/** Polls the desktop's state and derives from it which agent panes and job tabs are open. */
export function createStateStore(options: StateStoreOptions): StateStore {
  const { fetchState, onChange, paneCap = Infinity, tabCap = Infinity, tabGraceMs } = options;
  let snapshot: StateStoreSnapshot = { state: null, panes: [], tabs: [], error: null };
  let previousAgents: readonly PaneAgentSummary[] | null = null;
  let reading = false;
  let timer: ReturnType<typeof setInterval> | undefined;
  // Tabs that the operator closed, that closed by themselves, or whose work was done before the window looked.
  const dismissed = new Set<string>();

  const emit = (change: Partial<StateStoreSnapshot>) => {
    snapshot = { ...snapshot, ...change };
    onChange(snapshot);
  };

  const follow = (state: DesktopState): StateStoreSnapshot => {
    const agents = state.fleet?.agents ?? [];
    const jobs = state.dispatchJobs;
    if (!snapshot.state?.online) for (const job of jobs) if (job.status === "done") dismissed.add(job.id);
    const panes = reducePanes({
      open: snapshot.panes,
      previous: previousAgents,
      next: agents,
      aliveJobIds: new Set(jobs.map((job) => job.id)),
      cap: paneCap,
    });
    const change = { open: snapshot.tabs, jobs, now: Date.now(), dismissed, cap: tabCap, graceMs: tabGraceMs };
    const { tabs, autoDismissed } = reduceSubagentTabs(change);
    previousAgents = agents;
    for (const jobId of autoDismissed) dismissed.add(jobId);
    return { state, panes, tabs, error: null };
  };

  async function tick(): Promise<void> {
    if (reading) return;
    reading = true;
    let change: Partial<StateStoreSnapshot>;
    try {
      change = follow(await fetchState());
    } catch (error) {
      change = { error: reasonOf(error, "poll failed") };
    }
    reading = false;
    emit(change);
  }

  return {
    tick,
    start(periodMs) {
      if (timer) return;
      timer = setInterval(tick, periodMs);
      void tick();
    },
    stop() {
      clearInterval(timer);
      timer = undefined;
    },
    openPane: (jobId) => emit({ panes: openPane(snapshot.panes, jobId, paneCap) }),
    closePane: (jobId) => emit({ panes: snapshot.panes.filter((id) => id !== jobId) }),
    openTab(job) {
      dismissed.delete(job.id);
      emit({ tabs: openSubagentTab(snapshot.tabs, job, tabCap) });
    },
    closeTab(jobId) {
      dismissed.add(jobId);
      emit({ tabs: closeSubagentTab(snapshot.tabs, jobId) });
    },
  };
}
