import type { NavTarget } from "../controls/nav-icon.tsx";

export interface RailDestination {
  target: NavTarget;
  label: string;
  group: RailGroup;
}

export const RAIL_GROUPS = ["Work", "Crew", "Knowledge", "Ops", "Settings"] as const;
export type RailGroup = (typeof RAIL_GROUPS)[number];

const DESTINATIONS: readonly RailDestination[] = [
  { target: "mission", label: "Mission", group: "Work" },
  { target: "attention", label: "Attention", group: "Work" },
  { target: "issues", label: "Issues", group: "Work" },
  { target: "control", label: "Control", group: "Work" },
  { target: "crew", label: "Crew", group: "Crew" },
  { target: "topology", label: "Topology", group: "Crew" },
  { target: "memory", label: "Memory", group: "Knowledge" },
  { target: "graph", label: "Graph", group: "Knowledge" },
  { target: "coordination", label: "Context", group: "Knowledge" },
  { target: "evidence", label: "Evidence", group: "Knowledge" },
  { target: "governance", label: "Governance", group: "Ops" },
  { target: "observability", label: "Observability", group: "Ops" },
  { target: "cost", label: "Cost", group: "Ops" },
  { target: "timeline", label: "Timeline", group: "Ops" },
  { target: "settings", label: "Settings", group: "Settings" },
];

/** The places that have a view: add a target here together with its panel. */
const BUILT: ReadonlySet<NavTarget> = new Set(["mission", "control", "crew", "timeline", "settings"]);

export function isBuilt(target: NavTarget): boolean {
  return BUILT.has(target);
}

export function railDestinations(): RailDestination[] {
  return DESTINATIONS.filter(({ target }) => isBuilt(target));
}

export function destinationLabel(target: NavTarget): string {
  return DESTINATIONS.find((destination) => destination.target === target)?.label ?? target;
}
