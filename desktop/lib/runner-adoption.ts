import type { RunnerRuntimeIdentity, RunnerRuntimeState } from "@zova/contracts/runtime/runner-broker";

export const RUNNER_ADOPTION_REPROBE = { intervalMs: 10_000, attempts: 8 };

export const UNPROVEN_LIFECYCLE =
  "existing runner lifecycle is unproven; no lease was rotated and no replacement was started";
export const OLD_CONFINEMENT =
  "an existing runner on this host confines vendors the old way (one profile around the runner, none per child); it was NOT adopted and no lease was rotated. Stop that runtime — quit it from the ZOVA that started it, or end its process — then relaunch so this ZOVA can start a runner whose children are each confined.";
export const UNPROVEN_DRAIN = "runner cooperative drain is unproven; refusing replacement";

export function sameRuntime(one: RunnerRuntimeIdentity | undefined, other: RunnerRuntimeIdentity | undefined): boolean {
  if (!one || !other) return false;
  return one.host === other.host && one.pid === other.pid && one.incarnation === other.incarnation;
}

/** Whether a runner that lives on its own may work for this desktop. */
export function admissibleIndependent(state: RunnerRuntimeState, host: string, sandboxRequired: boolean): boolean {
  return (
    state.state === "independent" &&
    state.runtime?.host === host &&
    admissiblePosture(state) &&
    (state.sandboxed === true || !sandboxRequired)
  );
}

/** One sandbox around all agents doesn't keep them apart. */
export function admissiblePosture({ sandboxed, confinement }: RunnerRuntimeState): boolean {
  return !sandboxed || confinement === "per_child";
}
