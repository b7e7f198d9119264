/** Reference for an element with `popover="manual"`: nothing on the page can clip or cover it. */
export function showInTopLayer(element: HTMLElement | null): void {
  if (element && !element.matches(":popover-open")) element.showPopover();
}
