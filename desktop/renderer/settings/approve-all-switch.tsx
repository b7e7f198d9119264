import type { ConsentAllStatus } from "../../shared/desktop-state.ts";
import { Button } from "../controls/button.tsx";

export interface ApproveAllSwitchProps {
  consent: ConsentAllStatus | null;
  /** While the brain is away, or a change is under way. */
  disabled: boolean;
  onChange: (enabled: boolean) => void;
}

/** Beside the switch, wherever there is room for it. */
export const APPROVE_ALL_NOTE =
  "When on, ZOVA approves agents' routine requests for you. Merge, ship and other governed gates still wait for you.";

export function ApproveAllSwitch({ consent, disabled, onChange }: ApproveAllSwitchProps) {
  const on = consent?.enabled === true;
  return (
    <Button size="sm" aria-pressed={on} disabled={disabled} onClick={() => onChange(!on)}>
      {on ? "Turn off" : "Approve all agents"}
    </Button>
  );
}
