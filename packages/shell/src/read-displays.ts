import type { Session } from "./chromium-pipe.ts";
import type { Bounds, Display } from "./shell.ts";

/** As Chromium measures them, so that they fit its windows' bounds. Any page can ask. */
export async function readDisplays(page: Session): Promise<Display[]> {
  const { screenInfos } = await page.send("Emulation.getScreenInfos");
  return screenInfos.map((screen) => ({
    id: screen.id,
    workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
    primary: screen.isPrimary,
  }));
}

/** Where a window of this size stands in the middle, with its upper left corner in reach. */
export function middleOf({ workArea }: Display, size: Pick<Bounds, "width" | "height">): Pick<Bounds, "x" | "y"> {
  return {
    x: workArea.x + Math.max(0, Math.round((workArea.width - size.width) / 2)),
    y: workArea.y + Math.max(0, Math.round((workArea.height - size.height) / 2)),
  };
}
