import { setTimeout as sleep } from "node:timers/promises";
import { RUNNER_RUNTIME_LIMITS, type RunnerRuntimeClient } from "@zova/client/runner-runtime";
import type { RunnerRuntimeIdentity, RunnerRuntimeObservation } from "@zova/contracts/runtime/runner-broker";

const PARENT_CHECK_MS = 1000;

/** Tells the brain once a second that this runner lives, and does what the answer asks for. */
export function createRunnerRuntimeLifecycle(options: {
  client: Pick<RunnerRuntimeClient, "observe">;
  identity: RunnerRuntimeIdentity;
  leaseToken: string;
  /** The brain asks this runner to end. */
  onStop: () => void;
  /** The desktop is gone without having handed this runner over. */
  onParentGone: () => void;
  releaseParentGuard: () => void;
}) {
  const { client, identity, leaseToken } = options;
  const finished = new AbortController();
  let stopping = false;
  let checkingParent = false;

  const report = (phase: "online" | "drained"): Promise<RunnerRuntimeObservation | undefined> =>
    client.observe({ ...identity, leaseToken, phase }).catch(() => undefined);

  const polling = (async () => {
    while (!finished.signal.aborted) {
      const answer = await report("online");
      if (answer?.stopRequested && !stopping && !finished.signal.aborted) {
        stopping = true;
        options.onStop();
      }
      await sleep(RUNNER_RUNTIME_LIMITS.pollMs, undefined, { ref: false, signal: finished.signal }).catch(() => {});
    }
  })();

  return {
    /** Was this runner handed over, then it works on alone; in any doubt it ends. */
    async onParentGone(): Promise<void> {
      if (checkingParent) return;
      checkingParent = true;
      const answer = await Promise.race([report("online"), sleep(PARENT_CHECK_MS, undefined, { ref: false })]);
      const independent = answer?.parentIndependent && !answer.stopRequested && !finished.signal.aborted;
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
