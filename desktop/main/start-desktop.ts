import type { Shell } from "@zova/shell/shell";
import { startDebugMode } from "../lib/debug-mode.ts";
import { setAutoContinueEnvironment } from "../lib/settings-ipc.ts";
import { loadSettingsWithSettledHealth, settingsHealthReport } from "../lib/settings-profile.ts";
import { createSettingsStore } from "../lib/settings-store.ts";
import { fixSpawnPath } from "../lib/tool-path.ts";
import { startBrain } from "./brain-link.ts";
import type { Desktop } from "./context.ts";
import { createDesktop } from "./create-desktop.ts";
import { debugBanner } from "./debug-banner.ts";
import { openMainWindow } from "./main-window.ts";
import { restartMonitors } from "./monitors.ts";
import { registerRequests } from "./register-requests.ts";
import { startRunner } from "./runner-link.ts";
import { refreshTray, registerPaletteShortcut } from "./tray.ts";

/** Opens the window as soon as the shell can; what the window works with comes up behind it. */
export async function startDesktop(start: {
  dataDir: string;
  appVersion: string;
  shell: Promise<Shell>;
  /** Everything that the desktop holds has ended. */
  exit(): void;
}): Promise<Desktop> {
  const { dataDir } = start;
  fixSpawnPath();
  const debug = startDebugMode(process.env, dataDir);
  const loaded = await loadSettingsWithSettledHealth(dataDir);
  const complaint = settingsHealthReport(dataDir, loaded.health);
  if (complaint) console.error(complaint);
  const settings = createSettingsStore(dataDir, loaded);
  setAutoContinueEnvironment(settings.profile.autoContinue);

  const desktop = createDesktop({ ...start, debug, settings, shell: await start.shell });
  registerRequests(desktop);
  await openMainWindow(desktop);
  refreshTray(desktop);
  void registerPaletteShortcut(desktop);
  void startRuntime(desktop);
  desktop.recordEvent({ name: "app.launch" });
  process.on("uncaughtExceptionMonitor", () =>
    desktop.recordEvent({ name: "app.crash.main", reason: "uncaught-exception" }),
  );
  return desktop;
}

async function startRuntime(desktop: Desktop): Promise<void> {
  await startBrain(desktop);
  desktop.debug.debugLine(debugBanner(desktop));
  desktop.bootComplete = true;
  restartMonitors(desktop);
  await startRunner(desktop);
}
