import type { SessionBus } from "./session-bus.ts";

/** Launchers that can draw a number listen for it; nobody answers. */
export async function showBadge(connecting: Promise<SessionBus | null>, count: number): Promise<void> {
  const bus = await connecting;
  if (!bus) return;
  const properties = { count: bus.variant("x", BigInt(count)), "count-visible": bus.variant("b", count > 0) };
  bus.emit(
    "/com/canonical/unity/launcherentry/zova",
    "com.canonical.Unity.LauncherEntry",
    "Update",
    "sa{sv}",
    "application://zova.desktop",
    properties,
  );
}
