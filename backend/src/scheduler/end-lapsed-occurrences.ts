import type { Pass } from "./scheduler.ts";

const LAPSED = "status IN ('claimed', 'running') AND claim_expires_at <= @now";
const FIRST_TURN = "SELECT status FROM dispatch_jobs WHERE chat_id = schedule_occurrences.chat_id ORDER BY id LIMIT 1";

/** The desktop that claimed them is gone. They are not run again: either their turn ended well without it, or nobody knows. */
export const endLapsedOccurrences: Pass = {
  name: "end lapsed occurrences",
  everyMs: 5000,
  run: (store) => {
    const now = store.now();
    store.run(
      `UPDATE schedule_occurrences SET status = 'done', updated_at = @now WHERE ${LAPSED} AND (${FIRST_TURN}) = 'done'`,
      { now },
    );
    store.run(
      `UPDATE schedule_occurrences SET status = 'failed', error = 'The desktop stopped while this ran.', updated_at = @now
       WHERE ${LAPSED}`,
      { now },
    );
  },
};
