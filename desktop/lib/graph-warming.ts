/**
 * Polls the memory graph's readiness and turns each answer into a small view for display. Every
 * tick reads, publishes the view if it differs from the last one, and then either stops or sets
 * the timer for the next tick. The answer also sets the pause: warming keeps it short, other
 * unfinished states double it up to a ceiling. "ready", a call to `stop` or a false `isActive`
 * ends the polling for good.
 */
export const GRAPH_WARMING_POLL_MS = 2000;
export const GRAPH_WARMING_MIN_POLL_MS = 1000;
export const GRAPH_WARMING_MAX_POLL_MS = 30_000;

export interface GraphReadiness {
  state: "ready" | "degraded" | "warming" | "unknown";
  elapsedMs?: number;
  reason?: string;
}

export interface GraphWarmingView {
  visible: boolean;
  label: string;
  tone: "info" | "warning" | "none";
}

export const HIDDEN_GRAPH_WARMING: Readonly<GraphWarmingView> = Object.freeze({
  visible: false,
  label: "",
  tone: "none",
});

export function graphWarmingView(readiness: GraphReadiness): GraphWarmingView {
  if (readiness.state === "warming") {
    // Whole seconds, rounded down: 12,900 ms shows 12. An absent or negative time shows 0.
    const seconds = Math.max(0, Math.floor((readiness.elapsedMs ?? 0) / 1000));
    return { visible: true, label: `Memory graph warming (${seconds} s)`, tone: "info" };
  }
  if (readiness.state === "degraded") return { visible: true, label: "Memory graph degraded", tone: "warning" };
  return { ...HIDDEN_GRAPH_WARMING };
}

export interface GraphWarmingPoller {
  stop(): void;
  readonly stopped: boolean;
}

/** Follows the memory graph until it is ready: closely while it warms, ever more rarely while it can't be read. */
export function startGraphWarmingPoller(options: {
  read: () => Promise<GraphReadiness>;
  isActive: () => boolean;
  publish: (view: GraphWarmingView) => void;
  intervalMs?: number;
  maxIntervalMs?: number;
}): GraphWarmingPoller {
  const interval = Math.max(GRAPH_WARMING_MIN_POLL_MS, options.intervalMs ?? GRAPH_WARMING_POLL_MS);
  // The ceiling can't fall below the interval, whatever the caller passes.
  const longest = Math.max(interval, options.maxIntervalMs ?? GRAPH_WARMING_MAX_POLL_MS);
  let backOff = interval;
  let shown: GraphWarmingView = HIDDEN_GRAPH_WARMING;
  let timer: NodeJS.Timeout | undefined;
  let stopped = false;

  const stop = () => {
    stopped = true;
    clearTimeout(timer);
  };
  const show = (view: GraphWarmingView) => {
    // Compared by content, since views are built anew each time. The starting view is the hidden
    // one, so a first answer of "ready" publishes nothing.
    if (view.visible === shown.visible && view.label === shown.label && view.tone === shown.tone) return;
    // Noted before publishing, so a view whose publishing threw isn't offered again while it stays
    // the same.
    shown = view;
    try {
      options.publish(view);
    } catch {
      // A reader's fault must not end the polling.
    }
  };
  const nextPause = (state: GraphReadiness["state"]) => {
    if (state === "warming") {
      backOff = interval;
      return interval;
    }
    // Uses the current pause and doubles it for next time: by default 2, 4, 8, 16, then 30 s.
    const pause = backOff;
    backOff = Math.min(backOff * 2, longest);
    return pause;
  };
  const tick = async () => {
    if (stopped) return;
    if (!options.isActive()) return stop();
    const readiness = await options.read().catch((): GraphReadiness => ({ state: "unknown", reason: "unreadable" }));
    // `stop` can't cancel a read already under way, so its answer is discarded here.
    if (stopped || !options.isActive()) return stop();
    show(graphWarmingView(readiness));
    if (readiness.state === "ready") return stop();
    // Set only after the read has settled, so reads don't overlap. Unreferenced, the timer doesn't
    // keep the process alive.
    timer = setTimeout(tick, nextPause(readiness.state)).unref();
  };
  void tick();
  return {
    stop,
    get stopped() {
      return stopped;
    },
  };
}
