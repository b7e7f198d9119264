/*
 * Shows the session's health as a button that opens a popover with the facts, a way into the
 * settings and the dismissed notices. Summary, tooltip and facts arrive ready-made from the
 * parent; the open flag is the one piece of state kept here. Actions that lead elsewhere close the
 * popover first, while restoring a notice leaves it open so that several can be restored in a row.
 */
import { useState } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { Button } from "../controls/button.tsx";
import { cn } from "../controls/cn.ts";
import { IconAttention } from "../controls/icons.tsx";
import { Popover } from "../controls/popover.tsx";
import { countOf } from "../count-of.ts";
import type { RuntimeNotice, RuntimeNoticeAction } from "../notices/runtime-notice.ts";
import { type HealthSummary, systemsSummary } from "./system-health.ts";

export interface SessionStatusPillProps {
  state: DesktopState | null;
  summary: HealthSummary;
  tooltip: string;
  facts: readonly string[];
  collapsedNotices: readonly RuntimeNotice[];
  onOpenSettings: () => void;
  onNoticeAction: (action: RuntimeNoticeAction) => void;
  onRestoreNotice: (noticeId: string) => void;
}

/** The health at a glance; a press tells the rest. */
export function SessionStatusPill({ state, summary, tooltip, facts, ...rest }: SessionStatusPillProps) {
  const { collapsedNotices, onOpenSettings, onNoticeAction, onRestoreNotice } = rest;
  const [open, setOpen] = useState(false);
  const folded = collapsedNotices.length;
  // Goes into the aria-label, which replaces the button's content for a screen reader, the visible
  // count included.
  const notices = folded > 0 ? `, ${countOf(folded, "dismissed notice")}` : "";
  // Wraps an action into a click handler that closes the popover first, so it doesn't stay open
  // over whatever the action brings up.
  const closeAnd = (action: () => void) => () => {
    setOpen(false);
    action();
  };
  // Null without a state; the settings button then shows an idle dot and "Status unavailable".
  // This covers the systems check alone, so it can differ from the summary on the trigger.
  const systems = state && systemsSummary(state.preflight, state.readinessMeta);

  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      label="Session status"
      className="status-cluster-popover"
      trigger={(attributes) => (
        <button
          type="button"
          {...attributes}
          className={cn("status-cluster-trigger", summary.tone)}
          aria-label={`Session status: ${summary.label}${notices}`}
          title={tooltip}
        >
          <StatusDot tone={summary.tone} />
          {summary.label}
          {folded > 0 && (
            <span className="status-cluster-count">
              <IconAttention size={12} />
              {folded}
            </span>
          )}
        </button>
      )}
    >
      <ul className="status-cluster-facts">
        {facts.map((fact) => (
          <li key={fact}>{fact}</li>
        ))}
      </ul>
      <Button size="sm" title="Open Status in Settings" onClick={closeAnd(onOpenSettings)}>
        <StatusDot tone={systems?.tone ?? "idle"} />
        {systems?.label ?? "Status unavailable"}
      </Button>
      {folded > 0 && (
        <section aria-label="Dismissed notices" className="status-cluster-notices">
          {collapsedNotices.map(({ id, text, action }) => (
            <div key={id}>
              <p>{text}</p>
              {action && (
                <Button size="sm" onClick={closeAnd(() => onNoticeAction(action))}>
                  {action.label}
                </Button>
              )}
              <Button
                size="sm"
                variant="ghost"
                title="Put this notice back above the surface"
                onClick={() => onRestoreNotice(id)}
              >
                Show again
              </Button>
            </div>
          ))}
        </section>
      )}
    </Popover>
  );
}

/**
 * Hidden from screen readers, so a caller has to tell the tone in words beside it.
 */
export function StatusDot({ tone }: Pick<HealthSummary, "tone">) {
  return <span className={cn("sysline-dot", tone)} aria-hidden="true" />;
}
