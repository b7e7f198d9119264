/*
 * Keeps one catalog of keyboard shortcuts, written the way they are shown, and derives from it
 * what handlers compare with. `platformShortcut` puts the modifier in front while the catalog is
 * built, and `shortcutKey` takes modifiers off again and translates the rest to an `event.key`
 * name. `builtShortcuts` narrows the catalog for the shortcut sheet. Handlers look entries up by
 * id, so changing the first key of an entry also changes what those handlers listen for.
 */
import { isApple } from "../platform.ts";

export interface ShortcutEntry {
  /**
   * Must be unique, and its beginning counts: `NOT_BUILT` hides entries by prefix, so a renamed id
   * can appear in the sheet or vanish from it.
   */
  id: string;
  /** As shown; handlers listen for the first one. */
  keys: readonly string[];
  /**
   * Chooses the table that the sheet puts the entry in. It doesn't limit where the key works; that
   * is up to the handler.
   */
  scope: ShortcutScope;
  description: string;
}

/**
 * A new scope also needs a caption in the sheet's `SCOPES`, which the type check there demands.
 */
export type ShortcutScope = "rail" | "palette" | "global" | "graph" | "terminal";

/** "K" reads "⌘K" on a Mac and "Ctrl+K" elsewhere. */
export function platformShortcut(key: string, platform?: string): string {
  // "Shift+/" becomes "⌘⇧/" or "Ctrl+Shift+/". Only Shift has a symbol here; any other modifier in
  // `key` would stay a word on a Mac too.
  return isApple(platform) ? `⌘${key.replace("Shift+", "⇧")}` : `Ctrl+${key}`;
}

