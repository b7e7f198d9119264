import { Button } from "../controls/button.tsx";
import { IconAttention, IconPlus } from "../controls/icons.tsx";
import { Tooltip } from "../controls/tooltip.tsx";
import type { RailPreferences } from "./rail-preferences.ts";

export interface SessionsHeadProps {
  mode: RailPreferences["mode"];
  onMode: (mode: RailPreferences["mode"]) => void;
  onNewChat: () => void;
}

export function SessionsHead({ mode, onMode, onNewChat }: SessionsHeadProps) {
  const byNeed = mode === "needs-me-first";
  return (
    <div className="sidebar-head">
      <h2>{byNeed ? "Needs me first" : "Projects"}</h2>
      <Tooltip label={byNeed ? "Group by project" : "Needs me first"} side="bottom">
        <Button
          size="icon"
          variant="ghost"
          aria-label="Needs me first"
          aria-pressed={byNeed}
          onClick={() => onMode(byNeed ? "grouped" : "needs-me-first")}
        >
          <IconAttention size={15} />
        </Button>
      </Tooltip>
      <Tooltip label="New session in a folder you pick" side="bottom">
        <Button size="icon" variant="ghost" aria-label="New session" onClick={onNewChat}>
          <IconPlus size={15} />
        </Button>
      </Tooltip>
    </div>
  );
}
