import { createApprovalsMonitor } from "../lib/approvals-monitor.ts";
import type { Desktop } from "./context.ts";
import { refreshTray } from "./tray.ts";

/** The monitors hold the client that they were made with, so each change of it makes them anew. */
export function restartMonitors(desktop: Desktop): void {
  stopMonitors(desktop);
  const { client, approvalNotifier, consent, settings } = desktop;
  desktop.approvalsMonitor = createApprovalsMonitor(client, {
    onNewApproval: approvalNotifier.notify,
    onState(state) {
      desktop.approvals = state;
      approvalNotifier.reconcile(state.pending);
      refreshTray(desktop);
      if (state.online) void consent.refresh();
    },
  });
  desktop.approvalsMonitor.start(settings.profile.pollIntervalMs);
}

export function stopMonitors(desktop: Desktop): void {
  desktop.approvalsMonitor?.stop();
}
