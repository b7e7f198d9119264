import { type RefObject, useLayoutEffect, useRef } from "react";
import { isComposing, isEscape } from "./keyboard.ts";
import { tabbables } from "./tabbables.ts";

// Only the modal on top answers the keyboard.
const openModals: HTMLElement[] = [];

/** Takes the focus (to the control marked `data-autofocus`, else to the first), keeps it inside, closes on Escape, and gives the focus back at the end. */
export function useModal(surface: RefObject<HTMLElement | null>, onClose: () => void): void {
  const latestClose = useRef(onClose);
  useLayoutEffect(() => {
    latestClose.current = onClose;
  });

  useLayoutEffect(() => {
    const element = surface.current;
    if (!element) return;
    const before = document.activeElement;
    openModals.push(element);
    const stops = tabbables(element);
    // A long one opens at its top.
    (stops.find((stop) => "autofocus" in stop.dataset) ?? stops[0] ?? element).focus({ preventScroll: true });

    const hasKeyboard = () =>
      openModals.at(-1) === element && !element.querySelector('.ui-popover, [role="menu"]:not([hidden])');
    const onEscape = (event: KeyboardEvent) => {
      if (!isEscape(event) || event.defaultPrevented || !hasKeyboard()) return;
      event.preventDefault();
      latestClose.current();
    };
    const onTab = (event: KeyboardEvent) => {
      if (event.key !== "Tab" || isComposing(event) || !hasKeyboard()) return;
      const target = nextInside(element, event.shiftKey);
      if (!target) return;
      event.preventDefault();
      target.focus();
    };
    document.addEventListener("keydown", onEscape);
    document.addEventListener("keydown", onTab, true);
    return () => {
      document.removeEventListener("keydown", onEscape);
      document.removeEventListener("keydown", onTab, true);
      openModals.splice(openModals.indexOf(element), 1);
      if (before instanceof HTMLElement && before.isConnected) before.focus();
    };
  }, [surface]);
}

/** Where Tab must be led so that it stays inside; nothing when the browser's own move does. */
function nextInside(root: HTMLElement, backwards: boolean): HTMLElement | undefined {
  const stops = tabbables(root);
  const first = stops[0];
  const last = stops.at(-1);
  if (!first || !last) return root;
  const at = stops.indexOf(document.activeElement as HTMLElement);
  if (at === -1) return backwards ? last : first;
  if (backwards && at === 0) return last;
  if (!backwards && at === stops.length - 1) return first;
}
