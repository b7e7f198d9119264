/*
 * Puts the shell together from one kept Chromium, the desktop's services and the request registry.
 * The list of open windows ties them: a restarted Chromium gets each of them back, and displays
 * and questions borrow one of them. A window enters the list once it has opened and leaves it on
 * its "closed" event.
 */
import { realpathSync } from "node:fs";
import { homedir } from "node:os";
import { setTimeout as sleep } from "node:timers/promises";
import { askForDirectory } from "./ask-for-directory.ts";
import { joinDesktop } from "./desktop/desktop.ts";
import { createEmitter } from "./emitter.ts";
import { findChromium } from "./find-chromium.ts";
import { keepChromium } from "./keep-chromium.ts";
import { createPort } from "./port.ts";
import { profileDirFor } from "./profile-dir.ts";
import { readDisplays } from "./read-displays.ts";
import { createRequests, messageOf } from "./requests.ts";
import type { Display, PreviewOptions, Shell, ShellWindow, StartOptions, WindowOptions } from "./shell.ts";
import { showMessage } from "./show-message.ts";
import { createWindow, type OwnWindow } from "./window.ts";

/** A desktop that starts its settings service only now is followed later. */
const THEME_LIMIT_MS = 250;

export async function startShell(options: StartOptions): Promise<Shell> {
  const { bridgeSource, log } = options;
  const pageDir = realpathSync(options.pageDir);
  // An explicit `false` is kept; an empty variable counts as no display.
  const headless = options.headless ?? !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
  const file = options.chromium ?? findChromium();
  if (!file) throw new Error("ZOVA shows its windows with Chromium. Install it with: sudo apt install chromium");

  const lost = createEmitter<string>();
  const windows: OwnWindow[] = [];
  let lastWindow = 0;

  const chromium = keepChromium({
    file,
    profileDir: profileDirFor(file, options.profileDir, homedir()),
    headless,
    // The window objects outlive their Chromium, so callers keep their references and listeners.
    // Each failure is caught by itself and doesn't stop the other windows.
    onRestart(next) {
      for (const window of windows) window.openIn(next).catch((error) => log(`[shell] ${messageOf(error)}`));
    },
    onLost: lost.emit,
    log,
  });
  const requests = createRequests(log);
  const desktop = joinDesktop(!headless, log);
  const home = { headless, pageDir, bridgeSource, requests, desktop, log };

  const open = async (windowOptions: WindowOptions | PreviewOptions): Promise<OwnWindow> => {
    const window = createWindow(home, ++lastWindow, windowOptions);
    // Listed only after this succeeds: a failed opening leaves no entry, though its number is used
    // up.
    await window.openIn(chromium.current);
    windows.push(window);
    window.on("closed", () => windows.splice(windows.indexOf(window), 1));
    return window;
  };

  const displays = async (): Promise<Display[]> =>
    readDisplays(windows[0]?.session ?? (await chromium.current.nextPage()).session);

  // The parent comes first, then the focused window, then the one listed longest. Previews have no
  // bridge and are passed over, even as parent. With none left, `showMessage` turns to Zenity, or
  // unseen to `cancelId`.
  const windowToAskIn = (parent?: ShellWindow): OwnWindow | undefined => {
    const ours = windows.filter((window) => window.hasBridge);
    return ours.find((window) => window === parent) ?? ours.find((window) => window.focused) ?? ours[0];
  };

  await chromium.started;
  // The caller's first window is on its way while the caller still gets ready.
  chromium.current.nextPage().catch(() => {});
  await Promise.race([desktop.themeKnown, sleep(THEME_LIMIT_MS)]);
  // Spread first, so the members below win over any of the same name.
  return {
    ...desktop.offers,
    visible: !headless,
    requests,
    openWindow: open,
    openPreview: open,
    // A copy: closing windows while looping over it skips none.
    windows: () => [...windows],
    displays,
    createPort,
    showMessage: (box, parent) => showMessage(box, windowToAskIn(parent), !headless, log),
    async pickDirectory(question, parent) {
      const answer = await desktop.pickDirectory(question);
      // Null is an answer too and goes back as it is; only "unavailable" leads to the question in
      // a window.
      return answer === "unavailable" ? askForDirectory(question, windowToAskIn(parent)) : answer;
    },
    onLost: (listener) => void lost.add(listener),
    async close() {
      await Promise.all([chromium.close(), desktop.close()]);
    },
  };
}
