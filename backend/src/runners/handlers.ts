import type { runnerRuntimeOperations } from "@zova/client/operations/runner-runtime";
import type { Handlers } from "../http/call.ts";
import { endJobsOfRunner } from "../jobs/lost-jobs.ts";
import { authorizeLease, describeRunner, observeRunner, releaseRunner, requestRunnerStop } from "./runner-hosts.ts";

export const runnerHandlers: Handlers<keyof typeof runnerRuntimeOperations> = {
  authorizeRunnerLease: ({ store, input }) => {
    store.write(() => {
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
};
