/*
 * Keeps the tray in step with the brain and the approvals, and registers the global shortcut for
 * the command palette. refreshTray builds the whole tray anew from the current state, so it has to
 * be called again after a change.
 */
import { GLOBAL_PALETTE_SHORTCUT, trayOptions } from "../lib/tray-presence.ts";
import type { Desktop } from "./context.ts";
import { focusMainWindow, openApprovalReview, pushToMainWindow } from "./main-window.ts";

/** Shows how the brain is and what waits for a decision, as it is now. */
export function refreshTray(desktop: Desktop): void {
  // News of the brain takes precedence over the last error of the approvals; its line also serves
  // as boot line, but only while boot is set.
  const { approvals, brainNews, settings } = desktop;
  desktop.shell.setTray(
    trayOptions(
      {
        ...approvals,
        lastError: brainNews.line ?? approvals.lastError,
        apiBase: settings.profile.apiBase,
        bootLine: brainNews.boot && brainNews.line,
      },
      {
        open: () => void focusMainWindow(desktop),
        review: (approvalId) => void openApprovalReview(desktop, approvalId),
        quit: () => desktop.quit(),
        quitAndStop: () => desktop.quit({ stopRuntime: true }),
      },
    ),
  );
}

export async function registerPaletteShortcut(desktop: Desktop): Promise<void> {
  const registered = await desktop.shell.registerShortcut(GLOBAL_PALETTE_SHORTCUT, async () => {
    // The window comes forward before the palette is asked to open in it.
    await focusMainWindow(desktop);
    pushToMainWindow(desktop, "zova:open-command-palette", null);
  });
  // A hidden shell gets no warning about a failed registration.
  if (registered || !desktop.shell.visible) return;
  console.warn(`[desktop] global shortcut ${GLOBAL_PALETTE_SHORTCUT} was not registered; in-window ⌘K still works`);
}
