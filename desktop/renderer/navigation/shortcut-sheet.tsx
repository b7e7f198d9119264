/*
 * Shows the built shortcuts in a dialog, one table for each scope. `openShortcutSheet` fires a
 * window event and the mounted `ShortcutSheet` answers by opening, so callers need neither a prop
 * nor shared state. While open, the sheet handles Escape itself, ahead of the rest of the window.
 */
import { useEffect, useState } from "react";
import { Button } from "../controls/button.tsx";
import { Dialog } from "../controls/dialog.tsx";
import { isEscape } from "../controls/keyboard.ts";
import { builtShortcuts, type ShortcutScope } from "./shortcut-catalog.ts";
import "./shortcut-sheet.css";

const OPEN_EVENT = "zova:keyboard-shortcuts";

/**
 * The order here is the order of the tables in the sheet.
 */
const SCOPES: Record<ShortcutScope, string> = {
  rail: "Session rail",
  palette: "Command palette",
  global: "Global and focused controls",
  graph: "Graph",
  terminal: "Terminal",
};

/**
 * The request isn't stored: if no sheet is mounted when the event fires, nothing opens later.
 */
export function openShortcutSheet(): void {
  window.dispatchEvent(new Event(OPEN_EVENT));
}

/** Mounted once; it opens itself when asked by `openShortcutSheet`. */
export function ShortcutSheet() {
  const [open, setOpen] = useState(false);
  useEffect(() => {
    const show = () => setOpen(true);
    window.addEventListener(OPEN_EVENT, show);
    return () => window.removeEventListener(OPEN_EVENT, show);
  }, []);

  // The listener exists only while the sheet is open, so at other times Escape reaches the other
  // views.
  useEffect(() => {
    if (!open) return;
    // Ahead of every other listener: Escape closes the sheet alone.
    const onKeyDown = (event: KeyboardEvent) => {
      if (!isEscape(event)) return;
      event.preventDefault();
      // Stops the later listeners on the window as well as those further down, so one Escape
      // doesn't also close a palette or stop a turn beneath the sheet.
      event.stopImmediatePropagation();
      setOpen(false);
    };
    // The `true` asks for the capture phase, before the focused element gets the key. Removal must
    // pass it too, or the listener would stay.
    window.addEventListener("keydown", onKeyDown, true);
    return () => window.removeEventListener("keydown", onKeyDown, true);
  }, [open]);

  return (
    <Dialog
      open={open}
      onClose={() => setOpen(false)}
      title="Keyboard shortcuts"
      variant="sheet"
      className="shortcut-sheet"
      footer={
        <Button aria-label="Close keyboard shortcuts" onClick={() => setOpen(false)}>
          Close
        </Button>
      }
    >
      {/* Focused first, so that the arrow keys scroll the list. */}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard. */}
      <div tabIndex={0}>
        <ShortcutTables />
      </div>
    </Dialog>
  );
}

function ShortcutTables() {
  const entries = builtShortcuts();
  return Object.entries(SCOPES).map(([scope, caption]) => {
    const rows = entries.filter((entry) => entry.scope === scope);
    // A scope whose entries are all held back, as now with the graph and the terminal, gets no
    // table, where it would otherwise leave a lone caption.
    if (rows.length === 0) return null;
    return (
      <table key={scope}>
        <caption>{caption}</caption>
        <colgroup>
          <col className="shortcut-sheet-keys" />
          <col />
        </colgroup>
        <thead className="visually-hidden">
          <tr>
            <th scope="col">Keys</th>
            <th scope="col">Description</th>
          </tr>
        </thead>
        <tbody>
          {rows.map((entry) => (
            <tr key={entry.id}>
              <td>
                {entry.keys.map((key) => (
                  <kbd key={key} className="ui-kbd">
                    {key}
                  </kbd>
                ))}
              </td>
              <td>{entry.description}</td>
            </tr>
          ))}
        </tbody>
      </table>
    );
  });
}
