import { z } from "zod";

/** What the desktop, a runner and the brain tell each other about the runner's life. */

export const RunnerHost = z.string().trim().min(1).max(200);

/** One run of a runner: a new one has another incarnation, even when it got the same pid. */
export const RunnerRuntimeIdentity = z.strictObject({
  host: RunnerHost,
  pid: z.int().min(1).max(2147483647),
  incarnation: z.uuid(),
});
export type RunnerRuntimeIdentity = z.infer<typeof RunnerRuntimeIdentity>;

/** "per_child": each agent has a profile of its own. "inherited": one profile around the runner. */
export const RunnerConfinement = z.enum(["per_child", "inherited"]);

export const RunnerLeaseToken = z.string().min(32).max(512);

export const RunnerRuntimeRegistration = RunnerRuntimeIdentity.extend({
  sandboxed: z.boolean(),
  confinement: RunnerConfinement.optional(),
});
export type RunnerRuntimeRegistration = z.infer<typeof RunnerRuntimeRegistration>;

export const RunnerRuntimeLease = RunnerRuntimeIdentity.extend({
  leaseToken: RunnerLeaseToken,
  phase: z.enum(["online", "drained"]),
});
export type RunnerRuntimeLease = z.infer<typeof RunnerRuntimeLease>;

export const RunnerRuntimeObservation = z.strictObject({
  stopRequested: z.boolean(),
  /** The runner was handed over: it outlives the desktop that started it. */
  parentIndependent: z.boolean(),
});
export type RunnerRuntimeObservation = z.infer<typeof RunnerRuntimeObservation>;

const NAMELESS_STATES = ["absent", "unknown"];

export const RunnerRuntimeState = z
  .strictObject({
    version: z.literal(1),
    state: z.enum(["absent", "unknown", "parent_bound", "independent", "stopping", "drained"]),
    runtime: RunnerRuntimeIdentity.optional(),
    sandboxed: z.boolean().optional(),
    confinement: RunnerConfinement.optional(),
  })
  .refine(
    ({ state, runtime, sandboxed, confinement }) =>
      NAMELESS_STATES.includes(state) ? !runtime && sandboxed === undefined && !confinement : runtime !== undefined,
    "Only a known runtime is named.",
  )
  .refine(({ state, sandboxed }) => state !== "independent" || sandboxed !== undefined, {
    path: ["sandboxed"],
    error: "An independent runtime says whether it is sandboxed.",
  });
export type RunnerRuntimeState = z.infer<typeof RunnerRuntimeState>;
