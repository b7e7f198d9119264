/*
 * Draws the window's footer from a single desktop state, working out its texts anew on each
 * render. The health summary, tooltip and facts go to the status pill along with the props that
 * the footer doesn't use itself. The decisions button and the consent button both open Control.
 * With a null state the footer still renders, with health and consent shown as unknown.
 */
import type { DesktopState } from "../../shared/desktop-state.ts";
import { FLEET_VENDORS } from "../../shared/fleet.ts";
import { cn } from "../controls/cn.ts";
import { countOf } from "../count-of.ts";
import { waitingDecisions } from "../decisions/waiting-decisions.ts";
import { isActiveJob } from "../jobs/job-status.ts";
import type { RuntimeNotice, RuntimeNoticeAction } from "../notices/runtime-notice.ts";
import { buildLaneStatuses } from "../vendors/lane-status.ts";
import { SessionStatusPill } from "./session-status-pill.tsx";
import { consentText, healthSummary, runnerDot } from "./system-health.ts";
import "./status-bar.css";

export interface StatusBarProps {
  state: DesktopState | null;
  /** Notices that the operator folded away. */
  collapsedNotices: readonly RuntimeNotice[];
  onOpenControl: () => void;
  onOpenSettings: () => void;
  onNoticeAction: (action: RuntimeNoticeAction) => void;
  onRestoreNotice: (noticeId: string) => void;
}

/** The window's footer: health, waiting decisions, and the standing consent. */
export function StatusBar({ state, onOpenControl, ...pill }: StatusBarProps) {
  // Zero before the first read, which keeps the decisions button away altogether.
  const waiting = state ? countWaiting(state) : 0;
  const decisions = `${countOf(waiting, "decision")} waiting`;
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: as the page's own footer it is a landmark.
    <footer className="status-bar" aria-label="Workspace status">
      <SessionStatusPill
        {...pill}
        state={state}
        summary={healthSummary(state)}
        tooltip={state?.brainBoot?.detail ?? runnerDot(state)}
        facts={statusFacts(state)}
      />
      {waiting > 0 && (
        <button type="button" className="status-bar-decisions" onClick={onOpenControl}>
          {decisions}
        </button>
      )}
      <button
        type="button"
        className={cn("consent-fact", state?.consentAll?.enabled && "armed")}
        title="Open Control to change standing consent"
        onClick={onOpenControl}
      >
        <span className="consent-fact-dot" aria-hidden="true" />
        <span>{consentText(state?.consentAll ?? null)}</span>
        <span>Control ›</span>
      </button>
    </footer>
  );
}

function countWaiting(state: DesktopState): number {
  const { approvals, questions } = waitingDecisions(state);
  // Approvals and questions weigh the same: one approval and two questions make 3.
  return approvals.length + questions.length;
}

/** The popover's lines on what runs. */
function statusFacts(state: DesktopState | null): string[] {
  if (!state) return [runnerDot(null)];
  // Queued jobs are in this count too, since isActiveJob accepts both states.
  const running = state.dispatchJobs.filter(isActiveJob).length;
  const lanes = buildLaneStatuses({
    vendors: FLEET_VENDORS,
    readiness: state.readiness,
    meta: state.readinessMeta,
  });
  // The pill uses each line as its React key, so no two lines may be the same text. The optional
  // ones are spread from an empty array when they don't apply, and a lane gives its full sentence
  // just when its quota warns, otherwise the short chip.
  return [
    runnerDot(state),
    ...(state.brainBoot ? [state.brainBoot.detail] : []),
    ...(state.memoryDegraded
      ? ["Notes are saved, but the links between them did not update. Relations may be missing until ZOVA recovers."]
      : []),
    running === 0 ? "No agents running" : `${countOf(running, "agent")} running`,
    ...lanes.map(({ label, quota }) => `${label}: ${quota.tone === "warn" ? quota.sentence : quota.chip}`),
  ];
}
