/*
 * Serves a runner from its lease to the end of its jobs. The runtime operations work on the host
 * named in the input, whereas the job operations take the host from the principal and compare it
 * with the one stored on the job. A job of another host is refused with 403, and one that has
 * ended with 409 where it must be running. Check and change share one store.write, except for
 * terminal frames, which aren't written through the store.
 */
import type { runnerJobOperations } from "@zova/client/operations/runner-jobs";
import type { runnerRuntimeOperations } from "@zova/client/operations/runner-runtime";
import { acknowledge, deliverIntents } from "../control/intents.ts";
import type { Handlers } from "../http/call.ts";
import { appendFrames } from "../jobs/consoles.ts";
import { deadlineOf, getJob } from "../jobs/jobs.ts";
import { takeIteration } from "../jobs/loop-runs.ts";
import { endJobsOfRunner } from "../jobs/lost-jobs.ts";
import { claimJob } from "./claim-job.ts";
import { hostOf, requireHeldJob, requireRunningJob } from "./held-job.ts";
import { takeChunks, takeProgress, takeReport } from "./report-job.ts";
import { authorizeLease, describeRunner, observeRunner, releaseRunner, requestRunnerStop } from "./runner-hosts.ts";
import { waitForControl } from "./wait-for-control.ts";

type Operations = typeof runnerRuntimeOperations & typeof runnerJobOperations;

export const runnerHandlers: Handlers<keyof Operations> = {
  // The lease and the end of the older jobs belong in one store.write. requireHeldJob compares
  // hosts and not leases, so a job left running from an older lease would pass as the new runner's
  // own.
  authorizeRunnerLease: ({ store, input }) => {
    store.write(() => {
      // Comes first, so that a lease which is refused with an error ends no jobs.
      authorizeLease(store, input.host, input.lease);
      endJobsOfRunner(store, input.host);
    });
    return { ok: true };
  },
  runnerRuntimeDescribe: ({ store, input }) => describeRunner(store, input.host),
  runnerRuntimeStop: ({ store, input }) => store.write(() => requestRunnerStop(store, input)),
  runnerRuntimeIndependent: ({ store, input }) => {
    store.write(() => releaseRunner(store, input));
    return { ok: true };
  },
  runnerRuntimeObserve: ({ store, input }) => store.write(() => observeRunner(store, input)),

  // hostOf runs before any job is looked for, so a principal without a host is refused and nothing
  // is started. With no job to give, assignment is null.
  claimDispatchJob: ({ store, input, principal }) => ({
    assignment: store.write(() => claimJob(store, hostOf(principal), input)),
  }),
  waitForControl,
  appendStreamChunks: ({ store, input: { jobId, batch, chunks }, principal }) => {
    store.write(() => takeChunks(store, requireRunningJob(store, jobId, principal), batch, chunks));
    return { ok: true };
  },
  appendTerminalFrames: ({ store, input: { jobId, frames }, principal }) => {
    // The returned job isn't needed; the call is there to refuse before any frame is appended.
    requireRunningJob(store, jobId, principal);
    appendFrames(jobId, frames);
    return { ok: true };
  },
  reportJobProgress: ({ store, input: { jobId, ...progress }, principal }) =>
    store.write(() => {
      requireRunningJob(store, jobId, principal);
      takeProgress(store, jobId, progress);
      // The answer carries the stop request and the deadline as they stand after the update, so a
      // runner that reports regularly learns of both.
      return { interruptRequested: getJob(store, jobId).interruptRequested, deadlineAt: deadlineOf(store, jobId) };
    }),
  recordLoopIteration: ({ store, input: { jobId, iteration }, principal }) =>
    store.write(() => takeIteration(store, requireRunningJob(store, jobId, principal), iteration)),
  // An ended job is let through, because takeReport answers a repeated report with the job as it
  // is. requireRunningJob would refuse that with 409.
  finishDispatchJob: ({ store, input: { jobId, ...report }, principal }) => ({
    job: store.write(() => takeReport(store, requireHeldJob(store, jobId, principal), report)),
  }),
  // Reading the intents also goes through store.write, and needs the job to be held but not
  // running.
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
