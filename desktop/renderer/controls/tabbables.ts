/**
 * Selects elements that can take the focus: `tabbables` narrows them to what Tab reaches, and the
 * popover uses them to tell whether a press landed on a control.
 */
export const FOCUSABLE =
  'button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), a[href], summary, [tabindex]:not([tabindex="-1"]), [contenteditable="true"]';

/** What Tab reaches inside an element, in document order. */
export function tabbables(root: HTMLElement): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) =>
      element.tabIndex >= 0 &&
      !element.closest("[hidden], [inert]") &&
      element.checkVisibility({ visibilityProperty: true }),
  );
}
