import { realpathSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { type Chromium, startChromium } from "./chromium.ts";
import { joinDesktop } from "./desktop/desktop.ts";
import { createEmitter } from "./emitter.ts";
import { findChromium } from "./find-chromium.ts";
import { createPort } from "./port.ts";
import { createRequests, messageOf } from "./requests.ts";
import type { Display, PreviewOptions, Shell, ShellWindow, StartOptions, WindowOptions } from "./shell.ts";
import { showMessage } from "./show-message.ts";
import { createWindow, type OwnWindow } from "./window.ts";

const MOST_RESTARTS = 3;
const RESTARTS_COUNT_FOR_MS = 60_000;
/** A desktop that starts its settings service only now is followed later. */
const THEME_LIMIT_MS = 250;

export async function startShell(options: StartOptions): Promise<Shell> {
  const { profileDir, log } = options;
  const headless = options.headless ?? !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
  const file = options.chromium ?? findChromium();
  if (!file) throw new Error("ZOVA shows its windows with Chromium. Install it with: sudo apt install chromium");

  const lost = createEmitter<string>();
  const windows: OwnWindow[] = [];
  const restarts: number[] = [];
  let lastWindow = 0;
  let closing = false;

  const start = (): Chromium => {
    const chromium = startChromium({ file, profileDir, headless });
    chromium.onEnd((reason) => {
      if (!closing) void startAgain(reason);
    });
    return chromium;
  };

  const startAgain = async (reason: string): Promise<void> => {
    const recent = restarts.filter((at) => Date.now() - at < RESTARTS_COUNT_FOR_MS);
    if (recent.length >= MOST_RESTARTS) return lost.emit(`Chromium ended again and again (${reason}).`);
    restarts.push(Date.now());
    log(`[shell] Chromium ended (${reason}); starting it again`);
    chromium = start();
    await Promise.all(windows.map((window) => window.openIn(chromium))).catch((error) =>
      log(`[shell] ${messageOf(error)}`),
    );
  };

  let chromium = start();
  const requests = createRequests(log);
  const desktop = joinDesktop(!headless, log);
  const home = {
    headless,
    pageDir: realpathSync(options.pageDir),
    bridgeSource: options.bridgeSource,
    requests,
    desktop,
    log,
  };

  const open = async (windowOptions: WindowOptions | PreviewOptions): Promise<OwnWindow> => {
    const window = createWindow(home, ++lastWindow, windowOptions);
    await window.openIn(chromium);
    windows.push(window);
    window.on("closed", () => windows.splice(windows.indexOf(window), 1));
    return window;
  };

  const displays = async (): Promise<Display[]> => {
    const page = windows.find((window) => !window.closed)?.session ?? (await chromium.nextPage()).session;
    const { screenInfos } = await page.send("Emulation.getScreenInfos");
    return screenInfos.map((screen) => ({
      id: screen.id,
      workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
      primary: screen.isPrimary,
    }));
  };

  const windowToAskIn = (parent?: ShellWindow): OwnWindow | undefined => {
    const living = windows.filter((window) => !window.closed);
    return living.find((window) => window === parent) ?? living.find((window) => window.focused) ?? living[0];
  };

  await Promise.all([
    chromium.browser.send("Browser.getVersion"),
    Promise.race([desktop.themeKnown, sleep(THEME_LIMIT_MS)]),
  ]);
  return {
    ...desktop.offers,
    visible: !headless,
    requests,
    openWindow: open,
    openPreview: open,
    windows: () => [...windows],
    displays,
    createPort,
    showMessage: (box, parent) => showMessage(box, windowToAskIn(parent), !headless, log),
    onLost: (listener) => void lost.add(listener),
    async close() {
      closing = true;
      await Promise.all([chromium.close(), desktop.close()]);
    },
  };
}
