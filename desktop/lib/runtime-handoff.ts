import type { RunnerRuntimeRegistration } from "@zova/contracts/runtime/runner-broker";

/** A runtime that is ready to live on without the desktop. Each step fails when the runtime changed since. */
export interface RuntimeDetachHandle {
  current(): boolean;
  /** Completes the hand-over on the runtime's side. */
  commit(): Promise<void>;
  /** Drops supervision without stopping the runtime. */
  forget(): void;
}

export interface RunnerDetachHandle extends RuntimeDetachHandle {
  registration: RunnerRuntimeRegistration;
}

export function runtimeDetachUnavailable(): Error {
  return new Error("runtime_detach_unavailable");
}

/** Hands brain and runner over in two phases, so that neither is left alone while the other may still refuse. */
export async function finishRuntimeHandoff(steps: {
  prepareBrain(): Promise<RuntimeDetachHandle>;
  /** Undefined without a runner of our own. */
  prepareRunner(): Promise<RunnerDetachHandle | undefined>;
  registerIndependent(runner: RunnerRuntimeRegistration): Promise<void>;
  detachViews(): Promise<void>;
}): Promise<void> {
  const brain = await steps.prepareBrain();
  const runner = await steps.prepareRunner();
  const handles = runner ? [brain, runner] : [brain];
  const check = () => {
    if (!handles.every((handle) => handle.current())) throw new Error("runtime_handoff_changed");
  };

  check();
  if (runner) await steps.registerIndependent(runner.registration);
  for (const handle of handles) {
    check();
    await handle.commit();
  }
  check();
  await steps.detachViews();
  check();
  for (const handle of handles) handle.forget();
}
