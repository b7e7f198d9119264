import type { PaletteCommand } from "./command-palette.tsx";
import { shortcut } from "./shortcut-catalog.ts";

/** More than anyone reads: typing on finds the rest. */
const LONGEST_LIST = 60;

/** The palette's lines for what was typed, in the order of the commands. */
export function matchingCommands(
  commands: readonly PaletteCommand[],
  typed: string,
  openShortcuts?: () => void,
): PaletteCommand[] {
  const help = shortcut("global.help");
  const all = openShortcuts
    ? [
        ...commands,
        { id: "keyboard-shortcuts", label: help.description, hint: help.keys.join(" / "), run: openShortcuts },
      ]
    : commands;
  const query = typed.trim().toLowerCase();
  return all
    .filter(({ disabled, searchOnly, label }) => {
      if (disabled || (searchOnly && !query)) return false;
      return label.toLowerCase().includes(query);
    })
    .slice(0, LONGEST_LIST);
}
