/*
 * Brings up the window first and the rest of the desktop beside it. Settings, gate and request
 * handlers are prepared while the shell and the larger module load; once the window is open,
 * runDesktop receives all of them and completes the desktop.
 */
import { githubIdentityGateRequired } from "@zova/client/github-identity-gate";
import type { Shell } from "@zova/shell/shell";
import { startDebugMode } from "../lib/debug-mode.ts";
import { createDeskAppearance, registerDeskAppearanceIpc } from "../lib/desk-appearance.ts";
import { createGitHubGate, installGitHubIpcGate } from "../lib/github-gate.ts";
import { createRequestHandlers } from "../lib/request-handlers.ts";
import { loadSettingsWithSettledHealth, settingsHealthReport } from "../lib/settings-profile.ts";
import { createSettingsStore } from "../lib/settings-store.ts";
import type { Desktop } from "./context.ts";
import { openWindow } from "./open-window.ts";

/**
 * Opens the window as soon as the shell can. Only what the window needs is imported above: everything else loads
 * beside it, and what the page asks meanwhile waits.
 */
export async function startDesktop(start: {
  dataDir: string;
  appVersion: string;
  shell: Promise<Shell>;
  /** Everything that the desktop holds has ended. */
  exit(): void;
}): Promise<Desktop> {
  const { dataDir } = start;
  // Started here but awaited only after the window is open, so loading overlaps with the steps
  // between.
  const rest = import("./run-desktop.ts");
  const debug = startDebugMode(process.env, dataDir);
  const loaded = await loadSettingsWithSettledHealth(dataDir);
  // A complaint about the settings is printed and the start goes on.
  const complaint = settingsHealthReport(dataDir, loaded.health);
  if (complaint) console.error(complaint);
  const settings = createSettingsStore(dataDir, loaded);
  const gate = createGitHubGate({
    required: githubIdentityGateRequired({ env: process.env }),
    dataDir,
    // Read on each call, so a credential stored later counts too.
    hasCredential: () => settings.profile.githubCredential !== undefined,
  });

  const shell = await start.shell;
  const appearance = createDeskAppearance(shell.theme);
  // The gate wraps the requests before any handler is registered, and gets locked as a function,
  // so the answer can change while the desktop runs.
  const requests = createRequestHandlers(installGitHubIpcGate(shell.requests, gate.locked));
  let desktop: Desktop | undefined;
  // Until runDesktop has returned, the first window is the main one; from then on
  // desktop.mainWindow decides.
  const isMain = (windowId: number) => windowId === (desktop?.mainWindow ?? window).id;
  registerDeskAppearanceIpc(requests, appearance, { mayOwn: isMain });
  const window = await openWindow({ shell, appearance, dataDir });

  const { runDesktop } = await rest;
  desktop = runDesktop({ ...start, shell, debug, settings, gate, appearance, requests }, window);
  return desktop;
}
