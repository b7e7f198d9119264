/*
 * Polls the brain for approvals and jobs and passes what it learns to the notifier, the tray, the
 * attention signals and the main window. `restartMonitors` replaces both monitors and starts the
 * schedules, and `stopMonitors` ends the same three. The monitors are kept on `desktop`, so that
 * either function finds the ones that run.
 */
import { createApprovalsMonitor } from "../lib/approvals-monitor.ts";
import { createJobTerminalMonitor, handleTerminalJob } from "../lib/job-terminal-monitor.ts";
import type { Desktop } from "./context.ts";
import { focusedChatId, pushToMainWindow } from "./main-window.ts";
import { refreshTray } from "./tray.ts";

/** The monitors hold the client that they were made with, so each change of it makes them anew. */
export function restartMonitors(desktop: Desktop): void {
  // Comes first because the fields are overwritten below: the old monitors could no longer be
  // reached to stop them.
  stopMonitors(desktop);
  const { client, approvalNotifier, consent, settings } = desktop;
  const { remember } = desktop.revision;
  const refreshConsent = remember(consent.refresh, (status) => status !== null);
  const approvals = { listPendingApprovals: remember(client.listPendingApprovals) };
  const jobs = { getRunner: remember(client.getRunner), listDispatchJobs: remember(client.listDispatchJobs) };
  desktop.approvalsMonitor = createApprovalsMonitor(approvals, {
    onNewApproval: approvalNotifier.notify,
    // The state is stored before `refreshTray`, which is given nothing but the desktop.
    onState(state) {
      desktop.approvals = state;
      approvalNotifier.reconcile(state.pending);
      refreshTray(desktop);
      if (state.online) void refreshConsent();
    },
  });
  // The interval is handed over as a number, so a changed setting counts from the next restart.
  desktop.approvalsMonitor.start(settings.profile.pollIntervalMs);
  desktop.jobMonitor = createJobTerminalMonitor(jobs, {
    onTerminalObserved: (job) =>
      desktop.attention({ mode: "event", terminalTransitions: [job], focusedChatId: focusedChatId(desktop) }),
    onTerminalJob: (job) => handleTerminalJob(desktop, job),
    onLeftIdle: ({ id, chatId }) =>
      pushToMainWindow(desktop, "zova:job-idle-terminal", { chatId: chatId ?? "", jobId: id }),
  });
  desktop.jobMonitor.start(settings.profile.pollIntervalMs);
  desktop.schedules.start();
}

/**
 * Also works before the first start, when there are no monitors yet.
 */
export function stopMonitors(desktop: Desktop): void {
  desktop.approvalsMonitor?.stop();
  desktop.jobMonitor?.stop();
  desktop.schedules.stop();
}
