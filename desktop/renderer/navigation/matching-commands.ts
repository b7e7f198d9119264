import type { PaletteCommand } from "./command-palette.tsx";
import { shortcut } from "./shortcut-catalog.ts";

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
  return all.filter(({ disabled, label }) => !disabled && label.toLowerCase().includes(query));
}
