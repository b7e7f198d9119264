import { readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Bounds, Display } from "@zova/shell/shell";

/** So much of a window must lie on a screen that it can be seen and dragged. */
const GRIP = { width: 120, height: 60 };

/** Where the main window was when it last closed. */
export function readWindowPlacement(dataDir: string): Bounds | undefined {
  try {
    const { x, y, width, height } = JSON.parse(readFileSync(placementPath(dataDir), "utf8"));
    return [x, y, width, height].every(Number.isInteger) ? { x, y, width, height } : undefined;
  } catch {
    return undefined;
  }
}

export function writeWindowPlacement(dataDir: string, bounds: Bounds): void {
  const path = placementPath(dataDir);
  writeFileSync(`${path}.new`, JSON.stringify(bounds));
  renameSync(`${path}.new`, path);
}

/** The same place while it can be reached; else one on the main screen, for a screen that is gone. */
export function reachablePlacement(bounds: Bounds, displays: readonly Display[]): Bounds {
  const screen = displays.find((display) => display.primary) ?? displays[0];
  if (!screen || displays.some((display) => isReachable(bounds, display.workArea))) return bounds;
  const area = screen.workArea;
  const width = Math.min(bounds.width, area.width);
  const height = Math.min(bounds.height, area.height);
  return {
    x: area.x + Math.round((area.width - width) / 2),
    y: area.y + Math.round((area.height - height) / 2),
    width,
    height,
  };
}

function isReachable(bounds: Bounds, area: Bounds): boolean {
  const width = Math.min(bounds.x + bounds.width, area.x + area.width) - Math.max(bounds.x, area.x);
  const height = Math.min(bounds.y + bounds.height, area.y + area.height) - Math.max(bounds.y, area.y);
  return width >= GRIP.width && height >= GRIP.height && bounds.y >= area.y - GRIP.height;
}

function placementPath(dataDir: string): string {
  return join(dataDir, "window-placement.json");
}
