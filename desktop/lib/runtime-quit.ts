/*
 * Takes a quit through its steps in one of two ways: the brain and the runner are handed over and
 * live on, or the human terminals, the runner and the brain are stopped. `choose` comes first,
 * because it records the brain and the settings that the quit works against. The later steps
 * compare the desktop with that record, mostly again after a wait, and throw QUIT_SOURCE_CHANGED
 * when it differs. Stopping the terminals and the runner goes through the brain, so both need it
 * still running.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { createRunnerRuntimeClient } from "@zova/client/runner-runtime";
import { runtimeDetachUnavailable } from "@zova/client/runtime-detach";
import type { MessageBox } from "@zova/shell";
import type { BrainSupervisor } from "./brain.ts";
import { safeReason } from "./debug-mode.ts";
import { QUIT_SOURCE_CHANGED, type QuitOperations } from "./quit-coordinator.ts";
import type { RunnerSupervisor } from "./runner-supervisor.ts";
import { finishRuntimeHandoff, type RuntimeDetachHandle } from "./runtime-handoff.ts";

const CLOSE_PANES_WITHIN_MS = 5000;
const DRAIN_RUNNER_WITHIN_MS = 6000;
const LIVE_STATES = ["running", "terminating", "uncertain"];

interface Endpoint {
  apiBase: string;
  apiToken: string;
}

/** The terminal views of this desktop. */
export interface HumanTerminalViews {
  /** Keeps what they show for the next start; answers their ids. */
  captureQuitSnapshot(): Promise<string[]>;
  /** Tells them why their channel closes; the terminals go on. */
  detachAllSessions(): Promise<void>;
  closeAllSessions(): Promise<void>;
}

/** The terminals that the brain runs for people. */
export interface HumanTerminalRuntime {
  status(): Promise<{ incarnation: string; terminals: readonly { terminalId: string; status: string }[] }>;
  stopAll(incarnation: string): Promise<{ counts: { running: number; terminating: number; uncertain: number } }>;
}

export interface QuittingDesktop {
  settings(): { apiBase: string; apiToken?: string };
  brainSupervisor(): BrainSupervisor | undefined;
  runnerSupervisor(): RunnerSupervisor | undefined;
  humanTerminals(): HumanTerminalViews | undefined;
  /** Absent as long as the brain runs no terminals for people. */
  humanRuntime?(endpoint: Endpoint): HumanTerminalRuntime;
  inFlightJobCount(): number;
  showMessage(box: MessageBox): Promise<number>;
}

