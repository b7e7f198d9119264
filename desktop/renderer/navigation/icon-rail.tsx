/*
 * Draws the navigation rail from the groups and places in `rail-destinations.ts`. `IconRail` hands
 * its props on to each `RailButton`, which picks out what concerns its own target: pending
 * decisions for `control`, crew activity and the fleet for `crew`. These become one description,
 * used in the tooltip and as hidden text for screen readers, beside a visible count or dot.
 */
import { useId } from "react";
import { cn } from "../controls/cn.ts";
import { Tooltip } from "../controls/tooltip.tsx";
import { countOf } from "../count-of.ts";
import { type NavTarget, RAIL_DESTINATIONS, RAIL_GROUPS } from "./rail-destinations.ts";
import "./icon-rail.css";

export interface IconRailProps {
  active: NavTarget;
  pendingDecisions: number;
  crewActive: boolean;
  fleet: readonly { vendor: string; count: number; ready: boolean }[];
  onNavigate: (target: NavTarget) => void;
}

/** The window's places, as a row of icons, or a column where the sidebar is that narrow. */
export function IconRail(props: IconRailProps) {
  return (
    <nav className="icon-rail" aria-label="Workspace navigation">
      {RAIL_GROUPS.map((group) => (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset is for form controls.
        <div key={group} role="group" aria-label={group} className="icon-rail-group" data-group={group}>
          {RAIL_DESTINATIONS.filter((destination) => destination.group === group).map((destination) => (
            <RailButton key={destination.target} destination={destination} {...props} />
          ))}
        </div>
      ))}
    </nav>
  );
}

function RailButton({ destination, ...props }: IconRailProps & { destination: (typeof RAIL_DESTINATIONS)[number] }) {
  const { target, label, Icon } = destination;
  const descriptionId = useId();
  // Zero for the other targets, which keeps both the count and its words off their buttons.
  const decisions = target === "control" ? props.pendingDecisions : 0;
  const running = target === "crew" && props.crewActive;
  // Parts that don't apply are false and are filtered out before joining. With nothing to tell the
  // text is empty, and then the hidden span and `aria-describedby` are left out together, so the
  // id never points at a missing element.
  const description = [
    decisions > 0 && `${decisions} pending decisions`,
    running && "Currently running crew activity",
    target === "crew" && fleetSummary(props.fleet),
  ]
    .filter(Boolean)
    .join(" · ");
  const current = target === props.active;
  return (
    <Tooltip side="right" label={[label, description].filter(Boolean).join(", ")}>
      <button
        type="button"
        className={cn("icon-rail-button", current && "active")}
        aria-label={label}
        aria-current={current ? "page" : undefined}
        aria-describedby={description ? descriptionId : undefined}
        onClick={() => props.onNavigate(target)}
      >
        <Icon size={17} />
        {description && (
          <span id={descriptionId} className="visually-hidden">
            {description}
          </span>
        )}
        {decisions > 0 && (
          <span className="icon-rail-count" role="img" aria-label={`${decisions} pending`}>
            {decisions}
          </span>
        )}
        {running && <span className="icon-rail-dot" aria-hidden="true" />}
      </button>
    </Tooltip>
  );
}

/**
 * Agents are summed over all lanes, ready or not, while only ready lanes are counted. A ready lane
 * with 2 agents and an unready one with 1 give "3 agents · 1 lane ready".
 */
export function fleetSummary(fleet: IconRailProps["fleet"]): string {
  const agents = fleet.reduce((sum, lane) => sum + lane.count, 0);
  const lanes = fleet.filter((lane) => lane.ready).length;
  return `${countOf(agents, "agent")} · ${countOf(lanes, "lane")} ready`;
}
