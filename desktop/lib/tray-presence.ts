/*
 * Turns a snapshot of the brain and its pending approvals into the tray's tooltip, state and menu.
 * Nothing is kept between calls, so a change shows only when trayOptions is called again with a
 * new presence. The clicks lead to the actions that the caller passes in.
 */
import type { TrayOptions } from "@zova/shell/shell";

const APPROVALS_IN_MENU = 10;

/** Opens the command palette from any program. */
export const GLOBAL_PALETTE_SHORTCUT = "Control+Shift+Space";

export interface TrayPresence {
  online: boolean;
  apiBase: string;
  /**
   * The order counts: the first ten get a menu entry, while heading and tooltip use the full
   * length.
   */
  pending: readonly { id: string; kind: string; requestedBy: string }[];
  lastError: string | null;
  /** While the brain starts: how far it is. */
  bootLine: string | null;
}

export interface TrayActions {
  open(): void;
  review(approvalId: string): void;
  quit(): void;
  quitAndStop(): void;
}

/** The operator's glance at the brain and at what waits for a decision, while every window may be closed. */
export function trayOptions(presence: TrayPresence, actions: TrayActions): TrayOptions {
  const { online, pending } = presence;
  const reviews = pending.slice(0, APPROVALS_IN_MENU).map(({ id, kind, requestedBy }) => ({
    label: `Review ${kind} request · ${requestedBy}`,
    // The id is bound when the menu is built, so an entry opens the approval it was made for, even
    // if the list has changed since.
    clicked: () => actions.review(id),
  }));
  // Attention needs both a brain online and something pending. Offline with 3 pending the state is
  // calm and the tooltip gives no count, but the menu still lists them.
  return {
    tooltip: trayPresenceTooltip(online, pending.length),
    state: online && pending.length > 0 ? "attention" : "calm",
    clicked: actions.open,
    menu: [
      { label: brainLine(presence), enabled: false },
      "separator",
      { label: "Open ZOVA", clicked: actions.open },
      "separator",
      { label: `Approvals (${pending.length})`, enabled: false },
      ...(reviews.length > 0 ? reviews : [{ label: "No pending approvals", enabled: false }]),
      "separator",
      { label: "Quit ZOVA", clicked: actions.quit },
      { label: "Quit and stop ZOVA…", clicked: actions.quitAndStop },
    ],
  };
}

export function trayPresenceTooltip(online: boolean, pendingCount: number): string {
  return online ? `ZOVA, ${pendingCount} pending approval(s)` : "ZOVA, brain offline";
}

function brainLine({ online, apiBase, lastError, bootLine }: TrayPresence): string {
  if (online) return `Brain online, ${apiBase}`;
  // Only null falls through: the boot line comes first, then the last error, then the fixed word.
  return bootLine ?? `Brain offline, ${lastError ?? "unreachable"}`;
}
