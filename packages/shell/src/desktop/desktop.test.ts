/*
 * Tests `joinDesktop` against a private bus, on which a second connection plays the notification
 * service, the tray's watcher and the portal. That host records each call and gives a fixed
 * answer; the tests look the call up and send signals as a real desktop would. The grouped tests
 * share one host and one desktop, and are skipped where there is no `dbus-daemon`. The last test
 * needs no daemon, as it joins with a bus address that leads nowhere.
 */
import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import type { TrayOptions } from "../shell.ts";
import { type Desktop, joinDesktop } from "./desktop.ts";
import { type BusCall, connectSessionBus, type SessionBus, unwrap } from "./session-bus.ts";

const BUS = { destination: "org.freedesktop.DBus", path: "/org/freedesktop/DBus", interface: "org.freedesktop.DBus" };
const NOTIFICATIONS = "org.freedesktop.Notifications";
const WATCHER = "org.kde.StatusNotifierWatcher";
const PORTAL = "org.freedesktop.portal.Desktop";
const PORTAL_PATH = "/org/freedesktop/portal/desktop";

/**
 * A missing program doesn't throw here: its status is null, which counts as absent.
 */
const hasDaemon = spawnSync("dbus-daemon", ["--version"]).status === 0;

/** A desktop of a few lines on a bus of its own: what it was asked, and one answer to each question. */
describe.skipIf(!hasDaemon)("around the windows, with a bus", () => {
  const directory = mkdtempSync(join(tmpdir(), "zova-bus-"));
  const asked: BusCall[] = [];
  // Calls arrive some time after the action that causes them, so this polls. It takes the newest
  // call of that name, and one from an earlier test would satisfy it at once.
  const lastAsked = (member: string) => vi.waitUntil(() => asked.findLast((call) => call.member === member));
  let daemon: ChildProcess;
  let host: SessionBus;
  let desktop: Desktop;

  beforeAll(async () => {
    const address = `unix:path=${join(directory, "bus")}`;
    daemon = spawn("dbus-daemon", ["--session", "--nofork", "--print-address", `--address=${address}`]);
    // The daemon prints its address when it is ready, so the first output means that clients can
    // connect.
    await once(daemon.stdout!, "data");
    // Set before the host and the desktop connect, so that both join the private bus.
    vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", address);
    vi.stubEnv("DISPLAY", "");

    host = (await connectSessionBus())!;
    host.serve((call) => {
      asked.push(call);
      switch (call.member) {
        case "GetCapabilities":
          return ["as", ["body-markup"]];
        case "Notify":
          return ["u", 7];
        case "Read":
          // The portal's `Read` wraps its value in two variants; 1 stands for dark here, and the 2
          // sent later for light.
          return ["v", host.variant("v", host.variant("u", 1))];
        case "OpenFile":
          return ["o", "/request"];
        default:
          return [""];
      }
    });
    // The names are taken before the desktop joins, so that it finds the services there.
    for (const name of [NOTIFICATIONS, WATCHER, PORTAL]) await host.call(BUS, "RequestName", "su", name, 4);
    desktop = joinDesktop(true, () => {});
  });
  afterAll(async () => {
    // Both clients leave before the daemon is killed, and the folder with its socket goes last.
    await desktop.close();
    host.close();
    daemon.kill();
    vi.unstubAllEnvs();
    rmSync(directory, { recursive: true });
  });

  test("follows the colour scheme", async () => {
    await desktop.themeKnown;
    expect(desktop.offers.theme.systemDark).toBe(true);
    // Listens before the signal is sent, or the change could pass unnoticed.
    const changed = new Promise<void>((resolve) => desktop.offers.theme.onChange(resolve));
    const light = host.variant("u", 2);
    host.emit(
      PORTAL_PATH,
      "org.freedesktop.portal.Settings",
      "SettingChanged",
      "ssv",
      "org.freedesktop.appearance",
      "color-scheme",
      light,
    );
    await changed;
    expect(desktop.offers.theme.systemDark).toBe(false);
  });

  test("a notice tells of its click, and can be taken back", async () => {
    const clicked = vi.fn();
    const notice = desktop.offers.notify({ title: "Review", body: "a < b", silent: true, clicked });
    // Items 3 and 4 of a `Notify` call are the title and the body. The host claims to support
    // markup, so "<" has to arrive escaped.
    expect((await lastAsked("Notify")).body.slice(3, 5)).toEqual(["Review", "a &lt; b"]);
    // The call can be seen here before its answer, 7, has reached the desktop, and a click for an
    // unknown notice would be lost. So the signal is sent again until it is heard.
    await vi.waitFor(() => {
      host.emit("/org/freedesktop/Notifications", NOTIFICATIONS, "ActionInvoked", "us", 7, "default");
      expect(clicked).toHaveBeenCalled();
    });
    notice.close();
    expect((await lastAsked("CloseNotification")).body).toEqual([7]);
  });

  test("the tray shows the menu and hands its clicks on", async () => {
    const open = vi.fn();
    const clicked = vi.fn();
    const tray: TrayOptions = {
      tooltip: "ZOVA, 1 pending approval(s)",
      state: "attention",
      menu: [{ label: "Brain online", enabled: false }, "separator", { label: "Open ZOVA", clicked: open }],
      clicked,
    };
    desktop.offers.setTray(tray);
    // The tray registers with a bus name, at which the test then calls it as a panel would.
    const [name] = (await lastAsked("RegisterStatusNotifierItem")).body as [string];
    const item = { destination: name, path: "/StatusNotifierItem", interface: "org.kde.StatusNotifierItem" };
    const menu = { destination: name, path: "/MenuBar", interface: "com.canonical.dbusmenu" };

    const [properties] = (await host.call(
      { ...item, interface: "org.freedesktop.DBus.Properties" },
      "GetAll",
      "s",
      item.interface,
    )) as [Record<string, unknown>];
    expect(unwrap(properties.ToolTip)).toEqual(["", [], "ZOVA, 1 pending approval(s)", ""]);
    // Asks for everything below the root, 0: a depth of -1 sets no limit, and the empty list asks
    // for all properties.
    const [, layout] = (await host.call(menu, "GetLayout", "iias", 0, -1, [])) as [number, [number, object, unknown[]]];
    // Each entry is a variant of an id, properties and children. The separator has no label, hence
    // the `undefined` below.
    const labels = layout[2].map((entry) => unwrap((unwrap(entry) as [number, Record<string, unknown>])[1].label));
    expect(labels).toEqual(["Brain online", undefined, "Open ZOVA"]);

    const changes: unknown[] = [];
    host.onSignal("com.canonical.dbusmenu", "LayoutUpdated", ([revision]) => void changes.push(revision));
    // Entries are numbered from 1 and the separator counts, so "Open ZOVA" is 3.
    await host.call(menu, "Event", "isvu", 3, "clicked", host.variant("s", ""), 0);
    await host.call(item, "Activate", "ii", 0, 0);
    expect([open.mock.calls.length, clicked.mock.calls.length]).toEqual([1, 1]);

    // A panel reads everything anew when it is told of a change, so it hears only of real ones.
    desktop.offers.setTray({ ...tray });
    // The copy before this one equals what is shown and should cause no signal; only this one
    // differs.
    desktop.offers.setTray({ ...tray, state: "calm" });
    await vi.waitFor(() => expect(changes).toHaveLength(1));
  });

  test("asks for a directory", async () => {
    const picking = desktop.pickDirectory({ title: "Choose a repository", startIn: "/home" });
    const [, title, options] = (await lastAsked("OpenFile")).body as [string, string, Record<string, unknown>];
    expect(title).toBe("Choose a repository");
    // The portal builds this path from the caller's bus name and its token. The host connected
    // first and is :1.0, so the desktop is :1.1, written 1_1; another connection opened before it
    // would change the number.
    const path = `${PORTAL_PATH}/request/1_1/${unwrap(options.handle_token)}`;
    const results = { uris: host.variant("as", ["file:///home/a%20b"]) };
    // The 0 reports success. The address in the results is percent-encoded, so "a%20b" must come
    // back as "a b".
    host.emit(path, "org.freedesktop.portal.Request", "Response", "ua{sv}", 0, results);
    expect(await picking).toBe("/home/a b");
  });
});

test("without a bus and a display everything goes on, and is said once", async () => {
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
  vi.stubEnv("DISPLAY", "");
  const lines: string[] = [];
  const { offers, themeKnown, close } = joinDesktop(true, (line) => void lines.push(line));
  await themeKnown;
  offers.setTray({ tooltip: "", state: "calm", menu: [], clicked() {} });
  // Two notices, to show that the second one adds no further line about the missing service.
  for (const title of ["one", "two"]) offers.notify({ title, body: "", silent: false, clicked() {} }).close();
  offers.setBadge(3);
  expect(await offers.registerShortcut("Control+Shift+Space", () => {})).toBe(false);
  await vi.waitFor(() => {
    // Sorted, because the two failures may be logged in either order. The exact list also rules
    // out lines about the badge or the shortcut.
    expect(lines.map((line) => /no (\w+);/.exec(line)?.[1]).sort()).toEqual(["notifications", "tray"]);
  });
  await close();
  vi.unstubAllEnvs();
});
