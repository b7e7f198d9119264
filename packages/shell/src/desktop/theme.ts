import { createEmitter } from "../emitter.ts";
import type { Theme } from "../shell.ts";
import { type SessionBus, unwrap } from "./session-bus.ts";

const SETTINGS = {
  destination: "org.freedesktop.portal.Desktop",
  path: "/org/freedesktop/portal/desktop",
  interface: "org.freedesktop.portal.Settings",
};
const APPEARANCE = "org.freedesktop.appearance";
const COLOR_SCHEME = "color-scheme";
const DARK = 1;

/** Follows the desktop's colour scheme; `known` settles when it has been read or can't be. */
export function followTheme(connecting: Promise<SessionBus | null>): { theme: Theme; known: Promise<void> } {
  const changed = createEmitter<void>();
  let systemDark = false;

  const see = (scheme: unknown): void => {
    const dark = unwrap(scheme) === DARK;
    if (dark === systemDark) return;
    systemDark = dark;
    changed.emit();
  };

  const read = async (): Promise<void> => {
    const bus = await connecting;
    if (!bus) return;
    bus.onSignal(SETTINGS.interface, "SettingChanged", ([group, name, value]) => {
      if (group === APPEARANCE && name === COLOR_SCHEME) see(value);
    });
    const [scheme] = await bus.call(SETTINGS, "Read", "ss", APPEARANCE, COLOR_SCHEME);
    see(scheme);
  };

  return {
    theme: {
      get systemDark() {
        return systemDark;
      },
      // No Linux desktop has such a setting.
      reducedTransparency: false,
      onChange: changed.add,
    },
    // A desktop without the setting is a light one.
    known: read().catch(() => {}),
  };
}
