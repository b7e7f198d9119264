import { createQuitCoordinator } from "../lib/quit-coordinator.ts";
import { createRuntimeQuit } from "../lib/runtime-quit.ts";
import type { Desktop } from "./context.ts";
import { rememberWindowPlacement } from "./main-window.ts";
import { restartMonitors, stopMonitors } from "./monitors.ts";
import { startRunner } from "./runner-link.ts";

/**
 * Ends the desktop in an order that loses no work: the brain and the runner are handed over, or stopped when the
 * person wants that; then the monitors end, and last the windows.
 */
export function createQuit(desktop: Desktop, exit: () => void): Desktop["quit"] {
  const runtime = createRuntimeQuit({
    settings: () => desktop.settings.profile,
    brainSupervisor: () => desktop.brain,
    runnerSupervisor: () => desktop.runner,
    humanTerminals: () => undefined,
    inFlightJobCount: () => desktop.jobsInFlight,
    showMessage: (box) => desktop.shell.showMessage(box),
  });
  const requestQuit = createQuitCoordinator({
    ...runtime,
    stopMonitor() {
      runtime.assertQuitSourceCurrent();
      stopMonitors(desktop);
    },
    onBegin(mode) {
      desktop.quitting = true;
      if (mode === "stop") desktop.brain?.prepareStop();
    },
    async quit() {
      desktop.quitting = true;
      await rememberWindowPlacement(desktop);
      await desktop.shell.close();
      exit();
    },
    onStay() {
      desktop.quitting = false;
    },
    onRefused({ relinquished }) {
      if (!relinquished) return;
      desktop.brain?.resumeSupervision();
      restartMonitors(desktop);
      void startRunner(desktop);
    },
  });
  return ({ stopRuntime } = { stopRuntime: false }) => requestQuit(stopRuntime);
}
