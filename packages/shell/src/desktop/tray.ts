/*
 * Serves a tray item and its menu as objects on the session bus, answering the host's questions
 * from the options last given. The first options start the connection, the call handler and the
 * registration; later ones replace the state and signal the host if something visible changed. The
 * host then reads properties and layout again, and its clicks come back as calls that run the
 * callbacks in the options.
 */
import type { MenuItem, TrayOptions } from "../shell.ts";
import { BUS, type BusAnswer, type BusCall, type SessionBus } from "./session-bus.ts";
import { drawTrayIcon } from "./tray-icon.ts";

const ITEM = "org.kde.StatusNotifierItem";
const ITEM_PATH = "/StatusNotifierItem";
const MENU = "com.canonical.dbusmenu";
const MENU_PATH = "/MenuBar";
const PROPERTIES = "org.freedesktop.DBus.Properties";
const WATCHER = {
  destination: "org.kde.StatusNotifierWatcher",
  path: "/StatusNotifierWatcher",
  interface: "org.kde.StatusNotifierWatcher",
};

/** Puts the mark into the desktop's tray, and again whenever a new tray appears. */
export function createTray(
  connecting: Promise<SessionBus | null>,
  missing: (what: string) => void,
): (options: TrayOptions) => void {
  let shown: TrayOptions | undefined;
  // Sent with each layout and raised with each visible change, so the host can tell a new menu
  // from the one it has.
  let revision = 1;
  let bus: SessionBus | null = null;

  const register = async (): Promise<void> => {
    const name = `${ITEM}-${process.pid}-1`;
    await bus?.call(BUS, "RequestName", "su", name, 4);
    await bus?.call(WATCHER, "RegisterStatusNotifierItem", "s", name);
  };

  // Runs once, at the first options. The handler is in place before registering, because a host
  // may ask for the item as soon as it hears of it.
  const begin = async (): Promise<void> => {
    bus = await connecting;
    if (!bus) return missing("tray");
    const items = bus;
    // `shown` and `revision` are read at each call, so answers follow the latest options without a
    // new handler.
    items.serve((call) => (shown ? answerHost(items, call, shown, revision) : null));
    // A new owner of the watcher's name means that a tray has started, which knows nothing of the
    // earlier registration.
    items.onSignal(BUS.interface, "NameOwnerChanged", ([name, , owner]) => {
      if (name === WATCHER.destination && owner) void register().catch(() => {});
    });
    await register().catch(() => missing("tray"));
  };

  return (options) => {
    const first = !shown;
    // Compared before `shown` is replaced. JSON leaves functions out, so options that differ in
    // their callbacks alone look the same: the new callbacks take effect, but no signal is sent.
    const looksTheSame = looksOf(shown) === looksOf(options);
    shown = options;
    if (first) void begin();
    // A panel that is told reads everything anew.
    if (looksTheSame) return;
    revision++;
    // While the bus is still connecting there is nobody to tell; the host reads the current state
    // once the item is registered.
    bus?.emit(MENU_PATH, MENU, "LayoutUpdated", "ui", revision, 0);
    for (const signal of ["NewIcon", "NewToolTip", "NewTitle"]) bus?.emit(ITEM_PATH, ITEM, signal);
  };
}

/** Without what a click does. */
const looksOf = (options: TrayOptions | undefined): string | undefined => JSON.stringify(options);

/** What the tray's host asks of the item and of its menu. */
function answerHost(bus: SessionBus, call: BusCall, options: TrayOptions, revision: number): BusAnswer | null {
  // Null passes the call on, as this handler hears calls for other paths too.
  if (call.path !== ITEM_PATH && call.path !== MENU_PATH) return null;
  if (call.interface === PROPERTIES) return answerProperties(bus, call, options);
  if (call.interface === ITEM) {
    // Other calls to the item, such as scrolling, get an empty answer and do nothing.
    if (call.member === "Activate") options.clicked();
    return [""];
  }
  if (call.interface === MENU) return answerMenu(bus, call, options.menu, revision);
  return null;
}

