import type { jobOperations } from "@zova/client/operations/jobs";
import type { Handlers } from "../http/call.ts";
import { once } from "../http/once.ts";
import { enqueueJob } from "./enqueue-job.ts";
import { getJob, listJobs } from "./jobs.ts";
import { listLoopRuns } from "./loop-runs.ts";

export const jobHandlers: Handlers<keyof typeof jobOperations> = {
  enqueueDispatch: (call) =>
    once(call, () => {
      const { requestId: _, ...input } = call.input;
      return enqueueJob(call.store, input, call.principal);
    }),
  listDispatchJobs: ({ store, input }) => ({ jobs: listJobs(store, input) }),
  getDispatchJob: ({ store, input }) => ({ job: getJob(store, input.jobId) }),
  listLoopRuns: ({ store, input }) => ({ runs: listLoopRuns(store, input.chatId) }),
};
