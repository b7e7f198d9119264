import type { ChildProcess } from "node:child_process";
import { commitRuntimeDetach, requestRuntimeDetach, runtimeDetachUnavailable } from "@zova/client";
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

/** Asks a child whether it can live on alone. Its supervisor tells as long as the child is still its own, and drops it at the end. */
export async function prepareChildDetach(
  child: ChildProcess,
  supervisor: { current(): boolean; letGo(): void },
): Promise<{ incarnation: string; handle: RuntimeDetachHandle }> {
  const { current, letGo } = supervisor;
  const requireCurrent = () => {
    if (!current()) throw runtimeDetachUnavailable();
  };
  const incarnation = await requestRuntimeDetach(child);
  let committed = false;
  const handle: RuntimeDetachHandle = {
    current,
    async commit() {
      requireCurrent();
      await commitRuntimeDetach(child, incarnation);
      requireCurrent();
      committed = true;
    },
    forget() {
      if (!committed) throw runtimeDetachUnavailable();
      requireCurrent();
      letGo();
      if (child.connected) child.disconnect();
      child.unref();
    },
  };
  return { incarnation, handle };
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
