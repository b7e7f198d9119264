import type { Pass } from "./scheduler.ts";

const DAY_MS = 86_400_000;

/** Nobody repeats a request after a month. */
export const forgetOldRequests: Pass = {
  name: "forget old requests",
  everyMs: 3_600_000,
  run: (store) => {
    store.run("DELETE FROM idempotency WHERE created_at < ?", [store.now(-30 * DAY_MS)]);
  },
};
