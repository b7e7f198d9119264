/*
 * Records what a terminal last did and derives its pane's status from that. Input, output and exit
 * each yield a new activity for the caller to keep, and the status is computed from it against the
 * given time. Silence alone turns `working` into `idle`, so a caller has to ask again to notice
 * it.
 */
import type { PaneDisplayStatus } from "./pane-status.ts";
import { looksLikePermissionPrompt, PERMISSION_HEURISTIC_WINDOW_CHARS } from "./permission-prompt.ts";

export const TERMINAL_IDLE_TIMEOUT_MS = 10_000;

/** What was last heard of a terminal. */
export interface TerminalActivity {
  lastActivityAt: number | null;
  exitCode: number | null;
  /** The end of what it wrote since the last input. */
  outputTail: string;
}

export const INITIAL_TERMINAL_ACTIVITY: Readonly<TerminalActivity> = {
  lastActivityAt: null,
  exitCode: null,
  outputTail: "",
};

export function applyTerminalActivityEvent(
  activity: TerminalActivity,
  event: { kind: "input" | "output"; data: string },
  now = Date.now(),
): TerminalActivity {
  // Input clears the tail, so a question that was just answered no longer counts as open.
  const outputTail =
    event.kind === "input" ? "" : (activity.outputTail + event.data).slice(-PERMISSION_HEURISTIC_WINDOW_CHARS);
  return { ...activity, lastActivityAt: now, outputTail };
}

export function applyTerminalExit(activity: TerminalActivity, exitCode: number): TerminalActivity {
  return { ...activity, exitCode };
}

export function terminalPaneStatus(
  activity: TerminalActivity,
  seen: boolean,
  { vendorId, now = Date.now() }: { vendorId?: string; now?: number } = {},
): PaneDisplayStatus {
  const permissionPromptDetected = looksLikePermissionPrompt(activity.outputTail, vendorId);
  return resolveTerminalPaneStatus({ ...activity, seen, permissionPromptDetected }, now);
}

export function resolveTerminalPaneStatus(
  terminal: Pick<TerminalActivity, "lastActivityAt" | "exitCode"> & {
    seen: boolean;
    permissionPromptDetected: boolean;
  },
  now: number,
  idleTimeoutMs = TERMINAL_IDLE_TIMEOUT_MS,
): PaneDisplayStatus {
  const { lastActivityAt, exitCode, seen } = terminal;
  // The exit is judged first, as a question left in the tail can't be answered any more.
  if (exitCode !== null) {
    if (exitCode !== 0) return "failed";
    return seen ? "idle" : "review";
  }
  // Outranks the clock: a tool that waits for an answer is silent and would otherwise turn `idle`.
  if (terminal.permissionPromptDetected) return "permission";
  return lastActivityAt !== null && now - lastActivityAt < idleTimeoutMs ? "working" : "idle";
}
