/*
 * Listens on the window for two shortcuts: the help key, which closes the palette and opens the
 * shortcut sheet, and the palette key, which toggles `paletteOpen` in the store.
 */
import { useEffect } from "react";
import { isShortcutHelpEvent, shortcutKey } from "../navigation/shortcut-catalog.ts";
import { openShortcutSheet } from "../navigation/shortcut-sheet.tsx";
import { isApple } from "../platform.ts";
import type { App } from "./create-app.ts";

/** The keys that work anywhere in the window. */
export function useWindowKeys({ state }: App): void {
  useEffect(() => {
    const onHelp = (event: KeyboardEvent) => {
      if (!isShortcutHelpEvent(event)) return;
      event.preventDefault();
      event.stopPropagation();
      state.set({ paletteOpen: false });
      openShortcutSheet();
    };
    const onKeyDown = (event: KeyboardEvent) => {
      // Wants Control or Command without Alt or Shift. The key is lowered below because Caps Lock
      // may deliver a capital.
      if (!(event.metaKey || event.ctrlKey) || event.altKey || event.shiftKey || belongsToTerminal(event)) return;
      if (event.key.toLowerCase() !== shortcutKey("palette.open")) return;
      event.preventDefault();
      state.set({ paletteOpen: !state.get().paletteOpen });
    };
    // In the capture phase help comes before the page's own handlers, and its `stopPropagation`
    // keeps the key from them. Removal needs the same `true`, or the listener would stay.
    window.addEventListener("keydown", onHelp, true);
    window.addEventListener("keydown", onKeyDown);
    return () => {
      window.removeEventListener("keydown", onHelp, true);
      window.removeEventListener("keydown", onKeyDown);
    };
  }, [state]);
}

/** Off the Mac, Control with a letter edits the line of a shell that is typed into. */
function belongsToTerminal({ target }: KeyboardEvent): boolean {
  // A read-only terminal doesn't match `:read-write`, so the palette key still works there.
  return !isApple() && target instanceof Element && target.matches(".xterm-helper-textarea:read-write");
}
