import { registerDeskAppearanceIpc } from "../lib/desk-appearance.ts";
import { installGitHubIpcGate, registerContinueWithoutSignIn } from "../lib/github-gate.ts";
import { createRequestHandlers } from "../lib/request-handlers.ts";
import { registerSettingsRequests } from "../lib/settings-ipc.ts";
import { registerChatRequests } from "./chat-requests.ts";
import { collectState } from "./collect-state.ts";
import type { Desktop } from "./context.ts";
import { restartMonitors } from "./monitors.ts";
import { restartRunner, restartRunnerForEnvPreference } from "./runner-link.ts";

/** Everything that a window can ask, behind the sign-in gate. */
export function registerRequests(desktop: Desktop): void {
  const { shell, gate, settings, appearance, dataDir, recordEvent } = desktop;
  const handlers = createRequestHandlers(installGitHubIpcGate(shell.requests, gate.locked));
  const { handle } = handlers;

  handle("getState", () => collectState(desktop));
  handle("pickFolder", () => shell.pickDirectory({ title: "Pick the folder your crew works in" }, desktop.mainWindow));
  handle("refreshReadiness", async () => (await desktop.readiness.refresh()).report?.vendors ?? null);
  handle("setFleet", ({ counts }) => desktop.client.setFleet(counts));
  handle("setFleetResizerFrozen", ({ frozen }) => desktop.client.setFleetResizer(frozen));
  handle("setFullAuto", ({ enabled }) => desktop.consent.set(enabled === true));

  registerChatRequests(handlers, desktop);
  registerSettingsRequests(handlers, {
    settings,
    recordEvent,
    collectState: () => collectState(desktop),
    reconnect() {
      desktop.reconnect();
      restartMonitors(desktop);
      void restartRunner(desktop);
    },
    restartRunnerForEnvPreference: (why) => restartRunnerForEnvPreference(desktop, why),
  });
  registerContinueWithoutSignIn(handlers, {
    dataDir,
    gate,
    restartJobMonitor: () => restartMonitors(desktop),
  });
  registerDeskAppearanceIpc(handlers, appearance, { mayOwn: (id) => id === desktop.mainWindow?.id });
  handlers.registerUnbuiltChannels();
}
