/*
 * Shows the progress of an objective loop with its notes, and buttons to stop or resume it.
 * Everything comes from `loop`; a button appears only if the loop allows the act and the parent
 * passed a handler for it.
 */
import { type ObjectiveLoopStatus, objectiveLoopProgress } from "../../shared/objective-loop.ts";
import { Button } from "../controls/button.tsx";

export interface ObjectiveLoopStatusBarProps {
  loop: ObjectiveLoopStatus;
  onStop?: () => void;
  onResume?: () => void;
}

export function ObjectiveLoopStatusBar({ loop, onStop, onResume }: ObjectiveLoopStatusBarProps) {
  const { missing, degraded, stopReason, resumeBlockedReason } = loop;
  // What blocks resuming is told only when the loop can neither stop nor resume. The filter drops
  // false, null and empty notes, so the joined line has no stray dots.
  const notes = [degraded, stopReason, !loop.canStop && !loop.canResume && resumeBlockedReason].filter(Boolean);
  return (
    <div className="objective-loop" role="status" aria-label="Objective loop status">
      <p className="objective-loop__text">
        <strong>{loop.kind}</strong> {objectiveLoopProgress(loop)}
        {missing && <span title="Evaluator control state only"> · missing: {missing}</span>}
        {notes.length > 0 && <span> · {notes.join(" · ")}</span>}
      </p>
      {loop.canStop && onStop && (
        <Button size="sm" onClick={onStop}>
          Stop loop
        </Button>
      )}
      {loop.canResume && onResume && (
        <Button size="sm" onClick={onResume}>
          Resume loop
        </Button>
      )}
    </div>
  );
}