/** The window's whole keyboard, also what its views handle themselves. */
export const shortcutCatalog: readonly ShortcutEntry[] = [
  { id: "global.inspector", keys: [platformShortcut("I")], scope: "global", description: "Toggle agent inspector" },
  { id: "rail.previous", keys: ["↑"], scope: "rail", description: "Previous visible session" },
  { id: "rail.next", keys: ["↓"], scope: "rail", description: "Next visible session" },
  { id: "rail.collapse", keys: ["["], scope: "rail", description: "Collapse focused project" },
  { id: "rail.expand", keys: ["]"], scope: "rail", description: "Expand focused project" },
  { id: "rail.new", keys: [platformShortcut("N")], scope: "rail", description: "New session in focused project" },
  { id: "rail.activate", keys: ["Enter"], scope: "rail", description: "Open focused session" },
  { id: "rail.help", keys: ["?"], scope: "rail", description: "Keyboard shortcuts from the rail" },
  { id: "palette.open", keys: [platformShortcut("K")], scope: "palette", description: "Open command palette" },
  { id: "palette.next", keys: ["↓"], scope: "palette", description: "Next command" },
  { id: "palette.previous", keys: ["↑"], scope: "palette", description: "Previous command" },
  { id: "palette.run", keys: ["Enter"], scope: "palette", description: "Run selected command" },
  { id: "palette.close", keys: ["Esc"], scope: "palette", description: "Close command palette" },
  { id: "palette.focus", keys: ["Tab", "Shift+Tab"], scope: "palette", description: "Keep focus in command palette" },
  { id: "global.help", keys: [platformShortcut("Shift+/")], scope: "global", description: "Keyboard shortcuts" },
  { id: "global.close", keys: ["Esc"], scope: "global", description: "Close focused dialog, menu or shortcuts sheet" },
  {
    id: "global.focus",
    keys: ["Tab", "Shift+Tab"],
    scope: "global",
    description: "Move focus between controls (within an open dialog)",
  },
  { id: "global.start-rename", keys: ["F2"], scope: "global", description: "Edit the shown session's title" },
  {
    id: "global.tabs",
    keys: ["←", "→", "Home", "End"],
    scope: "global",
    description: "Navigate workspace tabs when the tab strip is focused",
  },
  {
    id: "global.tab-menu",
    keys: ["↓", "↑", "Home", "End", "Esc"],
    scope: "global",
    description: "Navigate or close the workspace tab menu",
  },
  {
    id: "global.close-tab",
    keys: [platformShortcut("W")],
    scope: "global",
    description: "Close active closable workspace tab",
  },
  {
    id: "global.resize",
    keys: ["←", "→", "Home", "End"],
    scope: "global",
    description: "Resize focused horizontal separator; Home/End set limits",
  },
  {
    id: "global.select",
    keys: ["Enter", "Space", "↑", "↓", "Home", "End", "Esc", "Tab"],
    scope: "global",
    description: "Open, navigate, choose or dismiss a select; type letters to search",
  },
  {
    id: "global.approve",
    keys: ["A"],
    scope: "global",
    description: "Approve in approval review (outside text fields)",
  },
  {
    id: "global.remember",
    keys: ["Shift+A"],
    scope: "global",
    description: "Approve and remember when offered in approval review",
  },
  {
    id: "global.reject",
    keys: ["R", "Shift+R"],
    scope: "global",
    description: "Reject in approval review (outside text fields)",
  },
  {
    id: "global.send",
    keys: ["Enter"],
    scope: "global",
    description: "Send mission message; Shift+Enter inserts a new line",
  },
  {
    id: "global.stop-turn",
    keys: ["Esc"],
    scope: "global",
    description: "Stop the active mission turn from the composer",
  },
  { id: "global.rename", keys: ["Enter", "Esc"], scope: "global", description: "Save or cancel session title edit" },
  { id: "global.cap", keys: ["Enter"], scope: "global", description: "Save the mission cap while editing it" },
  { id: "global.memory-search", keys: ["Enter"], scope: "global", description: "Focus first memory search match" },
  { id: "graph.close", keys: ["Esc"], scope: "graph", description: "Close graph view or details" },
  {
    id: "graph.resize",
    keys: ["↑", "↓", "Shift+↑", "Shift+↓", "Home", "End"],
    scope: "graph",
    description: "Resize focused graph/memory details separator; Shift for larger steps",
  },
  {
    id: "graph.repos",
    keys: ["←", "→", "Home", "End"],
    scope: "graph",
    description: "Navigate focused repository tabs",
  },
  { id: "terminal.shell", keys: [platformShortcut("J")], scope: "terminal", description: "Focus or open a shell tab" },
  { id: "terminal.find", keys: [platformShortcut("F")], scope: "terminal", description: "Find in the active terminal" },
  {
    id: "terminal.find-next",
    keys: ["Enter", "Shift+Enter"],
    scope: "terminal",
    description: "Next / previous terminal search match",
  },
  { id: "terminal.find-close", keys: ["Esc"], scope: "terminal", description: "Close terminal search" },
  {
    id: "terminal.lane",
    keys: ["1", "2", "3", "4", "5"].map((lane) => platformShortcut(lane)),
    scope: "terminal",
    description: "Focus crew lane 1–5",
  },
  { id: "terminal.delete", keys: ["Delete"], scope: "terminal", description: "Delete forward in terminal" },
  {
    id: "terminal.word-backspace",
    keys: ["Alt+Backspace"],
    scope: "terminal",
    description: "Delete previous terminal word",
  },
  {
    id: "terminal.word-delete",
    keys: ["Alt+Delete", "Ctrl+Delete"],
    scope: "terminal",
    description: "Delete next terminal word",
  },
  {
    id: "terminal.line-start-delete",
    keys: ["⌘Backspace"],
    scope: "terminal",
    description: "Delete to terminal line beginning (macOS)",
  },
  {
    id: "terminal.line-end-delete",
    keys: ["⌘Delete"],
    scope: "terminal",
    description: "Delete to terminal line end (macOS)",
  },
  { id: "terminal.line-start", keys: ["⌘←"], scope: "terminal", description: "Terminal line beginning (macOS)" },
  { id: "terminal.line-end", keys: ["⌘→"], scope: "terminal", description: "Terminal line end (macOS)" },
  { id: "terminal.word-start", keys: ["Alt+←", "Ctrl+←"], scope: "terminal", description: "Previous terminal word" },
  { id: "terminal.word-end", keys: ["Alt+→", "Ctrl+→"], scope: "terminal", description: "Next terminal word" },
  { id: "terminal.link", keys: [platformShortcut("Click")], scope: "terminal", description: "Open terminal link" },
];

