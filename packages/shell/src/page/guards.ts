import type { FromPage } from "./wire.ts";

/**
 * Keeps the page from becoming a browser: no leaving, no browser shortcuts, no dropped files, no browser menu.
 * Runs in the page: everything it uses is inside it, because only its source text gets there.
 */
export function guardPage(tell: (message: FromPage) => void): void {
  let reloading = false;

  navigation.addEventListener("navigate", (event) => {
    reloading = event.navigationType === "reload";
    if (event.cancelable && !event.hashChange && !reloading) event.preventDefault();
  });
  // Makes the window's close button ask: the main process answers.
  addEventListener("beforeunload", (event) => {
    if (!reloading) event.preventDefault();
  });

  addEventListener("focus", () => tell(["event", "focus"]));
  addEventListener("blur", () => tell(["event", "blur"]));
  addEventListener("DOMContentLoaded", () => {
    if (document.hasFocus()) tell(["event", "focus"]);
  });

  for (const type of ["dragover", "drop"]) addEventListener(type, (event) => event.preventDefault());
  addEventListener("contextmenu", (event) => {
    const editable = (event.target as Element).closest?.("input, textarea, [contenteditable]");
    if (!editable) event.preventDefault();
  });

  const isCloseTab = (event: KeyboardEvent): boolean =>
    (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey && event.key.toLowerCase() === "w";

  /** Chromium gives an app window's page every shortcut first. Only editing and the size of the text are left to it. */
  const isBrowserShortcut = (event: KeyboardEvent): boolean => {
    const command = event.ctrlKey || event.metaKey;
    const kept = event.shiftKey ? /^[+vz]$/i : /^[-+=0acvxyz]$/i;
    if (command && event.key.length === 1) return !kept.test(event.key);
    if (command && event.shiftKey && event.key === "Delete") return true;
    if (event.altKey && /^(ArrowLeft|ArrowRight|Home)$/.test(event.key)) return true;
    return /^F\d+$/.test(event.key) || (event.shiftKey && event.key === "Escape");
  };

  // On the way down, before any script of the page.
  addEventListener(
    "keydown",
    (event) => {
      if (!isCloseTab(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      tell(["event", "closeTab"]);
    },
    true,
  );
  // On the way up, after the page's own shortcuts.
  addEventListener("keydown", (event) => {
    if (isBrowserShortcut(event)) event.preventDefault();
  });
}
