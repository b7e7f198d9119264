/*
 * Shows what ZOVA does on its own, active items first and recently ended ones below, with buttons
 * to pause or resume. The list is derived from the desktop state, and the actions are handed in by
 * the parent. Each click goes through `act`, which marks the row as busy, waits for the parent's
 * promise and turns a rejection into an alert. A changed status shows once the parent passes new
 * state.
 */
import { useMemo, useState } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { Button } from "../controls/button.tsx";
import { reasonOf } from "../reason-of.ts";
import { type AutonomyCommitment, buildAutonomyCommitments } from "./autonomy-commitments.ts";

export interface CommitmentsPanelProps {
  state: DesktopState;
  /** Both fail with a sentence for the operator. */
  onPause: (commitment: AutonomyCommitment) => Promise<unknown>;
  /**
   * Takes the id of the job to go on from, not the id of the commitment.
   */
  onResume: (jobId: string) => Promise<unknown>;
}

/**
 * Limits the ended ones alone; active ones are all shown, since each must be within reach to be
 * stopped.
 */
const SHOWN_ENDED = 12;

/** All that goes on without the operator in view, findable and stoppable. */
export function CommitmentsPanel({ state, onPause, onResume }: CommitmentsPanelProps) {
  const { loopRuns, workflowRuns, dispatchJobs, schedules } = state;
  // Depends on the four lists and not on `state` as a whole, so a change elsewhere in the state
  // does not build and sort everything again.
  const { active, ended } = useMemo(
    () => buildAutonomyCommitments({ loopRuns, workflowRuns, dispatchJobs, schedules }),
    [loopRuns, workflowRuns, dispatchJobs, schedules],
  );
  // Names the row and the button, so that the row's buttons are disabled while only the pressed
  // one changes its label.
  const [busy, setBusy] = useState<{ id: string; action: "pause" | "resume" } | null>(null);
  const [fault, setFault] = useState<string | null>(null);

  // Shared by both buttons. The old fault is cleared first, so an alert on the page belongs to the
  // latest attempt.
  const act = async (id: string, action: "pause" | "resume", change: () => Promise<unknown>) => {
    setBusy({ id, action });
    setFault(null);
    try {
      await change();
    } catch (error) {
      setFault(reasonOf(error, action === "pause" ? "Pause failed." : "Resume failed."));
    }
    // Runs after a failure as well, since the catch above does not throw again; otherwise the row
    // would stay disabled.
    setBusy(null);
  };
  // The key carries the kind because ids come from four different sorts of record and need be
  // unique only within their own.
  const row = (commitment: AutonomyCommitment) => {
    const { id, resumeFromJobId } = commitment;
    return (
      <CommitmentRow
        key={`${commitment.kind}:${id}`}
        commitment={commitment}
        busyAction={busy?.id === id ? busy.action : null}
        onPause={() => act(id, "pause", () => onPause(commitment))}
        onResume={resumeFromJobId ? () => act(id, "resume", () => onResume(resumeFromJobId)) : undefined}
      />
    );
  };

  // The ended list arrives with the latest first, so cutting it at twelve drops the oldest.
  return (
    <section className="authority" aria-label="Commitments">
      <h3>Commitments</h3>
      <p className="page-note">
        Nothing runs that you cannot find here. Pause stops a commitment from advancing without deleting the record.
        Scheduled turns run only while live standing consent and hard budgets are both present.
      </p>
      <p>
        Auto-continue <strong>{state.settings.autoContinue ? "on" : "off"}</strong>
      </p>
      {fault && <p role="alert">{fault}</p>}
      {active.length + ended.length === 0 && <p className="page-note">No scheduled or autonomous commitments yet.</p>}
      {active.length > 0 && <ul aria-label="Active commitments">{active.map(row)}</ul>}
      {ended.length > 0 && (
        <>
          <h4>Recently ended</h4>
          <ul aria-label="Recent commitments">{ended.slice(0, SHOWN_ENDED).map(row)}</ul>
        </>
      )}
    </section>
  );
}

interface CommitmentRowProps {
  commitment: AutonomyCommitment;
  busyAction: "pause" | "resume" | null;
  onPause: () => void;
  /**
   * Left out when there is no job to go on from, and then the row has no Resume button.
   */
  onResume?: () => void;
}

function CommitmentRow({ commitment, busyAction, onPause, onResume }: CommitmentRowProps) {
  // A commitment without a goal shows its status alone, with no separator after it.
  const { title, status, goal, pausable } = commitment;
  return (
    <li>
      <div>
        <p title={title}>{title}</p>
        <small title={goal}>{[status, goal].filter(Boolean).join(" · ")}</small>
      </div>
      {pausable && (
        <Button size="sm" disabled={busyAction !== null} onClick={onPause}>
          {busyAction === "pause" ? "Pausing…" : "Pause"}
        </Button>
      )}
      {onResume && (
        <Button size="sm" disabled={busyAction !== null} onClick={onResume}>
          {busyAction === "resume" ? "Resuming…" : "Resume"}
        </Button>
      )}
    </li>
  );
}
