/*
 * Binds the job operations to the functions that carry them out. What creates jobs goes through
 * once, the other writes run in store.write, and reads answer directly.
 */
import type { jobOperations } from "@zova/client/operations/jobs";
import type { Handlers } from "../http/call.ts";
import { once } from "../http/once.ts";
import { cleanupQuickstart } from "./cleanup-quickstart.ts";
import { enqueueJob } from "./enqueue-job.ts";
import { forkMission } from "./fork-mission.ts";
import { getHarness } from "./harnesses.ts";
import { listJobs } from "./jobs.ts";
import { endLoop, listLoopRuns } from "./loop-runs.ts";
import { noteSeenEnds, waitForEnd } from "./read-jobs.ts";

export const jobHandlers: Handlers<keyof typeof jobOperations> = {
  enqueueDispatch: (call) =>
    once(call, () => {
      // The requestId serves once alone and is taken out, so enqueueJob sees only the job's own
      // fields.
      const { requestId: _, ...input } = call.input;
      return enqueueJob(call.store, input, call.principal);
    }),
  forkMission: (call) => once(call, () => forkMission(call)),
  cleanupQuickstart: ({ store }) => store.write(() => cleanupQuickstart(store)),
  listDispatchJobs: ({ store, input, principal }) => {
    const jobs = listJobs(store, input);
    // Passes on who is reading, so that ends can be noted for that principal.
    noteSeenEnds(store, principal, jobs);
    return { jobs };
  },
  getDispatchJob: async ({ store, input: { jobId, waitMs }, principal, signal }) => {
    // The caller's signal goes along with waitMs, and the end is noted after the wait, from the
    // job as answered.
    const job = await waitForEnd(store, jobId, { waitMs, signal });
    noteSeenEnds(store, principal, [job]);
    return { job };
  },
  listLoopRuns: ({ store, input }) => ({ runs: listLoopRuns(store, input.chatId) }),
  updateLoopRun: ({ store, input: { loopId, status, stopReason } }) => ({
    run: store.write(() => endLoop(store, loopId, status, stopReason)),
  }),
  getHarness: ({ input }) => ({ config: getHarness(input.key) }),
};
