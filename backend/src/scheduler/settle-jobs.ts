import { endJobsOfRunner, enforceDeadlines } from "../jobs/lost-jobs.ts";
import { listLostHosts } from "../runners/runner-hosts.ts";
import type { Pass } from "./scheduler.ts";

/** Ends jobs that nobody works on any more, and those whose time is over. */
export const settleJobs: Pass = {
  name: "settle jobs",
  everyMs: 2000,
  run: (store) =>
    store.write(() => {
      for (const host of listLostHosts(store)) endJobsOfRunner(store, host);
      enforceDeadlines(store);
    }),
};
