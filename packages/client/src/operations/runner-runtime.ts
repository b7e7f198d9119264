import {
  RunnerHost,
  RunnerLeaseToken,
  RunnerRuntimeIdentity,
  RunnerRuntimeLease,
  RunnerRuntimeObservation,
  RunnerRuntimeRegistration,
  RunnerRuntimeState,
} from "@zova/contracts/runtime/runner-broker";
import { z } from "zod";
import { Done } from "./forms.ts";
import { operation } from "./operation.ts";

export const RUNNER_RUNTIME_LIMITS = Object.freeze({
  records: 128,
  bodyBytes: 4096,
  responseBytes: 16_384,
  inFlight: 8,
  pollMs: 1000,
});

const bodyLimit = RUNNER_RUNTIME_LIMITS.bodyBytes;

/** Where the brain keeps track of the runners: which one may work, which lives on alone, which has to end. */
export const runnerRuntimeOperations = {
  /** Fences every runner of the host that holds an older lease. */
  authorizeRunnerLease: operation({
    method: "PUT",
    path: "/api/runner/leases",
    access: "operator",
    args: [],
    bodyLimit,
    timeoutMs: 3000,
    input: z.strictObject({ host: RunnerHost, lease: RunnerLeaseToken }),
    answer: Done,
  }),
  runnerRuntimeDescribe: operation({
    method: "POST",
    path: "/api/runner/runtime/describe",
    access: "operator",
    args: [],
    bodyLimit,
    timeoutMs: 1500,
    input: z.strictObject({ host: RunnerHost }),
    answer: RunnerRuntimeState,
  }),
  /** Asks the runtime to end. It answers "drained" once it did. */
  runnerRuntimeStop: operation({
    method: "POST",
    path: "/api/runner/runtime/stop",
    access: "operator",
    args: [],
    bodyLimit,
    timeoutMs: 1500,
    input: RunnerRuntimeIdentity,
    answer: RunnerRuntimeState,
  }),
  runnerRuntimeIndependent: operation({
    method: "POST",
    path: "/api/runner/runtime/independent",
    access: "operator",
    args: [],
    bodyLimit,
    timeoutMs: 2000,
    input: RunnerRuntimeRegistration,
    answer: Done,
  }),
  /** The runner's own report, once a second. */
  runnerRuntimeObserve: operation({
    method: "POST",
    path: "/api/runner/runtime/observe",
    access: "agent",
    args: [],
    bodyLimit,
    timeoutMs: 1500,
    input: RunnerRuntimeLease,
    answer: RunnerRuntimeObservation,
  }),
};
