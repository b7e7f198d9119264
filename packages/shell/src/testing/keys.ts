/*
 * Turns a key description into the two protocol events, down and up, that are sent to a page in
 * that order. The last part names the key and the parts before it set modifier bits.
 */
import type { Protocol } from "devtools-protocol";

type KeyEvent = Protocol.Input.DispatchKeyEventRequest;

const MODIFIERS: Record<string, number> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 };

/** Keys with a name: their code in the protocol, and the text they enter. */
const NAMED: Record<string, readonly [code: number, text?: string]> = {
  Backspace: [8],
  Tab: [9],
  Enter: [13, "\r"],
  Escape: [27],
  Space: [32, " "],
  PageUp: [33],
  PageDown: [34],
  End: [35],
  Home: [36],
  ArrowLeft: [37],
  ArrowUp: [38],
  ArrowRight: [39],
  ArrowDown: [40],
  Delete: [46],
};

/** A key going down and up again, with what is held meanwhile: "Control+Shift+P". */
export function keyEvents(keys: string): KeyEvent[] {
  // A single character is taken whole, so that "+" alone is a key and not a separator.
  const parts = keys.length === 1 ? [keys] : keys.split("+");
  const name = parts.pop() ?? "";
  // "Control+Shift+P" gives 2 | 8 = 10.
  const modifiers = parts.reduce((sum, part) => sum | (MODIFIERS[part] ?? 0), 0);
  const [code, text] = NAMED[name === "\n" ? "Enter" : name] ?? [name.toUpperCase().charCodeAt(0), name];
  const key = { " ": " ", "\n": "Enter", Space: " " }[name] ?? name;
  const physical = /^[a-z]$/i.test(name)
    ? `Key${name.toUpperCase()}`
    : /^\d$/.test(name)
      ? `Digit${name}`
      : key === " "
        ? "Space"
        : key;
  const common = { key, code: physical, windowsVirtualKeyCode: code, modifiers };
  // Shift alone still enters text. With Alt, Control or Meta held, the event carries none, so that
  // a shortcut doesn't type its letter.
  const held = modifiers & ~MODIFIERS.Shift!;
  const selectAll = held === MODIFIERS.Control && key.toLowerCase() === "a";
  return [
    {
      ...common,
      type: text && !held ? "keyDown" : "rawKeyDown",
      ...(text && !held && { text }),
      ...(selectAll && { commands: ["selectAll"] }),
    },
    { ...common, type: "keyUp" },
  ];
}
