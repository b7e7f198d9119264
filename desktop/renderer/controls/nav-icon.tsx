/*
 * Maps each navigation target to its icon and renders it with the caller's props.
 */
import {
  IconAttention,
  IconContextGraph,
  IconControl,
  IconCrew,
  IconEvidence,
  IconGovernance,
  IconGraph,
  IconMemory,
  IconMission,
  IconObservability,
  IconSettings,
  IconTimeline,
  IconTopology,
  type StrokeIconProps,
} from "./icons.tsx";

/**
 * The keys also define `NavTarget`, so a new place starts with an entry here. Targets may share a
 * picture, as `issues` and `attention` do.
 */
const NAV_ICONS = {
  mission: IconMission,
  attention: IconAttention,
  issues: IconAttention,
  control: IconControl,
  crew: IconCrew,
  topology: IconTopology,
  memory: IconMemory,
  graph: IconGraph,
  coordination: IconContextGraph,
  evidence: IconEvidence,
  governance: IconGovernance,
  observability: IconObservability,
  cost: IconObservability,
  timeline: IconTimeline,
  settings: IconSettings,
};

/** A place of the window that the rail, the palette and the tabs lead to. */
export type NavTarget = keyof typeof NAV_ICONS;

export function NavIcon({ target, ...rest }: StrokeIconProps & { target: NavTarget }) {
  // The capital letter matters: JSX would read a lowercase name as an HTML tag.
  const Icon = NAV_ICONS[target];
  return <Icon {...rest} />;
}
