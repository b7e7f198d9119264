/*
 * Connects two operations to the native child functions. A report goes through requireRunningJob
 * with the caller's principal and notes its facts in one write; reading only needs a job that
 * getJob finds.
 */
import type { nativeChildOperations } from "@zova/client/operations/native-children";
import type { Handlers } from "../http/call.ts";
import { getJob } from "../jobs/jobs.ts";
import { requireRunningJob } from "../runners/held-job.ts";
import { listNativeChildren, noteNativeChildren } from "./native-children.ts";

export const nativeChildHandlers: Handlers<keyof typeof nativeChildOperations> = {
  reportNativeChildren: ({ store, input: { jobId, facts }, principal }) =>
    store.write(() => noteNativeChildren(store, requireRunningJob(store, jobId, principal), facts)),
  getGovernedDescendants: ({ store, input }) => listNativeChildren(store, getJob(store, input.jobId)),
};
