/*
 * Reads and changes where a page's window stands, with commands to the browser. Each call looks
 * the window up anew from its target, so no window id is held that could go stale. For an unseen
 * window the size of the page is set as well, through the page's own session.
 */
import type { Session } from "./chromium-pipe.ts";
import type { Bounds, ShellWindow } from "./shell.ts";

export type WindowState = Awaited<ReturnType<ShellWindow["state"]>>;

/** Where one window stands on the screen, and how. */
export interface Placement {
  read(): Promise<{ bounds: Bounds; state: WindowState }>;
  move(bounds: Partial<Bounds>): Promise<void>;
  change(state: WindowState): Promise<void>;
}

export function placementOf(browser: Session, page: Session, targetId: string, headless: boolean): Placement {
  const find = () => browser.send("Browser.getWindowForTarget", { targetId });
  return {
    async read() {
      // Bounds that are missing read as 0, and a missing state as "normal".
      const { left = 0, top = 0, width = 0, height = 0, windowState = "normal" } = (await find()).bounds;
      return { bounds: { x: left, y: top, width, height }, state: windowState };
    },
    async move({ x, y, width, height }) {
      const { windowId, bounds } = await find();
      // Only a normal window takes them.
      if (bounds.windowState !== "normal")
        await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } });
      await browser.send("Browser.setWindowBounds", { windowId, bounds: { left: x, top: y, width, height } });
      // Unseen windows have browser bars, which would take from the page's height.
      if (headless && width && height)
        await page.send("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor: 1, mobile: false });
    },
    async change(windowState) {
      const { windowId } = await find();
      // The state goes alone, because Chromium refuses a minimized, maximized or fullscreen state
      // together with a position or size.
      await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState } });
    },
  };
}
