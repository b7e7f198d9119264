/*
 * Tests the plain functions behind the navigation, without rendering a component: how shortcuts
 * are written and matched, what the palette lists, and how the fleet is summed up.
 */
import { describe, expect, it } from "vitest";
import { fleetSummary } from "./icon-rail.tsx";
import { matchingCommands } from "./matching-commands.ts";
import { railPaletteCommands } from "./rail-palette-commands.ts";
import { isShortcutHelpEvent, platformShortcut, shortcut, shortcutCatalog, shortcutKey } from "./shortcut-catalog.ts";

describe("shortcuts", () => {
  it("are written for the platform", () => {
    expect(platformShortcut("Shift+/", "MacIntel")).toBe("⌘⇧/");
    expect(platformShortcut("Shift+/", "Linux x86_64")).toBe("Ctrl+Shift+/");
  });

  // The catalog stores keys as they are shown, so this covers the way back to `event.key`: "↓"
  // becomes "ArrowDown", and a letter loses its modifier and its upper case.
  it.each([
    ["rail.new", "n"],
    ["palette.open", "k"],
    ["global.help", "/"],
    ["rail.help", "?"],
    ["palette.close", "Escape"],
    ["palette.next", "ArrowDown"],
    ["rail.activate", "Enter"],
  ])("%s listens for %s", (id, key) => expect(shortcutKey(id)).toBe(key));

  // `shortcut` takes the first entry with an id, so a second one under the same id could not be
  // reached.
  it("have one entry each", () => {
    expect(new Set(shortcutCatalog.map(({ id }) => id)).size).toBe(shortcutCatalog.length);
    expect(() => shortcut("rail.fly")).toThrow("Unknown shortcut: rail.fly");
  });

  // With Shift held, a keyboard layout may report the slash key as "?" or as "/".
  it("open their sheet by either key of the slash", () => {
    const event = { key: "?", metaKey: false, ctrlKey: true, shiftKey: true, altKey: false };
    expect(isShortcutHelpEvent(event)).toBe(true);
    expect(isShortcutHelpEvent({ ...event, key: "/" })).toBe(true);
    expect(isShortcutHelpEvent({ ...event, ctrlKey: false })).toBe(false);
    expect(isShortcutHelpEvent({ ...event, altKey: true })).toBe(false);
  });
});

describe("the palette", () => {
  const run = () => {};
  const commands = [
    { id: "a", label: "New session", run },
    { id: "b", label: "Stop agents", run, disabled: true },
    { id: "c", label: "Open settings", run },
  ];
  const labels = (typed: string) => matchingCommands(commands, typed, run).map(({ label }) => label);

  it("leaves out what can't run, keeps the order and adds the shortcut sheet", () => {
    expect(labels("")).toEqual(["New session", "Open settings", "Keyboard shortcuts"]);
    // Trimmed and lower-cased this is "s", which all four labels contain; "Stop agents" is missing
    // because it is disabled.
    expect(labels("  S ")).toEqual(["New session", "Open settings", "Keyboard shortcuts"]);
    expect(labels("open")).toEqual(["Open settings"]);
    expect(labels("nothing")).toEqual([]);
  });

  it("opens the rail's places", () => {
    const places = railPaletteCommands(run, false);
    // Without a chat only places marked `needsChat` are disabled, and the settings aren't one of
    // them.
    expect(places.at(-1)).toMatchObject({ id: "settings", label: "Open settings", hint: "Settings", disabled: false });
  });
});

it("sums up the fleet", () => {
  expect(fleetSummary([{ vendor: "codex", count: 1, ready: true }])).toBe("1 agent · 1 lane ready");
  expect(fleetSummary([])).toBe("0 agents · 0 lanes ready");
});
