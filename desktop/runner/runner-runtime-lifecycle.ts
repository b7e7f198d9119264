import { setTimeout as sleep } from "node:timers/promises";
import { RUNNER_RUNTIME_LIMITS, type RunnerRuntimeClient } from "@zova/client/runner-runtime";
import type { RunnerRuntimeIdentity, RunnerRuntimeObservation } from "@zova/contracts/runtime/runner-broker";

const PARENT_CHECK_MS = 1000;

/** A runner without work is missed later. */
const pauseMs = (hasJobs: boolean) => RUNNER_RUNTIME_LIMITS.pollMs * (hasJobs ? 1 : 2);

/** Reports in a row that no brain answered before a runner without its desktop gives up: ten minutes, or a day. */
const LONELY_REPORTS = { idle: 300, withJobs: 86_400 };

/** Tells the brain every second or two that this runner lives, and does what the answer asks for. */
export function createRunnerRuntimeLifecycle(options: {
  client: Pick<RunnerRuntimeClient, "observe">;
  identity: RunnerRuntimeIdentity;
  leaseToken: string;
  /** The brain asks this runner to end, or neither brain nor desktop is left. */
  onStop: () => void;
  /** The desktop is gone without having handed this runner over. */
  onParentGone: () => void;
  releaseParentGuard: () => void;
  hasJobs: () => boolean;
  lonelyReports?: typeof LONELY_REPORTS;
}) {
  const { client, identity, leaseToken, lonelyReports = LONELY_REPORTS } = options;
  const finished = new AbortController();
  let stopping = false;
  let checkingParent = false;
  let independent = false;

  const report = (phase: "online" | "drained"): Promise<RunnerRuntimeObservation | undefined> =>
    client.observe({ ...identity, leaseToken, phase }).catch(() => undefined);

  const polling = (async () => {
    let unanswered = 0;
    while (!finished.signal.aborted) {
      const answer = await report("online");
      unanswered = answer ? 0 : unanswered + 1;
      // Counted, not timed: a machine that slept has lost nobody.
      const abandoned = independent && unanswered >= lonelyReports[options.hasJobs() ? "withJobs" : "idle"];
      if ((answer?.stopRequested || abandoned) && !stopping && !finished.signal.aborted) {
        stopping = true;
        options.onStop();
      }
      const pause = pauseMs(options.hasJobs());
      await sleep(pause, undefined, { ref: false, signal: finished.signal }).catch(() => {});
    }
  })();

  return {
    /** Was this runner handed over, then it works on alone; in any doubt it ends. */
    async onParentGone(): Promise<void> {
      if (checkingParent) return;
      checkingParent = true;
      const answer = await Promise.race([report("online"), sleep(PARENT_CHECK_MS, undefined, { ref: false })]);
      independent = answer?.parentIndependent === true && !answer.stopRequested && !finished.signal.aborted;
      if (independent) options.releaseParentGuard();
      else options.onParentGone();
    },
    /** The last report. */
    async finish(): Promise<void> {
      if (finished.signal.aborted) return;
      finished.abort();
      await polling;
      await report("drained");
    },
  };
}
