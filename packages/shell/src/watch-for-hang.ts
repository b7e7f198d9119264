import type { Session } from "./chromium-pipe.ts";

const ASK_EVERY_MS = 10_000;
/** Two, because a machine that wakes up finds one question unanswered. */
const MISSES = 2;

/** Chromium doesn't tell of a page that is stuck: it is one that leaves a question unanswered. */
export function watchForHang(session: Session, onHang: () => void): () => void {
  let waiting = false;
  let misses = 0;
  const timer = setInterval(() => {
    misses = waiting ? misses + 1 : 0;
    if (misses === MISSES) onHang();
    if (waiting) return;
    waiting = true;
    const answered = (): void => {
      waiting = false;
    };
    session.send("Runtime.evaluate", { expression: "0" }).then(answered, answered);
  }, ASK_EVERY_MS);
  timer.unref();
  return () => clearInterval(timer);
}