function answerProperties(bus: SessionBus, { member, body }: BusCall, options: TrayOptions): BusAnswer | null {
  const [owner, name] = body as string[];
  // The item and the menu share this handler, and the first argument says whose properties are
  // wanted; any name but the item's gets the menu's.
  const properties = owner === ITEM ? itemProperties(bus, options) : menuProperties(bus);
  if (member === "GetAll") return ["a{sv}", properties];
  if (member === "Get" && name && properties[name]) return ["v", properties[name]];
  return null;
}

const itemProperties = (bus: SessionBus, { tooltip, state }: TrayOptions): Record<string, unknown> => {
  // Drawn anew at each read, so the picture follows the state. Two sizes let the host take the one
  // that fits its panel.
  const icons = [24, 48].map((size) => drawTrayIcon(size, state));
  return {
    Category: bus.variant("s", "ApplicationStatus"),
    Id: bus.variant("s", "zova"),
    Title: bus.variant("s", "ZOVA"),
    Status: bus.variant("s", "Active"),
    WindowId: bus.variant("i", 0),
    IconName: bus.variant("s", ""),
    IconPixmap: bus.variant("a(iiay)", icons),
    ToolTip: bus.variant("(sa(iiay)ss)", ["", [], tooltip, ""]),
    ItemIsMenu: bus.variant("b", false),
    Menu: bus.variant("o", MENU_PATH),
  };
};

const menuProperties = (bus: SessionBus): Record<string, unknown> => ({
  Version: bus.variant("u", 3),
  TextDirection: bus.variant("s", "ltr"),
  Status: bus.variant("s", "normal"),
  IconThemePath: bus.variant("as", []),
});

type Entry = MenuItem | "separator";

/** Entries are numbered from 1; 0 is the menu itself. */
function answerMenu(
  bus: SessionBus,
  { member, body }: BusCall,
  menu: readonly Entry[],
  revision: number,
): BusAnswer | null {
  // "Event" carries one id and its event, "EventGroup" a list of such pairs. Both become a list of
  // clicked ids; hovering and other events drop out.
  const idsToPress = (): number[] => {
    if (member === "Event") return body[1] === "clicked" ? [Number(body[0])] : [];
    return (body[0] as [number, string][]).filter(([, event]) => event === "clicked").map(([id]) => id);
  };
  switch (member) {
    case "GetLayout": {
      // Position 0 gets id 1, so three entries are 1 to 3. The children's own lists are empty
      // because the menu has one level.
      const children = menu.map((entry, index) =>
        bus.variant("(ia{sv}av)", [index + 1, entryProperties(bus, entry), []]),
      );
      return ["u(ia{sv}av)", revision, [0, { "children-display": bus.variant("s", "submenu") }, children]];
    }
    case "GetGroupProperties": {
      const ids = body[0] as number[];
      const all = menu.map((entry, index) => [index + 1, entryProperties(bus, entry)] as const);
      // An empty list of ids asks for all entries.
      return ["a(ia{sv})", all.filter(([id]) => ids.length === 0 || ids.includes(id))];
    }
    case "Event":
    case "EventGroup":
      for (const id of idsToPress()) {
        // Turns the id back into a position: 2 finds `menu[1]`. The menu's own 0 and ids past the
        // end find nothing and are passed over, as are separators.
        const entry = menu[id - 1];
        if (entry && entry !== "separator") entry.clicked?.();
      }
      return member === "Event" ? [""] : ["ai", []];
    case "AboutToShow":
      // Nothing has to be refreshed before the menu opens, since changes are announced when they
      // happen.
      return ["b", false];
    case "AboutToShowGroup":
      return ["aiai", [], []];
    default:
      return null;
  }
}

/**
 * "my_file" is sent as "my__file" and shown with one underscore. An entry that doesn't say whether
 * it is enabled is.
 */
const entryProperties = (bus: SessionBus, entry: Entry): Record<string, unknown> =>
  entry === "separator"
    ? { type: bus.variant("s", "separator") }
    : // A single underscore would mark an access key.
      { label: bus.variant("s", entry.label.replaceAll("_", "__")), enabled: bus.variant("b", entry.enabled ?? true) };
