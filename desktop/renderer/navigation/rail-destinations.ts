/*
 * Holds the one list of places for the navigation and derives the `NavTarget` type from it, so
 * that a new entry extends the type as well.
 */
import type { ComponentType } from "react";
import {
  IconControl,
  IconCrew,
  IconMission,
  IconSettings,
  IconTimeline,
  type StrokeIconProps,
} from "../controls/icons.tsx";

export const RAIL_GROUPS = ["Work", "Crew", "Ops", "Settings"] as const;

interface RailDestination {
  target: string;
  label: string;
  group: (typeof RAIL_GROUPS)[number];
  Icon: ComponentType<StrokeIconProps>;
  /**
   * Without a chat, the palette leaves such a place out.
   */
  needsChat?: true;
}

/** The places that the rail, the palette and the tabs lead to. Each but the mission has its screen in `app/panel-screens.tsx`. */
const DESTINATIONS = [
  { target: "mission", label: "Mission", group: "Work", Icon: IconMission },
  { target: "control", label: "Control", group: "Work", Icon: IconControl },
  { target: "crew", label: "Crew", group: "Crew", Icon: IconCrew },
  { target: "timeline", label: "Timeline", group: "Ops", Icon: IconTimeline, needsChat: true },
  { target: "settings", label: "Settings", group: "Settings", Icon: IconSettings },
] as const satisfies readonly RailDestination[];

export type NavTarget = (typeof DESTINATIONS)[number]["target"];

/**
 * The wider type lets callers read `needsChat` on every entry; in the literal type only one has
 * it.
 */
export const RAIL_DESTINATIONS: readonly (RailDestination & { target: NavTarget })[] = DESTINATIONS;

/**
 * The `!` holds because `NavTarget` is made from this very list.
 */
export function destinationLabel(target: NavTarget): string {
  return RAIL_DESTINATIONS.find((destination) => destination.target === target)!.label;
}
