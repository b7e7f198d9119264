/*
 * Builds the desktop around a window that is already open and starts its background work.
 * runDesktop registers the requests and the tray, then returns while startRuntime is still
 * bringing up the brain, the monitors and the runner one after another.
 */
import type { ShellWindow } from "@zova/shell/shell";
import { safeReason } from "../lib/debug-mode.ts";
import { publishLaneDefaults } from "../lib/lane-settings.ts";
import { fixSpawnPath } from "../lib/tool-path.ts";
import { startBrain } from "./brain-link.ts";
import type { Desktop } from "./context.ts";
import { createDesktop, type DesktopParts } from "./create-desktop.ts";
import { debugBanner } from "./debug-banner.ts";
import { keepMainWindow } from "./main-window.ts";
import { restartMonitors } from "./monitors.ts";
import { registerRequests } from "./register-requests.ts";
import { startRunner } from "./runner-link.ts";
import { refreshTray, registerPaletteShortcut } from "./tray.ts";

/** Everything behind the first window. */
export function runDesktop(parts: DesktopParts, window: ShellWindow): Desktop {
  fixSpawnPath();
  const desktop = createDesktop(parts);
  keepMainWindow(desktop, window);
  registerRequests(desktop);
  refreshTray(desktop);
  void registerPaletteShortcut(desktop);
  // Not awaited: windows may already ask while bootComplete is still unset.
  void startRuntime(desktop);
  recordLaunch(desktop);
  return desktop;
}

/**
 * The order matters: the monitors start after the brain's start has settled, and the runner comes
 * last. Publishing the crew and the cleanup handle their own failures, so neither keeps the runner
 * from starting.
 */
async function startRuntime(desktop: Desktop): Promise<void> {
  await startBrain(desktop);
  desktop.debug.debugLine(debugBanner(desktop));
  desktop.bootComplete = true;
  void desktop.revision.follow();
  restartMonitors(desktop);
  // A brain that can't be reached now learns them with the next start.
  await publishLaneDefaults(desktop.client, desktop.settings.profile.crew).catch(() => {});
  await clearStaleFirstTask(desktop);
  await startRunner(desktop);
}

/** Nobody waits any more for the first task of an earlier start. */
async function clearStaleFirstTask({ client }: Desktop): Promise<void> {
  try {
    const { tasks, jobs, approvals } = await client.cleanupQuickstart();
    // An ordinary start clears nothing and stays silent; a single leftover job is enough for the
    // log line.
    if (tasks + jobs + approvals === 0) return;
    console.log(`[quickstart] cleared stale first-task — ${tasks} task(s), ${jobs} job(s), ${approvals} approval(s)`);
  } catch (error) {
    console.warn(`[quickstart] boot cleanup skipped: ${safeReason(error)}`);
  }
}

function recordLaunch({ gate, recordEvent }: Desktop): void {
  recordEvent({ name: "app.launch" });
  // An unarmed gate neither refuses nor passes anybody, so it records just the launch.
  if (gate.identityState() !== "unarmed") {
    const name = gate.locked() ? "identity.gate_refused" : "identity.gate_passed";
    recordEvent({ name, surface: "desktop", trigger: "launch" });
  }
  // The monitor event only observes: Node still ends the process as it would without this
  // listener.
  process.on("uncaughtExceptionMonitor", () => recordEvent({ name: "app.crash.main", reason: "uncaught-exception" }));
}
