/*
 * Checks the palettes, the contrast arithmetic, and the boot and storage of the desk's appearance.
 * The style sheet is read as raw text, so its values can be compared with the tokens and measured
 * against contrast limits. The appearance tests run on stubbed globals, and each loads a new copy
 * of the module because that module keeps state between calls.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { DeskAppearanceState } from "../../shared/desk-theme.ts";
import { contrastRatio, ensureContrast } from "./contrast.ts";
import { DeskTokens } from "./desk-tokens.ts";
import css from "./tokens.css?raw";

/**
 * Whatever precedes the first light selector counts as dark. The sheet must therefore put the dark
 * rules first and write this selector once, since a second one would cut the light part short.
 */
const [darkRules, lightRules] = css.split('[data-desk-theme="light"]') as [string, string];

function property(rules: string, name: string): string {
  // The colon after the name keeps "--panel" from matching "--panel-2". The first match wins, and
  // a missing property throws, which fails the test.
  return new RegExp(`${name}: ([^;]+);`).exec(rules)![1]!;
}

describe("the palettes", () => {
  // Case and spaces don't count: "rgba(130, 170, 255, 0.14)" equals "rgba(130,170,255,0.14)".
  const plain = (colour: string) => colour.toLowerCase().replaceAll(" ", "");
  const sheets = { dark: darkRules, light: lightRules };

  it.each(["dark", "light"] as const)("are the same in the %s style sheet and in the tokens", (theme) => {
    for (const [token, variable] of Object.entries(DeskTokens.variables)) {
      const value = DeskTokens[theme][token as keyof typeof DeskTokens.variables];
      expect(plain(property(sheets[theme], variable)), variable).toBe(plain(value));
    }
  });

  const text = ["--text-primary", "--text-secondary", "--text-tertiary", "--accent-text", "--status-ready"];
  const glassText = ["primary", "secondary", "tertiary", "accent", "ready", "warn", "danger"];
  // Glass at its least favourable: over the brightest, or darkest, blurred content of the desk.
  const glass = { dark: "#333338", light: "#e6e7ea" };

  it.each(["dark", "light"] as const)("keep text readable on the %s desk", (theme) => {
    const colour = (name: string) => property(sheets[theme], name);
    for (const name of [...text, "--status-warn", "--status-danger"]) {
      for (const ground of ["--bg", "--panel", "--panel-2"]) {
        // 4.5 is the WCAG AA minimum for text of normal size.
        expect(contrastRatio(colour(name), colour(ground)), `${name} on ${ground}`).toBeGreaterThanOrEqual(4.5);
      }
    }
    for (const name of glassText) {
      expect(contrastRatio(colour(`--on-glass-${name}`), glass[theme]), name).toBeGreaterThanOrEqual(4.5);
    }
    expect(contrastRatio(colour("--on-accent"), colour("--accent"))).toBeGreaterThanOrEqual(4.5);
  });
});

describe("ensureContrast", () => {
  it.each([
    ["#fff", "#000", 21],
    ["#777777", "#777777", 1],
  ])("%s on %s has the ratio %d", (a, b, ratio) => expect(contrastRatio(a, b)).toBeCloseTo(ratio));

  it("darkens on light grounds, lightens on dark ones, and gives its best where the target is out of reach", () => {
    expect(contrastRatio(ensureContrast("#c0c0c0", "#ffffff"), "#ffffff")).toBeGreaterThanOrEqual(3);
    expect(contrastRatio(ensureContrast("#303030", "#141414", 4.5), "#141414")).toBeGreaterThanOrEqual(4.5);
    // No pair of colours exceeds 21, so a target of 22 runs through all the steps and ends on
    // black.
    expect(ensureContrast("#c0c0c0", "#ffffff", 22)).toBe("#000000");
  });

  it.each(["red", "#12345", "#1234567"])("leaves %s alone: it's no hex colour", (colour) => {
    expect(ensureContrast(colour, "#ffffff")).toBe(colour);
  });
});

describe("the desk's appearance", () => {
  const marks: Record<string, string> = {};
  let systemDark: boolean;
  let stored: Map<string, string>;
  let appearance: typeof import("./desk-appearance.ts");

  beforeEach(async () => {
    systemDark = true;
    stored = new Map();
    vi.stubGlobal("document", { documentElement: { dataset: marks } });
    vi.stubGlobal("localStorage", {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: (key: string, value: string) => stored.set(key, value),
      removeItem: (key: string) => stored.delete(key),
    });
    // The preference is read at each call, so a test can change it. The empty bridge makes every
    // call on it throw, which the module catches.
    vi.stubGlobal("window", { matchMedia: () => ({ matches: systemDark }), zova: {} });
    // The reset must come before the import; otherwise the answer kept by one test would be met by
    // the next.
    vi.resetModules();
    appearance = await import("./desk-appearance.ts");
  });

  it("boots as the system shows, light when the system doesn't say", () => {
    appearance.bootDeskAppearance();
    expect(marks).toEqual({ deskTheme: "dark", glass: "opaque" });
    // Without matchMedia the query throws, the preference is undefined, and that resolves to
    // light.
    vi.stubGlobal("window", {});
    appearance.bootDeskAppearance();
    expect(marks.deskTheme).toBe("light");
  });

  it("stores a choice and forgets it for the system's", () => {
    appearance.writePersistedDeskThemeSource("light");
    expect(appearance.readPersistedDeskThemeSource()).toBe("light");
    appearance.writePersistedDeskThemeSource("system");
    expect(stored.size).toBe(0);
    // A stored value that is neither light nor dark counts as no choice.
    stored.set("zova.deskTheme", "blue");
    expect(appearance.readPersistedDeskThemeSource()).toBe("system");
  });

  it("never goes back to an older answer", () => {
    const answer = (seq: number): DeskAppearanceState => ({
      themeSource: "dark",
      dark: true,
      vibrancy: false,
      reducedTransparency: false,
      seq,
    });
    expect(appearance.remember(answer(7))).not.toBeNull();
    expect(appearance.remember(answer(5))).toBeNull();
    // An equal number passes, as only a smaller one is stale: 5 is refused after 7, a second 7
    // isn't.
    expect(appearance.remember(answer(7))).not.toBeNull();
    expect(appearance.keptAppearance()?.seq).toBe(7);
  });
});
