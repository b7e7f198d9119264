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

/** What a window manager's title bar and edges take above and below the page. */
const FRAME_HEIGHT = 40;

/** Where a window of this size stands in the middle of the screen; a smaller screen makes it smaller. */
export function middleOf({ workArea }: Display, size: Pick<Bounds, "width" | "height">): Bounds {
  const width = Math.min(size.width, workArea.width);
  const height = Math.min(size.height, workArea.height - FRAME_HEIGHT);
  return {
    x: workArea.x + Math.round((workArea.width - width) / 2),
    y: workArea.y + Math.round((workArea.height - height) / 2),
    width,
    height,
  };
}
