import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from "react";
import { followPointer } from "../controls/follow-pointer.ts";
import {
  clampPanelWidth,
  ICON_RAIL_WIDTH,
  loadPanelWidth,
  resizeSidebar,
  type SidebarWidth,
  savePanelWidth,
  sidebarWidthForKey,
  type WidthLimits,
} from "./panel-width.ts";

/** A panel's width, kept across restarts. */
export function usePanelWidth(panel: string, fallback: number, limits: WidthLimits) {
  const [width, setWidth] = useState(() => loadPanelWidth(panel, fallback, limits));
  return {
    width,
    setWidth(wanted: number) {
      const next = clampPanelWidth(wanted, limits);
      setWidth(next);
      savePanelWidth(panel, next);
    },
  };
}

/** The sidebar's width: it also folds to a rail of icons, and unfolds to what it was. */
export function useSidebarWidth(fallback: number, limits: WidthLimits) {
  const [size, setSize] = useState<SidebarWidth>(() => ({
    width: loadPanelWidth("sidebar", fallback, limits),
    expanded: loadPanelWidth("sidebar.expanded", fallback, limits),
  }));
  // A drag reports faster than the page renders.
  const latest = useRef(size);
  const endDrag = useRef<() => void>(undefined);
  useEffect(() => () => endDrag.current?.(), []);

  const commit = (next: SidebarWidth) => {
    latest.current = next;
    setSize(next);
    savePanelWidth("sidebar", next.width);
    savePanelWidth("sidebar.expanded", next.expanded);
  };
  const commitWidth = (width: number) =>
    commit({ width, expanded: width === ICON_RAIL_WIDTH ? latest.current.expanded : width });

  const onKeyDownCapture = (event: KeyboardEvent) => {
    const width = sidebarWidthForKey(latest.current, event, limits);
    if (width === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    commitWidth(width);
  };

  const onPointerDownCapture = (event: PointerEvent) => {
    if (event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    (event.target as Element).closest<HTMLElement>('[role="separator"]')?.focus();
    endDrag.current?.();
    let from = { x: event.clientX, width: latest.current.width };
    endDrag.current = followPointer(
      (x) => {
        const before = latest.current;
        const next = resizeSidebar(before, from.width + x - from.x, limits);
        const folds = next.width === ICON_RAIL_WIDTH && before.width !== ICON_RAIL_WIDTH;
        const unfolds = next.width !== ICON_RAIL_WIDTH && before.width === ICON_RAIL_WIDTH;
        // Unfolding restores the width from before the drag, not the narrowest one that it passed.
        commit(folds ? { ...next, expanded: from.width } : next);
        // The drag goes on from the new width.
        if (folds || unfolds) from = { x, width: next.width };
      },
      () => {
        endDrag.current = undefined;
      },
    );
  };

  return {
    width: size.width,
    setWidth: (wanted: number) => commit(resizeSidebar(latest.current, wanted, limits)),
    expand: () => commitWidth(latest.current.expanded),
    /** For the element around the sidebar's splitter. */
    splitterEvents: {
      onKeyDownCapture,
      onPointerDownCapture,
      onDoubleClick: () => commitWidth(clampPanelWidth(fallback, limits)),
    },
  };
}
