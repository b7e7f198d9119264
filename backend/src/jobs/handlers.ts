import type { jobOperations } from "@zova/client/operations/jobs";
import type { Handlers } from "../http/call.ts";
import { getJob, listJobs } from "./jobs.ts";
import { listLoopRuns } from "./loop-runs.ts";

export const jobHandlers: Handlers<keyof typeof jobOperations> = {
  listDispatchJobs: ({ store, input }) => ({ jobs: listJobs(store, input) }),
  getDispatchJob: ({ store, input }) => ({ job: getJob(store, input.jobId) }),
  listLoopRuns: ({ store, input }) => ({ runs: listLoopRuns(store, input.chatId) }),
};
