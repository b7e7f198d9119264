import type { Pass } from "./scheduler.ts";

/** The desktop that claimed them is gone. They are not run again: nobody knows how far they got. */
export const endLapsedOccurrences: Pass = {
  name: "end lapsed occurrences",
  everyMs: 5000,
  run: (store) => {
    store.run(
      `UPDATE schedule_occurrences SET status = 'failed', error = 'The desktop stopped while this ran.', updated_at = @now
       WHERE status IN ('claimed', 'running') AND claim_expires_at <= @now`,
      { now: store.now() },
    );
  },
};
