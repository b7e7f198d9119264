/*
 * Turns the rail's places into palette commands. A place that needs a chat is disabled while there
 * is none, which keeps it out of the list.
 */
import type { PaletteCommand } from "./command-palette.tsx";
import { type NavTarget, RAIL_DESTINATIONS } from "./rail-destinations.ts";

/** One "Open …" command for each place of the rail. */
export function railPaletteCommands(navigate: (target: NavTarget) => void, hasChat: boolean): PaletteCommand[] {
  return RAIL_DESTINATIONS.map(({ target, label, group, needsChat }) => ({
    id: target,
    label: `Open ${label.toLowerCase()}`,
    hint: group,
    disabled: needsChat === true && !hasChat,
    run: () => navigate(target),
  }));
}