/** How a quit hands the brain, the runner and the terminals over, or stops them and proves it. */
export function createRuntimeQuit(desktop: QuittingDesktop) {
  let source:
    | { brain: BrainSupervisor | undefined; settings: Partial<Endpoint>; isSameBrain: () => boolean }
    | undefined;
  let detachCompleted = false;
  // The runtime whose inventory was read, kept so that stopAll names the same incarnation.
  let humanRuntime: { client: HumanTerminalRuntime; incarnation: string } | undefined;

  const readSettings = () => {
    const { apiBase, apiToken } = desktop.settings();
    return { apiBase, apiToken };
  };
  // Compares the supervisor by reference and the settings by value: a token saved in the middle of
  // a quit makes this false, and the next assertion throws.
  const isSourceInPlace = () => {
    const { apiBase, apiToken } = desktop.settings();
    const { brain, settings } = source ?? {};
    return desktop.brainSupervisor() === brain && apiBase === settings?.apiBase && apiToken === settings?.apiToken;
  };
  /** A quit works against the brain and the settings that it began with, or not at all. */
  const assertQuitSourceCurrent = () => {
    if (!source) return;
    if (!isSourceInPlace() || !(detachCompleted || source.isSameBrain())) throw new Error(QUIT_SOURCE_CHANGED);
  };
  const brainEndpoint = (): Endpoint | undefined => {
    const { apiBase, apiToken } = desktop.settings();
    return desktop.brainSupervisor() && apiToken ? { apiBase, apiToken } : undefined;
  };

  async function readQuitHumanInventory() {
    assertQuitSourceCurrent();
    const endpoint = brainEndpoint();
    const client = endpoint && desktop.humanRuntime?.(endpoint);
    // Throws instead of answering an empty list, so that an unreachable runtime is not taken for
    // one without terminals.
    if (!client) throw new Error("runtime_endpoint_unavailable");
    const inventory = await client.status();
    // The source may have changed during the wait; the incarnation is kept only if it still holds.
    assertQuitSourceCurrent();
    humanRuntime = { client, incarnation: inventory.incarnation };
    return inventory;
  }

  async function chooseRuntimeQuit(wantsStop: boolean): Promise<"detach" | "stop" | "cancel"> {
    const brain = desktop.brainSupervisor();
    // The identity check is captured now and asked later. Without a brain it answers true, as
    // there is none that could change.
    source = { brain, settings: readSettings(), isSameBrain: brain?.captureRuntimeIdentity() ?? (() => true) };
    detachCompleted = false;
    // A second attempt must not stop terminals by the incarnation that the first one read.
    humanRuntime = undefined;
    if (!wantsStop) return "detach";
    // No human runtime gives an empty list and a count of 0 panes; a failed read gives undefined
    // and the sentence that the inventory is unavailable. The catch also swallows a changed
    // source, which the assertion after the message finds.
    const inventory = desktop.humanRuntime ? await readQuitHumanInventory().catch(() => undefined) : { terminals: [] };
    const panes = inventory?.terminals.filter(({ status }) => LIVE_STATES.includes(status));
    const pressed = await desktop.showMessage({
      title: "ZOVA",
      message: "Quit and stop ZOVA?",
      detail: [
        panes
          ? `Current human panes: ${panes.length}. ${panes.map(({ terminalId }) => terminalId).join(", ")}`.trimEnd()
          : "Human runtime inventory is unavailable; this is not an all-clear.",
        `Last observed managed jobs: ${desktop.inFlightJobCount()}.`,
        "Stop affects this local runtime, including seats and human panes attached from another UI. Pending approvals are never approved by quitting.",
      ].join("\n\n"),
      buttons: ["Stop runtime and quit", "Cancel"],
      defaultId: 1,
      cancelId: 1,
    });
    assertQuitSourceCurrent();
    return pressed === 0 ? "stop" : "cancel";
  }

  // Tries the full handoff first. When that fails, it keeps what was committed, lets go of the
  // rest step by step and still finishes; a changed source makes it throw.
  async function detachRuntimeForQuit(): Promise<void> {
    assertQuitSourceCurrent();
    const brain = desktop.brainSupervisor();
    const runner = desktop.runnerSupervisor();
    const views = desktop.humanTerminals();
    const endpoint = brainEndpoint();
    const committed: { brain?: RuntimeDetachHandle; runner?: RuntimeDetachHandle } = {};
    // Notes a handle as committed only after its commit went through, so the fallback can tell the
    // two cases apart. The spread copies own properties only, so a handle's functions must sit on
    // the object itself.
    const remember = <Handle extends RuntimeDetachHandle>(name: keyof typeof committed, handle: Handle): Handle => ({
      ...handle,
      commit: async () => {
        await handle.commit();
        committed[name] = handle;
      },
    });
    try {
      if (!brain || !endpoint) throw runtimeDetachUnavailable();
      const broker = createRunnerRuntimeClient({ apiBase: endpoint.apiBase, operatorToken: endpoint.apiToken });
      await views?.captureQuitSnapshot();
      await finishRuntimeHandoff({
        prepareBrain: async () => {
          const handle = await brain.prepareDetach();
          return remember("brain", { ...handle, current: () => isSourceInPlace() && handle.current() });
        },
        prepareRunner: async () => {
          // A runner that can't live on alone ends here; the brain lives on without it.
          const handle = await runner?.prepareDetach().catch(() => runner.prepareDetach(true));
          return handle && remember("runner", handle);
        },
        registerIndependent: (registration) => broker.independent(registration),
        detachViews: async () => views?.detachAllSessions(),
      });
      console.log("[desktop] Quit: runtime handoff completed; runtime left running.");
    } catch (error) {
      // A changed source ends the quit here, before the fallback touches the runner or the brain.
      assertQuitSourceCurrent();
      console.log(
        `[desktop] Quit: handoff unavailable; retaining committed runtimes and draining only unacknowledged owned children. ${safeReason(error)}`,
      );
      // Each part has its own leaveRuntime, so a failure in one doesn't skip the next. If the
      // brain had committed and the runner had not, the runner gets prepareDetach(true) and the
      // brain is only forgotten.
      await leaveRuntime(() => (committed.runner ? committed.runner.forget() : runner?.prepareDetach(true)));
      await leaveRuntime(async () => {
        const handle = committed.brain ?? (await brain?.prepareDetach(true));
        handle?.forget();
      });
      await leaveRuntime(() => views?.detachAllSessions());
    }
    // Set before the last check, since a brain that was let go need not match its captured
    // identity.
    detachCompleted = true;
    assertQuitSourceCurrent();
  }

  // With a brain to ask, the stop is judged by the counts it answers; without one, the views are
  // closed from here and what stays open is only logged.
  async function stopHumanRuntimeForQuit(): Promise<void> {
    assertQuitSourceCurrent();
    const views = desktop.humanTerminals();
    const sessions = (await views?.captureQuitSnapshot()) ?? [];
    if (!brainEndpoint()) {
      if (views) await closeLocalHumanPanesForQuit(views, sessions);
      return;
    }
    if (!desktop.humanRuntime) return;
    // `choose` goes on without an inventory; here a failed read is thrown and the stop doesn't
    // proceed.
    if (!humanRuntime) await readQuitHumanInventory();
    assertQuitSourceCurrent();
    const answer = await humanRuntime?.client.stopAll(humanRuntime.incarnation);
    assertQuitSourceCurrent();
    const { running = 0, terminating = 0, uncertain = 0 } = answer?.counts ?? {};
    if (running + terminating + uncertain > 0) throw new Error("termination_uncertain");
  }

  async function drainRunner(): Promise<void> {
    assertQuitSourceCurrent();
    const runner = desktop.runnerSupervisor();
    if (!runner) return;
    const endpoint = brainEndpoint();
    if (!endpoint) return runner.stop(DRAIN_RUNNER_WITHIN_MS);
    let proven = true;
    try {
      await runner.stopKnown({ apiBase: endpoint.apiBase, operatorToken: endpoint.apiToken }, DRAIN_RUNNER_WITHIN_MS);
    } catch (error) {
      // An unproven stop is let through only when no runner child is running here; other failures,
      // and an unproven stop with a live child, end the step.
      if (safeReason(error) !== "runtime_stop_unproven" || runner.isRunning()) throw error;
      proven = false;
    }
    assertQuitSourceCurrent();
    const { host, lifecycleUnknown } = runner.getStatus();
    // A stop that went through still isn't proof when the lifecycle is unknown. That is logged and
    // not thrown, so the quit goes on.
    if (proven && !lifecycleUnknown) return;
    console.error(
      `[desktop] Quit could not prove the runtime lifecycle of runner host ${host}: this process holds no runner child and the brain describes none it can stop. Nothing was reported stopped; a later launch rotates the launch lease, which fences anything that did survive.`,
    );
  }

  async function stopBrain(): Promise<void> {
    assertQuitSourceCurrent();
    await desktop.brainSupervisor()?.stop();
  }

  function reportRuntimeQuitFailure(error: unknown): void {
    const refused = error === undefined ? undefined : safeReason(error);
    console.error(
      `[desktop] Runtime quit did not complete; ownership retained for recovery.${refused ? ` refused=${refused}` : ""}`,
    );
    const detail =
      "The app has not quit. Some shutdown actions may already have completed. Retry Stop to recheck the current runtime; unproven work is not reported as stopped.";
    void desktop
      .showMessage({
        title: "ZOVA",
        message: "ZOVA could not verify runtime shutdown or handoff.",
        detail: refused ? `${detail}\n\nWhat refused: ${refused}` : detail,
        buttons: ["OK"],
        defaultId: 0,
        cancelId: 0,
      })
      .catch(() => {});
  }

  return {
    choose: chooseRuntimeQuit,
    detach: detachRuntimeForQuit,
    beforeStop: stopHumanRuntimeForQuit,
    drainRunner,
    stopBrain,
    onError: reportRuntimeQuitFailure,
    onDetachError: (error) =>
      console.log(`[desktop] Quit: desktop teardown incomplete; closing anyway. ${safeReason(error)}`),
    /** For the steps of a quit that the main process adds. */
    assertQuitSourceCurrent,
  } satisfies Partial<QuitOperations> & { assertQuitSourceCurrent(): void };
}

/** Panes that can't be closed don't hold the quit up, but they are named. */
async function closeLocalHumanPanesForQuit(views: HumanTerminalViews, sessionIds: string[]): Promise<void> {
  // Three ends: undefined when the panes closed, the retained ids when closing failed, and the ids
  // passed in after 5000 ms. The timeout only ends the wait, not the closing, and its timer
  // doesn't keep the process alive.
  const unclosed = await Promise.race([
    views.closeAllSessions().then(
      () => undefined,
      (error: { retained?: string[] }) => error.retained ?? [],
    ),
    sleep(CLOSE_PANES_WITHIN_MS, sessionIds, { ref: false }),
  ]);
  if (!unclosed) return;
  // An empty list is truthy and gets here: a failure without `retained` is reported as an unnamed
  // pane.
  const names = unclosed.join(", ") || "an unnamed human pane";
  console.error(
    `[desktop] Quit left ${names} unclosed: no reachable runtime to prove a close against. Nothing was reported stopped.`,
  );
}

/** The quit goes on whatever happens to this last try. */
async function leaveRuntime(step: () => unknown): Promise<void> {
  try {
    await step();
  } catch {
    // Nobody is left to act on it.
  }
}
