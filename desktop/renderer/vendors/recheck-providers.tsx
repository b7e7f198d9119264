import type { ReadinessMeta } from "../../shared/desktop-state.ts";
import { Button } from "../controls/button.tsx";
import { freshnessLabel } from "./lane-status.ts";

export interface RecheckProvidersProps {
  meta: ReadinessMeta;
  checking: boolean;
  /** Why the last check couldn't run. */
  fault: string | null;
  note?: string;
  onRecheck: () => void;
}

/** The way to look at the agents anew, and how fresh the last look is. */
export function RecheckProviders({ meta, checking, fault, note, onRecheck }: RecheckProvidersProps) {
  return (
    <div className="page-line">
      <Button size="sm" disabled={checking} onClick={onRecheck}>
        {checking ? "Checking providers…" : "Re-check providers"}
      </Button>
      {fault ? (
        <p role="alert">{fault}</p>
      ) : (
        <p className="page-note">{[freshnessLabel(meta), note].filter(Boolean).join(". ")}</p>
      )}
    </div>
  );
}
