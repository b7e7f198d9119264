/** Between reads while more is pending, or the view hasn't shown the last page yet. */
export const STREAM_POLL_DRAIN_MS = 60;

export interface StreamPollerOptions {
  tick: () => Promise<"idle" | "more" | "retry" | "stop">;
  /** Read anew before every quiet wait. */
  intervalMs: () => number;
}

/** Runs a read at once and then again and again, fast while more is pending. Answers the function that ends it. */
export function startStreamPoller({ tick, intervalMs }: StreamPollerOptions) {
  let stopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const run = async () => {
    const next = await tick().catch(() => "idle" as const);
    if (stopped || next === "stop") return;
    timer = setTimeout(run, next === "idle" ? intervalMs() : STREAM_POLL_DRAIN_MS);
  };
  void run();
  return () => {
    stopped = true;
    clearTimeout(timer);
  };
}
