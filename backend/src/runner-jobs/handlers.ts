/*
 * Connects the runner's job operations to the functions that carry them out. Handlers that act on
 * a given job first ask requireHeldJob or requireRunningJob whether the principal may do so, and
 * share one store.write between that check and the change, except for terminal frames. What
 * remains of the input once jobId is split off is passed on as the progress, report or
 * acknowledgement.
 */
import type { runnerJobOperations } from "@zova/client/operations/runner-jobs";
import { appendFrames } from "../consoles/consoles.ts";
import { acknowledge, deliverIntents } from "../control/intents.ts";
import type { Handlers } from "../http/call.ts";
import { deadlineOf, getJob } from "../jobs/jobs.ts";
import { takeIteration } from "../jobs/loop-runs.ts";
import { claimJob } from "./claim-job.ts";
import { hostOf, requireHeldJob, requireRunningJob } from "./held-job.ts";
import { takeChunks, takeProgress, takeReport } from "./report-job.ts";
import { waitForControl } from "./wait-for-control.ts";

export const runnerJobHandlers: Handlers<keyof typeof runnerJobOperations> = {
  claimDispatchJob: ({ store, input, principal }) => ({
    assignment: store.write(() => claimJob(store, hostOf(principal), input)),
  }),
  waitForControl,
  appendStreamChunks: ({ store, input: { jobId, batch, chunks }, principal }) => {
    store.write(() => takeChunks(store, requireRunningJob(store, jobId, principal), batch, chunks));
    return { ok: true };
  },
  appendTerminalFrames: ({ store, input: { jobId, frames }, principal }) => {
    // Called only for its refusal, which must come before the frames are appended. appendFrames
    // gets no store, so there is no store.write here.
    requireRunningJob(store, jobId, principal);
    appendFrames(jobId, frames);
    return { ok: true };
  },
  reportJobProgress: ({ store, input: { jobId, ...progress }, principal }) =>
    store.write(() => {
      requireRunningJob(store, jobId, principal);
      takeProgress(store, jobId, progress);
      // Read after the progress is taken, so each report also brings the runner the current stop
      // request and deadline.
      return { interruptRequested: getJob(store, jobId).interruptRequested, deadlineAt: deadlineOf(store, jobId) };
    }),
  recordLoopIteration: ({ store, input: { jobId, iteration }, principal }) =>
    store.write(() => takeIteration(store, requireRunningJob(store, jobId, principal), iteration)),
  // Asks for a held job rather than a running one: a report may arrive again after the job has
  // ended, and takeReport has to see it.
  finishDispatchJob: ({ store, input: { jobId, ...report }, principal }) => ({
    job: store.write(() => takeReport(store, requireHeldJob(store, jobId, principal), report)),
  }),
  listControlIntents: ({ store, input: { jobId }, principal }) =>
    store.write(() => {
      requireHeldJob(store, jobId, principal);
      return deliverIntents(store, jobId);
    }),
  ackControlIntent: ({ store, input: { jobId, intentId, ...ack }, principal }) => ({
    intent: store.write(() => {
      requireHeldJob(store, jobId, principal);
      return acknowledge(store, jobId, intentId, ack);
    }),
  }),
};
