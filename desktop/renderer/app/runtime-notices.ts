/*
 * Turns the desktop state into at most one notice, with an id, a text and an action. Being offline
 * is looked at first, and the runner's condition counts only when the service answers. The ids
 * matter beyond display, since folding a notice into the status bar is remembered by id.
 */
import type { DesktopState } from "../../shared/desktop-state.ts";
import { BRAIN_STARTING_NOTE, brainStartingText, cleanNote, runnerBanner } from "../health/system-health.ts";
import type { RuntimeNotice } from "../notices/runtime-notice.ts";

/** What keeps the agents from working, in one line. */
export function runtimeNotices(state: DesktopState): RuntimeNotice[] {
  // Offline has two readings: with brainBoot present the service is still starting, which is
  // information; without it the service is unreachable, which is an error and leads to the
  // settings form.
  if (!state.online)
    return [state.brainBoot ? startingNotice(state.brainBoot.elapsedMs) : offlineNotice(state.lastError)];
  const banner = runnerBanner(state);
  if (!banner) return [];
  return [{ id: runnerNoticeId(state), ...banner, action: { kind: "open-status", label: "See details" } }];
}

function startingNotice(elapsedMs: number): RuntimeNotice {
  return {
    id: "brain-booting",
    tone: "info",
    text: `${brainStartingText(elapsedMs)} — ${BRAIN_STARTING_NOTE}`,
    action: { kind: "open-status", label: "See details" },
  };
}

function offlineNotice(lastError: string): RuntimeNotice {
  return {
    id: "control-plane-offline",
    tone: "error",
    text: `ZOVA's local service isn't responding (${cleanNote(lastError, "unreachable")}). Restart ZOVA, or check the connection in Settings.`,
    action: { kind: "open-settings", label: "Open Settings" },
  };
}

/**
 * Each condition has its own id, so folding one does not hide the next. No status gives
 * "runner-starting"; the phase "live" with runnerLive false gives "runner-heartbeat-stale".
 */
function runnerNoticeId({ runnerStatus, runnerLive }: DesktopState): string {
  const phase = runnerStatus?.phase ?? "starting";
  if (phase !== "live") return `runner-${phase}`;
  // "runner-unsandboxed" has to match the standing notice in notices.ts, or folding it would no
  // longer be remembered across starts.
  return runnerLive ? "runner-unsandboxed" : "runner-heartbeat-stale";
}
