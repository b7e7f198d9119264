/*
 * Shows notices through the bus's notification service and carries clicks and closings back to
 * them. The first notice sets up the signal listeners and asks what the service can do; later ones
 * reuse that. The id from each "Notify" call links a notice to its signals. Every failure ends as
 * a null id, which is reported as missing.
 */
import type { Notice, Notification } from "../shell.ts";
import type { SessionBus } from "./session-bus.ts";

const SERVICE = {
  destination: "org.freedesktop.Notifications",
  path: "/org/freedesktop/Notifications",
  interface: "org.freedesktop.Notifications",
};

export function createNotifier(
  connecting: Promise<SessionBus | null>,
  missing: (what: string) => void,
): (notice: Notice) => Notification {
  // Holds the notices still on screen by the service's id; the closing signal removes them.
  const shown = new Map<number, Notice>();

  const prepare = async () => {
    const bus = await connecting;
    if (!bus) return null;
    // Signals can concern other programs' notifications; their ids aren't in the map, so nothing
    // happens.
    bus.onSignal(SERVICE.interface, "ActionInvoked", ([id]) => shown.get(Number(id))?.clicked());
    bus.onSignal(SERVICE.interface, "NotificationClosed", ([id]) => {
      const notice = shown.get(Number(id));
      shown.delete(Number(id));
      notice?.closed?.();
    });
    const [capabilities] = await bus.call(SERVICE, "GetCapabilities");
    return { bus, markup: (capabilities as string[]).includes("body-markup") };
  };
  // One promise for all notices, so the listeners are added once even when several notices come
  // together. A rejection is kept too, and then later notices fail the same way.
  let preparing: ReturnType<typeof prepare> | undefined;

  const show = async (notice: Notice): Promise<number | null> => {
    preparing ??= prepare();
    const desktop = await preparing;
    if (!desktop) return null;
    const { bus, markup } = desktop;
    const hints = { "desktop-entry": bus.variant("s", "zova"), "suppress-sound": bus.variant("b", notice.silent) };
    // A service that reads markup would take a plain "&" for the start of an entity; one that
    // doesn't would show the escapes themselves.
    const body = markup ? escapeMarkup(notice.body) : notice.body;
    const [id] = await bus.call(
      SERVICE,
      "Notify",
      "susssasa{sv}i",
      "ZOVA",
      0,
      "",
      notice.title,
      body,
      ["default", "Open"],
      hints,
      -1,
    );
    shown.set(Number(id), notice);
    return Number(id);
  };

  const close = async (showing: Promise<number | null>): Promise<void> => {
    // Waiting for the id lets a notice be closed right after it was asked for. One that has
    // already gone is no longer in the map and causes no call.
    const id = await showing;
    const desktop = await preparing;
    if (desktop && id !== null && shown.has(id)) await desktop.bus.call(SERVICE, "CloseNotification", "u", id);
  };

  return (notice) => {
    const showing = show(notice).catch(() => null);
    void showing.then((id) => {
      if (id === null) missing("notifications");
    });
    return { close: () => void close(showing).catch(() => {}) };
  };
}

const escapeMarkup = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
