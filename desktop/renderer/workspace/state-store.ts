import type { DesktopState } from "../../shared/desktop-state.ts";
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
  tabs: readonly SubagentTab[];
}

export interface StateStoreOptions {
  fetchState(): Promise<DesktopState>;
  onChange(snapshot: StateStoreSnapshot): void;
}

export interface StateStore {
  /** Reads the state now, unless a read is under way. */
  tick(): Promise<void>;
  start(periodMs: number): void;
  stop(): void;
  openTab(job: SubagentJobSummary): void;
  closeTab(jobId: string): void;
}

/** Polls the desktop's state and derives from it which job tabs are open. */
export function createStateStore({ fetchState, onChange }: StateStoreOptions): StateStore {
  let snapshot: StateStoreSnapshot = { state: null, tabs: [] };
  let reading = false;
  let timer: ReturnType<typeof setInterval> | undefined;
  // Tabs that the operator closed, that closed by themselves, or whose work was done before the window looked.
  const dismissed = new Set<string>();

  const emit = (change: Partial<StateStoreSnapshot>) => {
    snapshot = { ...snapshot, ...change };
    onChange(snapshot);
  };

  const follow = (state: DesktopState): StateStoreSnapshot => {
    const jobs = state.dispatchJobs;
    if (!snapshot.state?.online) for (const job of jobs) if (job.status === "done") dismissed.add(job.id);
    const { tabs, autoDismissed } = reduceSubagentTabs({ open: snapshot.tabs, jobs, now: Date.now(), dismissed });
    for (const jobId of autoDismissed) dismissed.add(jobId);
    return { state, tabs };
  };

  async function tick(): Promise<void> {
    if (reading) return;
    reading = true;
    let state: DesktopState;
    try {
      state = await fetchState();
    } catch {
      return; // The next poll tries again.
    } finally {
      reading = false;
    }
    emit(follow(state));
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
    openTab(job) {
      dismissed.delete(job.id);
      emit({ tabs: openSubagentTab(snapshot.tabs, job) });
    },
    closeTab(jobId) {
      dismissed.add(jobId);
      emit({ tabs: closeSubagentTab(snapshot.tabs, jobId) });
    },
  };
}
