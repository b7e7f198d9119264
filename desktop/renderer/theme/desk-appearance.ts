import type { DeskAppearanceState, DeskThemeSource } from "../../shared/desk-theme.ts";
import { readStored, removeStored, writeStored } from "../storage.ts";

export type DeskTheme = "light" | "dark";
export type Answer = DeskAppearanceState | null;

const THEME_KEY = "zova.deskTheme";
const DARK_QUERY = "(prefers-color-scheme: dark)";

export function persistedDeskThemeSource(text: string | null): DeskThemeSource {
  return text === "light" || text === "dark" ? text : "system";
}

export function resolveDeskTheme(source: DeskThemeSource, systemDark: boolean | undefined): DeskTheme {
  if (source !== "system") return source;
  return systemDark === true ? "dark" : "light";
}

export function toggledDeskThemeSource(theme: DeskTheme): DeskThemeSource {
  return theme === "light" ? "dark" : "light";
}

export function readPersistedDeskThemeSource(): DeskThemeSource {
  return persistedDeskThemeSource(readStored(THEME_KEY));
}

/** "system" is the absence of a choice, so nothing is stored for it. */
export function writePersistedDeskThemeSource(source: DeskThemeSource): void {
  if (source === "system") removeStored(THEME_KEY);
  else writeStored(THEME_KEY, source);
}

export function osPrefersDark(): boolean | undefined {
  try {
    return window.matchMedia(DARK_QUERY).matches;
  } catch {
    return undefined;
  }
}

/** Answers the function that ends the watch. */
export function watchOsTheme(changed: (dark: boolean) => void): () => void {
  try {
    const query = window.matchMedia(DARK_QUERY);
    const listener = (event: MediaQueryListEvent) => changed(event.matches);
    query.addEventListener("change", listener);
    return () => query.removeEventListener("change", listener);
  } catch {
    return () => {};
  }
}

export function initialVibrancy(): boolean {
  return window.zova?.glassVibrancy === true;
}

export function applyDeskAppearanceToDocument(theme: DeskTheme, vibrancy: boolean, page = document): void {
  const marks = page.documentElement.dataset;
  const glass = vibrancy ? "vibrancy" : "opaque";
  if (marks.deskTheme !== theme) marks.deskTheme = theme;
  if (marks.glass !== glass) marks.glass = glass;
}

export async function reportDeskTheme(source: DeskThemeSource): Promise<Answer> {
  try {
    return (await window.zova.setDeskTheme(source)) ?? null;
  } catch {
    return null; // The window keeps the look that it resolved itself.
  }
}

export async function askDeskAppearance(): Promise<Answer> {
  try {
    return (await window.zova.getDeskAppearance()) ?? null;
  } catch {
    return null;
  }
}

// Answers and pushes can overtake each other: the newest accepted one is kept, by its `seq`.
let kept: Answer = null;
let booted: Promise<Answer> = Promise.resolve(null);

export function keptAppearance(): Answer {
  return kept;
}

/** Settles when the main process has answered the boot. */
export function bootedAppearance(): Promise<Answer> {
  return booted;
}

/** Answers null for a stale answer. An equal `seq` passes, since a push is heard by more than one listener. */
export function remember(answer: Answer): Answer {
  if (!answer || (kept && (answer.seq ?? 0) < (kept.seq ?? 0))) return null;
  kept = answer;
  return answer;
}

export function stampAnswer(answer: Answer): Answer {
  if (answer) applyDeskAppearanceToDocument(resolveDeskTheme(answer.themeSource, answer.dark), answer.vibrancy);
  return answer;
}

export function onAppearancePush(listener: (answer: Answer) => void): () => void {
  try {
    return window.zova.on("zova:appearance", listener);
  } catch {
    return () => {};
  }
}

/** The main window owns the theme: it reports what was chosen. Call it before the first render. */
export function bootDeskAppearance(): void {
  const source = readPersistedDeskThemeSource();
  boot(source, () => reportDeskTheme(source));
}

/** A detached window follows: it only asks. */
export function bootFollowerDeskAppearance(): void {
  boot(readPersistedDeskThemeSource(), askDeskAppearance);
}

function boot(source: DeskThemeSource, ask: () => Promise<Answer>): void {
  applyDeskAppearanceToDocument(resolveDeskTheme(source, osPrefersDark()), initialVibrancy());
  onAppearancePush(remember);
  booted = ask().then((answer) => stampAnswer(remember(answer)));
}
