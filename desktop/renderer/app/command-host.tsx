/*
 * Shows the command palette for as long as it is mounted and clears paletteOpen when it closes.
 */
import { useState } from "react";
import { CommandPalette } from "../navigation/command-palette.tsx";
import { openShortcutSheet } from "../navigation/shortcut-sheet.tsx";
import { useDeskTheme } from "../theme/use-desk-theme.ts";
import { paletteCommands } from "./commands.ts";
import { useApp } from "./use-app.ts";

/** The palette with the commands as they stood when it opened. */
export function CommandHost() {
  const app = useApp();
  const theme = useDeskTheme()!;
  // The initialiser isn't run again, so polls can't reorder, relabel or disable entries under the
  // operator's hands.
  const [commands] = useState(() => paletteCommands(app, theme));
  return (
    <CommandPalette
      open
      commands={commands}
      onOpenShortcuts={openShortcutSheet}
      onClose={() => app.state.set({ paletteOpen: false })}
    />
  );
}
