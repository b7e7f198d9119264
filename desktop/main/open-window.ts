import type { ShellWindow } from "@zova/shell/shell";
import type { Desktop } from "./context.ts";
import { reachablePlacement, readWindowPlacement } from "./window-placement.ts";

const SIZE = { width: 1360, height: 860, minWidth: 1024, minHeight: 640 };

/** Opens the main window where it was last. It shows itself once its page has the theme. */
export async function openWindow(desktop: Pick<Desktop, "shell" | "appearance" | "dataDir">): Promise<ShellWindow> {
  const { shell, appearance, dataDir } = desktop;
  const last = readWindowPlacement(dataDir);
  const window = await shell.openWindow({
    page: "index.html",
    ...SIZE,
    ...(last && reachablePlacement(last, await shell.displays())),
    ...appearance.windowOptions(),
  });
  appearance.track(window);
  return window;
}
