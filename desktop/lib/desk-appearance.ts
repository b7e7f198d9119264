import type { ShellWindow, Theme, WindowOptions } from "@zova/shell/shell";
import {
  DESK_OPAQUE_BACKGROUND,
  type DeskAppearanceState,
  type DeskThemeSource,
  GLASS_OPAQUE_ARG,
  isDeskThemeSource,
} from "../shared/desk-theme.ts";
import type { RequestHandlers } from "./request-handlers.ts";

const THEME_REPORT_TIMEOUT_MS = 1500;

export interface DeskAppearance {
  /** For a window that is about to open. */
  windowOptions(): Pick<WindowOptions, "background" | "pageArguments">;
  /** Shows the window once its page knows the theme, so that it never flashes in the wrong one. */
  track(window: ShellWindow): void;
  apply(theme: unknown, windowId: number): DeskAppearanceState;
  /** The page that reads has its theme: its window may be shown. */
  read(windowId: number): DeskAppearanceState;
  appearance(): DeskAppearanceState;
}

interface TrackedWindow {
  window: ShellWindow;
  themeReported: boolean;
  show?: () => void;
}

/** One theme for all windows. Their ground is opaque: this desktop's windows have no glass. */
export function createDeskAppearance(theme: Theme): DeskAppearance {
  const windows = new Map<number, TrackedWindow>();
  let themeSource: DeskThemeSource = "system";
  let seq = 0;

  const isDark = () => (themeSource === "system" ? theme.systemDark : themeSource === "dark");
  let { reducedTransparency } = theme;
  let dark = isDark();

  const appearance = (): DeskAppearanceState => ({ themeSource, dark, vibrancy: false, reducedTransparency, seq });

  function tellWindows(except?: number): void {
    for (const [id, { window }] of windows) if (id !== except) window.push("zova:appearance", appearance());
  }

  function overrideTheme(window: ShellWindow): void {
    // A window that closes meanwhile needs no theme.
    window.setThemeOverride(themeSource === "system" ? null : themeSource).catch(() => {});
  }

  function noteReport(windowId: number): void {
    const tracked = windows.get(windowId);
    if (!tracked) return;
    tracked.themeReported = true;
    tracked.show?.();
  }

  theme.onChange(() => {
    if (theme.reducedTransparency === reducedTransparency && isDark() === dark) return;
    reducedTransparency = theme.reducedTransparency;
    dark = isDark();
    seq += 1;
    tellWindows();
  });

  return {
    appearance,
    windowOptions: () => ({
      background: DESK_OPAQUE_BACKGROUND[dark ? "dark" : "light"],
      pageArguments: [GLASS_OPAQUE_ARG],
    }),
    track(window) {
      const tracked: TrackedWindow = { window, themeReported: false };
      windows.set(window.id, tracked);
      overrideTheme(window);
      let timer: NodeJS.Timeout | undefined;
      window.on("ready", () => {
        tracked.show = () => {
          tracked.show = undefined;
          clearTimeout(timer);
          window.show().catch(() => {});
        };
        if (tracked.themeReported) tracked.show();
        else timer = setTimeout(() => tracked.show?.(), THEME_REPORT_TIMEOUT_MS).unref();
      });
      window.on("closed", () => {
        clearTimeout(timer);
        windows.delete(window.id);
      });
    },
    apply(source, windowId) {
      if (!isDeskThemeSource(source)) return appearance();
      const changed = source !== themeSource;
      themeSource = source;
      dark = isDark();
      if (changed) {
        seq += 1;
        for (const { window } of windows.values()) overrideTheme(window);
      }
      noteReport(windowId);
      if (changed) tellWindows(windowId);
      return appearance();
    },
    read(windowId) {
      noteReport(windowId);
      return appearance();
    },
  };
}

/** Every window may read the theme; only the main one sets it. */
export function registerDeskAppearanceIpc(
  { handle }: RequestHandlers,
  desk: DeskAppearance,
  { mayOwn }: { mayOwn(windowId: number): boolean },
): void {
  handle("setDeskTheme", (source, { sender }) =>
    mayOwn(sender.id) ? desk.apply(source, sender.id) : desk.appearance(),
  );
  handle("getDeskAppearance", ({ sender }) => desk.read(sender.id));
}