/** Keys of views that aren't there yet: take an entry out together with its view. */
const NOT_BUILT = ["global.inspector", "global.tab-menu", "global.cap", "global.memory-search", "graph.", "terminal."];

/** What the shortcut sheet lists. */
export function builtShortcuts(): ShortcutEntry[] {
  // A prefix that ends in a dot, such as "graph.", hides a whole family. A full id hides itself
  // and any longer id that begins with it, so "global.cap" would also hide a "global.caption".
  // "global.tabs" stays listed, since it doesn't begin with "global.tab-menu".
  return shortcutCatalog.filter(({ id }) => !NOT_BUILT.some((prefix) => id.startsWith(prefix)));
}

/**
 * Throws on an unknown id, so that a mistyped one shows up at the first lookup and doesn't leave a
 * handler that never matches.
 */
export function shortcut(id: string): ShortcutEntry {
  const entry = shortcutCatalog.find((one) => one.id === id);
  if (!entry) throw new Error(`Unknown shortcut: ${id}`);
  return entry;
}

/**
 * Shown names that differ from `event.key`. Names that are the same in both, such as "Enter",
 * "Tab" or "Home", need no entry. A new symbol in the first key of a catalog entry does, or its
 * handler waits for the symbol itself.
 */
const EVENT_KEYS: Record<string, string> = {
  "↑": "ArrowUp",
  "↓": "ArrowDown",
  "←": "ArrowLeft",
  "→": "ArrowRight",
  Esc: "Escape",
  Space: " ",
};

/** The `key` of the keyboard event that a shortcut's first keys make, without their modifiers. */
export function shortcutKey(id: string): string {
  // Only the first key counts: "palette.focus" gives "Tab" and says nothing of its "Shift+Tab".
  // The `!` relies on each entry having at least one key. Mac symbols are removed here because
  // they stand before the key without a "+", where the next step would not find them.
  const shown = shortcut(id).keys[0]!.replace(/[⌘⇧]/g, "");
  // Takes what follows the last "+": "Ctrl+Shift+/" gives "/". Without a "+" the index is -1, the
  // slice starts at 0, and "Enter" stays whole.
  const key = shown.slice(shown.lastIndexOf("+") + 1);
  // Single characters are lower-cased because a letter pressed without Shift is reported that way,
  // so "N" gives "n". Longer names keep their case, as "Enter" must. Since the modifiers are gone
  // from the result, a handler has to check them itself.
  return EVENT_KEYS[key] ?? (key.length === 1 ? key.toLowerCase() : key);
}

/**
 * Needs Shift together with Ctrl or Meta, and no Alt. Ctrl and Meta are both accepted whatever the
 * platform, although the sheet shows only one of them.
 */
export function isShortcutHelpEvent(
  event: Pick<KeyboardEvent, "key" | "metaKey" | "ctrlKey" | "shiftKey" | "altKey">,
): boolean {
  // Gives "/" and "?", the two values that one key can report while Shift is held. Only the
  // character is borrowed from "rail.help": its plain "?" without Ctrl or Meta doesn't pass here.
  const help = [shortcutKey("global.help"), shortcutKey("rail.help")];
  return (event.metaKey || event.ctrlKey) && event.shiftKey && !event.altKey && help.includes(event.key);
}
