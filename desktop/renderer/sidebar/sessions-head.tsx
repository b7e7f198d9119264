/*
 * Draws the head of the session list: a pair of toggle buttons for the order and a button for a
 * new session. It keeps no state; the pressed button follows from mode, and a click only reports
 * the wish to the caller.
 */
import { Button } from "../controls/button.tsx";
import { IconAttention, IconFolder, IconPlus } from "../controls/icons.tsx";
import { Tooltip } from "../controls/tooltip.tsx";
import type { RailPreferences } from "./rail-preferences.ts";

/**
 * The order values go to onMode unchanged, so they have to be modes of RailPreferences; "as const"
 * keeps them literal for that check.
 */
const ORDERS = [
  { order: "grouped", label: "Grouped", Icon: IconFolder },
  { order: "needs-me-first", label: "Needs me first", Icon: IconAttention },
] as const;

export interface SessionsHeadProps {
  mode: RailPreferences["mode"];
  onMode: (mode: RailPreferences["mode"]) => void;
  /**
   * Handed to the button as its click handler, so the sidebar wraps newChat in a function without
   * arguments: otherwise the click event would arrive as the folder.
   */
  onNewChat: () => void;
}

export function SessionsHead({ mode, onMode, onNewChat }: SessionsHeadProps) {
  return (
    <div className="sidebar-head">
      <h2>Projects</h2>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for form controls. */}
      <div role="group" aria-label="Session order" className="session-order">
        {ORDERS.map(({ order, label, Icon }) => (
          <Tooltip key={order} label={label} side="bottom">
            <Button
              size="icon"
              variant="ghost"
              aria-label={label}
              aria-pressed={order === mode}
              onClick={() => onMode(order)}
            >
              <Icon size={14} />
            </Button>
          </Tooltip>
        ))}
      </div>
      <Tooltip label="New session in a folder you pick" side="bottom">
        <Button size="icon" variant="ghost" aria-label="New session" onClick={onNewChat}>
          <IconPlus size={15} />
        </Button>
      </Tooltip>
    </div>
  );
}
