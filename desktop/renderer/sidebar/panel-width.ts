/*
 * Keeps panel widths within limits, stores them per panel, and works out how a drag or a key
 * resizes the sidebar. A folded sidebar is simply one whose width equals the icon rail's, so that
 * exact number acts as a state and must not be clamped.
 */
import { readStored, writeStored } from "../storage.ts";

export const SIDEBAR_DEFAULT_WIDTH = 248;
export const SIDEBAR_MIN_WIDTH = 225;
export const SIDEBAR_MAX_WIDTH = 400;
/** The sidebar folded to its icons. */
export const ICON_RAIL_WIDTH = 52;
/** A drag across this width folds and unfolds the sidebar. */
const FOLD_WIDTH = 120;

export interface WidthLimits {
  min: number;
  max: number;
}

export interface SidebarWidth {
  width: number;
  /** What unfolding restores. */
  expanded: number;
}

/**
 * NaN and both infinities give `min`, so even positive infinity does not lead to `max`.
 */
export function clampPanelWidth(value: number, { min, max }: WidthLimits): number {
  return Number.isFinite(value) ? Math.min(max, Math.max(min, value)) : min;
}

export function loadPanelWidth(panel: string, fallback: number, limits: WidthLimits): number {
  const stored = readStored(widthKey(panel));
  const width = stored === null ? fallback : Number.parseInt(stored, 10);
  // 52 lies below the usual minimum of 225; without this exit a sidebar saved folded would come
  // back open.
  if (panel === "sidebar" && width === ICON_RAIL_WIDTH) return width;
  // Stored text that is not a number falls back, and the fallback is clamped as well.
  return clampPanelWidth(Number.isFinite(width) ? width : fallback, limits);
}

export function savePanelWidth(panel: string, width: number): void {
  // Rounded because loading cuts off decimals: 300.6 is kept as 301 instead of returning as 300.
  writeStored(widthKey(panel), String(Math.round(width)));
}

export function resizeSidebar(from: SidebarWidth, wanted: number, limits: WidthLimits): SidebarWidth {
  // While folded, the drag only decides whether to open: 130 restores `expanded`, not 130, and 120
  // stays folded.
  if (from.width === ICON_RAIL_WIDTH) return { ...from, width: wanted > FOLD_WIDTH ? from.expanded : from.width };
  // Remembers the width before the fold. From 120 upward the sidebar stays open, so 150 is clamped
  // to a minimum of 225.
  if (wanted < FOLD_WIDTH) return { width: ICON_RAIL_WIDTH, expanded: from.width };
  const width = clampPanelWidth(wanted, limits);
  return { width, expanded: width };
}

/** Where a key on the splitter leads; nothing for other keys. The arrows never fold an open sidebar. */
export function sidebarWidthForKey(
  from: SidebarWidth,
  { key, shiftKey }: { key: string; shiftKey: boolean },
  limits: WidthLimits,
): number | undefined {
  if (key === "Home") return limits.min;
  if (key === "End") return limits.max;
  if (key !== "ArrowLeft" && key !== "ArrowRight") return undefined;
  const wider = key === "ArrowRight";
  // Adding a step to 52 would give a width that is neither folded nor allowed, so the right arrow
  // restores the old width and the left one changes nothing.
  if (from.width === ICON_RAIL_WIDTH) return wider ? from.expanded : ICON_RAIL_WIDTH;
  const step = shiftKey ? 64 : 16;
  // From 248 the right arrow leads to 264, with Shift to 312; from 390 it stops at a maximum of
  // 400.
  return clampPanelWidth(from.width + (wider ? step : -step), limits);
}

function widthKey(panel: string): string {
  return `zova:panel-width:${panel}`;
}
