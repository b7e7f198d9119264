export const DESK_THEME_SOURCES = ["light", "dark", "system"] as const;
export type DeskThemeSource = (typeof DESK_THEME_SOURCES)[number];

/** The ground of a window before its page has drawn, and behind it. */
export const DESK_OPAQUE_BACKGROUND = { light: "#f6f6f4", dark: "#161617" } as const;

/** What a window's page is started with, by its ground. */
export const GLASS_VIBRANCY_ARG = "--zova-glass=vibrancy";
export const GLASS_OPAQUE_ARG = "--zova-glass=opaque";

export interface DeskAppearanceState {
  themeSource: DeskThemeSource;
  dark: boolean;
  /** This window has a glass ground. */
  vibrancy: boolean;
  reducedTransparency: boolean;
  /** Grows with every change, so that a late answer can't undo a newer one. */
  seq: number;
}

export function isDeskThemeSource(value: unknown): value is DeskThemeSource {
  return DESK_THEME_SOURCES.includes(value as DeskThemeSource);
}

export function requireDeskTheme(value: unknown): DeskThemeSource {
  if (!isDeskThemeSource(value)) throw new Error("desk theme must be light, dark or system");
  return value;
}
