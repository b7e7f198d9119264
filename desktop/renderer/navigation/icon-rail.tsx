import { useId } from "react";
import { cn } from "../controls/cn.ts";
import { NavIcon, type NavTarget } from "../controls/nav-icon.tsx";
import { Tooltip } from "../controls/tooltip.tsx";
import { countOf } from "../count-of.ts";
import { RAIL_GROUPS, type RailDestination, railDestinations } from "./rail-destinations.ts";
import "./icon-rail.css";

export interface IconRailProps {
  active: NavTarget;
  pendingDecisions: number;
  needsYouCount?: number;
  crewActive: boolean;
  fleet: readonly { vendor: string; count: number; ready: boolean }[];
  onNavigate: (target: NavTarget) => void;
}

/** The window's places, as a row of icons, or a column where the sidebar is that narrow. */
export function IconRail(props: IconRailProps) {
  const destinations = railDestinations();
  return (
    <nav className="icon-rail" aria-label="Workspace navigation">
      {RAIL_GROUPS.map((group) => {
        const members = destinations.filter((destination) => destination.group === group);
        if (members.length === 0) return null;
        return (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset is for form controls.
          <div key={group} role="group" aria-label={group} className="icon-rail-group" data-group={group}>
            {members.map((destination) => (
              <RailButton key={destination.target} destination={destination} {...props} />
            ))}
          </div>
        );
      })}
    </nav>
  );
}

function RailButton({ destination, ...props }: IconRailProps & { destination: RailDestination }) {
  const { target, label } = destination;
  const descriptionId = useId();
  const decisions = target === "control" ? props.pendingDecisions : 0;
  const needsYou = target === "attention" ? (props.needsYouCount ?? 0) : 0;
  const running = target === "crew" && props.crewActive;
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
        <NavIcon target={target} size={17} />
        {description && (
          <span id={descriptionId} className="visually-hidden">
            {description}
          </span>
        )}
        {decisions > 0 && <Count value={decisions} label={`${decisions} pending`} />}
        {needsYou > 0 && <Count value={needsYou} label={`${needsYou} need${needsYou === 1 ? "s" : ""} you`} />}
        {running && <span className="icon-rail-dot" aria-hidden="true" />}
      </button>
    </Tooltip>
  );
}

function Count({ value, label }: { value: number; label: string }) {
  return (
    <span className="icon-rail-count" role="img" aria-label={label}>
      {value}
    </span>
  );
}

export function fleetSummary(fleet: IconRailProps["fleet"]): string {
  const agents = fleet.reduce((sum, lane) => sum + lane.count, 0);
  const lanes = fleet.filter((lane) => lane.ready).length;
  return `${countOf(agents, "agent")} · ${countOf(lanes, "lane")} ready`;
}
