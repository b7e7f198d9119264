import type { ConsentAllStatus } from "../../shared/desktop-state.ts";
import { Button } from "../controls/button.tsx";

export interface ApproveAllSwitchProps {
  consent: ConsentAllStatus | null;
  /** While the brain is away, or a change is under way. */
  disabled: boolean;
  onChange: (enabled: boolean) => void;
}

export function ApproveAllSwitch({ consent, disabled, onChange }: ApproveAllSwitchProps) {
  const on = consent?.enabled === true;
  return (
    <Button size="sm" aria-pressed={on} disabled={disabled} onClick={() => onChange(!on)}>
      {on ? "Turn off" : "Approve all agents"}
    </Button>
  );
}
