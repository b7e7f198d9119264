/*
 * Wires the desktop's parts to two connections they share: the session bus, begun at once, and
 * X11, opened when a shortcut or a minimum size first needs it. Both travel as promises, so
 * joining doesn't wait, and each part waits for itself and copes with null. When `visible` is
 * false both are null and the directory dialog is "unavailable". Parts that find nothing to talk
 * to report through `missing`.
 */
import type { Shell } from "../shell.ts";
import { showBadge } from "./badge.ts";
import { createShortcuts } from "./global-shortcut.ts";
import { setMinimumSize } from "./minimum-size.ts";
import { createNotifier } from "./notifications.ts";
import { openExternal } from "./open-external.ts";
import { type DirectoryQuestion, pickDirectory } from "./pick-directory.ts";
import { connectSessionBus } from "./session-bus.ts";
import { showInFolder } from "./show-in-folder.ts";
import { followTheme } from "./theme.ts";
import { createTray } from "./tray.ts";
import { connectX11, type X11 } from "./x11.ts";

type DesktopPart = "theme" | "notify" | "setTray" | "setBadge" | "registerShortcut" | "openExternal" | "showInFolder";

export interface Desktop {
  readonly offers: Pick<Shell, DesktopPart>;
  /** The desktop's own dialog; "unavailable" where it has none. */
  pickDirectory(question: DirectoryQuestion): Promise<string | null | "unavailable">;
  /** Settles when the colour scheme is known, or can't be. */
  readonly themeKnown: Promise<void>;
  /** For the window that opened at this address. */
  setMinimumSize(address: string, width: number, height: number): Promise<void>;
  close(): Promise<void>;
}

/** Everything around the windows. What this desktop lacks is said once; the rest goes on. */
export function joinDesktop(visible: boolean, log: (line: string) => void): Desktop {
  const bus = visible ? connectSessionBus() : Promise.resolve(null);
  let display: Promise<X11 | null> | undefined;
  // The promise is kept, not its result, so two callers at the same moment still share one
  // connection. A null is kept as well and isn't tried again.
  const x11 = (): Promise<X11 | null> => (display ??= visible ? connectX11() : Promise.resolve(null));

  const said = new Set<string>();
  // Notices and the tray may report the same lack many times; the set lets the first through to
  // the log.
  const missing = (what: string): void => {
    if (visible && !said.has(what)) log(`[shell] this desktop offers no ${what}; ZOVA goes on without`);
    said.add(what);
  };

  const { theme, known } = followTheme(bus);
  return {
    offers: {
      theme,
      notify: createNotifier(bus, missing),
      setTray: createTray(bus, missing),
      setBadge: (count) => void showBadge(bus, count),
      registerShortcut: createShortcuts(x11),
      openExternal,
      showInFolder: (path) => showInFolder(path, bus),
    },
    pickDirectory: async (question) => (visible ? pickDirectory(question, bus) : "unavailable"),
    themeKnown: known,
    async setMinimumSize(address, width, height) {
      const server = await x11();
      if (server) await setMinimumSize(server, address, width, height);
    },
    async close() {
      (await bus)?.close();
      // `display` is still undefined when nothing needed X11, so closing doesn't open a connection
      // just to end it.
      (await display)?.close();
    },
  };
}
