import type { NavTarget } from "../controls/nav-icon.tsx";
import type { PaletteCommand } from "./command-palette.tsx";
import { railDestinations } from "./rail-destinations.ts";

/** Control shows what the agents of all chats wait for. */
const NEEDS_CHAT: ReadonlySet<NavTarget> = new Set([
  "topology",
  "memory",
  "graph",
  "coordination",
  "evidence",
  "timeline",
]);

/** One "Open …" command for each place of the rail. */
export function railPaletteCommands(
  navigate: (target: NavTarget) => void,
  { hasChat, graphReady }: { hasChat: boolean; graphReady: boolean },
): PaletteCommand[] {
  return railDestinations().map(({ target, label, group }) => ({
    id: target,
    label: `Open ${label.toLowerCase()}`,
    hint: group,
    disabled: (NEEDS_CHAT.has(target) && !hasChat) || (target === "graph" && !graphReady),
    run: () => navigate(target),
  }));
}
