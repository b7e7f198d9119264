/*
 * Drives a whole shell with an unseen Chromium, and is skipped where none is found. One shell and
 * its handlers serve all the tests, while the windows are destroyed after each, so that every test
 * counts its own. Code passed to `evaluate` runs in the page and sees only what is handed to it as
 * arguments. Where a test waits for an event, it starts to listen before the action that causes
 * it, since a late listener would wait forever.
 */
import { once } from "node:events";
import { mkdtempSync, readlinkSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest";
import { findChromium } from "./find-chromium.ts";
import { BINDING } from "./page/page-script.ts";
import type { PageTransport, ShellWindow, WindowEvents } from "./shell.ts";
import { openTestShell, type TestShell } from "./testing.ts";
import type { OwnWindow } from "./window.ts";

/** The bare transport, which the test shell gives the page. */
declare const bridge: PageTransport;

const pageDir = mkdtempSync(join(tmpdir(), "zova-page-"));
writeFileSync(join(pageDir, "index.html"), `<!doctype html><title>Test</title><h1>Ready</h1><input autofocus>`);
// Something to download, for the test of pages that try to leave.
writeFileSync(join(pageDir, "file.zip"), "content");

/**
 * Resolves with the first value after the call, then stops listening. What happened before the
 * call is missed.
 */
const next = <E extends keyof WindowEvents>(window: ShellWindow, event: E): Promise<WindowEvents[E]> =>
  new Promise((resolve) => {
    const stop = window.on(event, (value) => {
      stop();
      resolve(value);
    });
  });

/**
 * Reaches below the public window to its DevTools session; the window must have one at that
 * moment.
 */
const sessionOf = (window: ShellWindow) => (window as OwnWindow).session!;

/** Chromium writes "host-pid" there. */
const chromiumOf = (profileDir: string): number =>
  Number(readlinkSync(join(profileDir, "SingletonLock")).split("-").at(-1));

describe.skipIf(!findChromium())("shell with an unseen Chromium", () => {
  let tested: TestShell;
  beforeAll(async () => {
    tested = await openTestShell({ pageDir });
    tested.shell.requests.handle("echo", (_, ...args) => args);
    tested.shell.requests.handle("who", ({ sender }) => sender.id);
    // The handler itself succeeds; only turning its BigInt into JSON fails.
    tested.shell.requests.handle("no text", () => 1n);
    tested.shell.requests.handle("refuse", () => {
      throw new TypeError("That can't be done.");
    });
  });
  afterEach(async () => {
    await Promise.all(tested.shell.windows().map((window) => window.destroy()));
  });
  afterAll(async () => {
    await tested.close();
    // The shell serves its pages from this folder, so it goes after the shell is closed.
    rmSync(pageDir, { recursive: true });
  });

  test("answers requests, each to the window that asked", async () => {
    const [one, two] = await Promise.all([tested.open(), tested.open()]);
    // U+2028 and a member named `__proto__` are where JSON and script source may differ, so both
    // have to come through whole. The answer is one array, in which JSON writes `undefined` as
    // null.
    expect(
      await one.evaluate(() => bridge.request("echo", [1, undefined, { text: "é\u2028", ["__proto__"]: null }])),
    ).toEqual([1, null, JSON.parse('{"text":"é\u2028","__proto__":null}')]);
    // An `undefined` in front must keep its place and not shorten the list of arguments.
    expect(await one.evaluate(async () => ((await bridge.request("echo", [undefined, 1])) as unknown[]).length)).toBe(
      2,
    );
    expect(await one.evaluate(() => bridge.request("who", []))).toBe(one.window.id);
    expect(await two.evaluate(() => bridge.request("who", []))).toBe(two.window.id);
  });

  test("a page that comes to listen later gets what was pushed before", async () => {
    const page = await tested.open();
    // Nobody has subscribed yet, so both values wait in the page.
    for (const n of [1, 2]) page.window.push("news", n);
    const heard = await page.evaluate(async () => {
      const values: unknown[] = [];
      bridge.subscribe("news", (value) => values.push(value));
      // `subscribe` has queued a microtask for each kept value, and these run before the code
      // after this line goes on.
      await Promise.resolve();
      return values;
    });
    expect(heard).toEqual([1, 2]);
  });

  test("an error reaches the page with its message alone, and stops nothing", async () => {
    const page = await tested.open();
    const errorOf = (channel: string, value?: unknown) =>
      page.evaluate(
        (channel, value) => bridge.request(channel, [value]).catch((error) => [error instanceof Error, error.message]),
        channel,
        value,
      );
    expect(await errorOf("refuse")).toEqual([true, "That can't be done."]);
    expect(await errorOf("no text")).toEqual([true, expect.stringContaining("BigInt")]);
    expect(await errorOf("nobody")).toEqual([true, 'Nothing answers "nobody".']);
    // This one fails in the page already, where the arguments become text, so the page's own
    // TypeError comes back with its name.
    expect(await page.evaluate(() => bridge.request("echo", [1n]).catch((error) => error.name))).toBe("TypeError");
    // The same channel still works after the failures before.
    expect(await errorOf("echo", 1)).toEqual([1]);
  });

  test("neither page scripts nor inner frames find the way to the main process", async () => {
    const page = await tested.open();
    const found = await page.evaluate((name) => {
      const frame = document.createElement("iframe");
      document.body.append(frame);
      // The script runs in inner frames too, and has to take the binding away there before it
      // stops.
      return [name in window, name in frame.contentWindow!];
    }, BINDING);
    expect(found).toEqual([false, false]);
  });

  test.for([
    ["another site", "location.href = 'https://example.com/'"],
    ["an empty page", "location.href = 'about:blank'"],
    ["another page of ours", "location.href = '/other.html'"],
    ["a new window", "window.open('https://example.com/')"],
    ["a download", "Object.assign(document.createElement('a'), { href: '/file.zip', download: '' }).click()"],
  ])("the page can't leave for %s", async ([, leave]) => {
    const page = await tested.open();
    // The mark on `globalThis` would be lost with the document, so even a page that left and came
    // back would be noticed. The wait gives a navigation the time to happen.
    await page.evaluate(`globalThis.kept = 1; ${leave}; new Promise((resolve) => setTimeout(resolve, 150))`);
    expect(await page.evaluate("[kept, document.querySelector('h1').textContent]")).toEqual([1, "Ready"]);
    expect(tested.shell.windows()).toHaveLength(1);
  });

  test("the close button asks first", async () => {
    const page = await tested.open();
    const { window } = page;
    // Chromium never asks for a page that nobody has touched.
    await page.click("h1");
    let asked = 0;
    // Says no to the first two questions and yes to the third, as `++asked > 2` is true only from
    // then on.
    const stop = window.onClose(() => ++asked > 2);
    for (let time = 0; time < 2; time++) {
      // The dialog's end shows that the no has arrived, so the window's state can be checked after
      // it.
      const answered = new Promise((resolve) => sessionOf(window).on("Page.javascriptDialogClosed", resolve));
      await page.closeWindow();
      await answered;
      expect([asked, window.closed]).toEqual([time + 1, false]);
      // For a moment after a no, Chromium drops the next order to close or reload.
      await page.evaluate("new Promise((resolve) => setTimeout(resolve, 100))");
    }
    // Reloading, by the shell or by the page itself, must not ask; the count of 2 below proves it.
    for (const reload of [() => window.reload(), () => page.evaluate("location.reload()")]) {
      const loaded = next(window, "loaded");
      await reload();
      await loaded;
    }
    expect(asked).toBe(2);
    const closed = next(window, "closed");
    // The third question, and the first to get a yes.
    await page.closeWindow();
    await closed;
    stop();
    expect(tested.shell.windows()).toEqual([]);
  });

  test("a crashed page comes back with its bridge", async () => {
    const page = await tested.open();
    const gone = next(page.window, "pageGone");
    // The page dies of this command, so the test waits for `pageGone` and not for an answer.
    sessionOf(page.window).tell("Page.crash");
    expect((await gone).reason).toBe("crashed");
    const loaded = next(page.window, "loaded");
    await page.window.reload();
    await loaded;
    expect(await page.evaluate(() => bridge.request("who", []))).toBe(page.window.id);
  });

  test("a missing page is a failed load", async () => {
    await expect(tested.open({ page: "missing.html" })).rejects.toThrow("ERR_FILE_NOT_FOUND");
  });

  test("a port keeps the order and tells when the page lags behind", async () => {
    const page = await tested.open();
    await page.evaluate(() => {
      const got: unknown[] = [];
      Object.assign(globalThis, { got });
      bridge.subscribe("port", (_, port) => {
        port!.onFrame((frame) => got.push((frame as { n: number }).n));
        port!.post("hello");
      });
    });
    const port = tested.shell.createPort();
    const heard = new Promise((resolve) => port.onFrame(resolve));
    page.window.push("port", null, port);
    // Once the page's greeting is here, its listener holds the port and the flood below has
    // somewhere to go.
    expect(await heard).toBe("hello");

    const text = "x".repeat(10_000);
    const drained = new Promise<void>((resolve) => port.onDrain(resolve));
    let count = 0;
    // Nothing is awaited in the loop, so no delivery is confirmed meanwhile. The first four frames
    // leave at once, one in each delivery; of the next, about 10,000 characters each, some 105
    // gather until more than 1 MiB waits and `write` answers false. That last frame is still sent,
    // which is why it counts.
    while (port.write({ n: count++, text }));
    expect(count).toBeGreaterThan(50);
    // Comes when less than half of the limit is waiting.
    await drained;
    const closed = new Promise<void>((resolve) => port.onClose(resolve));
    port.write({ n: count++ });
    // Closing straight after a write must not lose the frame: `onClose` runs only when nothing
    // waits or is underway.
    port.close();
    await closed;
    expect(await page.evaluate("got")).toEqual(Array.from({ length: count }, (_, n) => n));

    const lost = tested.shell.createPort();
    const end = new Promise<void>((resolve) => lost.onClose(resolve));
    page.window.push("port", null, lost);
    // Nobody closes this port; the end of its page alone must reach `onClose`.
    await page.window.reload();
    await end;
  });

  test("Control+W closes a tab of the page, not the window", async () => {
    const page = await tested.open();
    const pressed = next(page.window, "closeTab");
    await page.press("Control+w");
    await pressed;
    // A browser's shortcut for a new tab, which must come to nothing here.
    await page.press("Control+t");
    await page.click("input");
    await page.type("Hello, ZOVA");
    // Shortcuts for editing are left to Chromium. If this one were refused, Delete at the end of
    // the text would remove nothing and the value wouldn't be "ok".
    await page.press("Control+a");
    await page.press("Delete");
    await page.type("ok");
    expect(await page.evaluate("document.querySelector('input').value")).toBe("ok");
    expect(tested.shell.windows()).toHaveLength(1);
  });

  // The focus starts on "Cancel", the default at index 1, so Enter and Escape both answer 1.
  // Shift+Tab steps back to index 0, and two Tabs from the last button come round to it.
  test.for([
    [["Escape"], 1],
    [["Enter"], 1],
    [["Shift+Tab", "Enter"], 0],
    [["Tab", "Tab", "Space"], 0],
  ] as const)("a question in the window: %s answers %i", async ([keys, answer]) => {
    const page = await tested.open();
    const asked = tested.shell.showMessage({
      title: "Quit ZOVA?",
      message: "Quit ZOVA?",
      detail: "Agents go on.",
      buttons: ["Quit ZOVA", "Cancel"],
      defaultId: 1,
      cancelId: 1,
    });
    await page.waitFor("zova-message-box");
    // One after another, because each key acts on the focus that the one before has left.
    for (const key of keys) await page.press(key);
    expect(await asked).toBe(answer);
  });

  test("without a dialog of the desktop the path of a folder is typed in the window", async () => {
    const page = await tested.open();
    const picking = tested.shell.pickDirectory({ title: "Pick a folder", startIn: "/usr" });
    await page.waitFor("zova-message-box");
    // The given path stands there selected; End drops the selection, so that "/none" is added to
    // "/usr".
    await page.press("End");
    await page.type("/none");
    await page.press("Enter");
    // "/usr/none" is no folder, so the question comes again. This time the selected text is
    // replaced by what is typed.
    await page.waitFor("zova-message-box");
    await page.type("/usr/lib");
    await page.press("Enter");
    expect(await picking).toBe("/usr/lib");
  });

  test("a preview is held to its address and has no bridge", async () => {
    const server = createServer((request, response) => {
      response.setHeader("Content-Type", "text/html");
      // The title repeats the address that was asked for, so a preview that left would show
      // "/other".
      response.end(`<title>${request.url}</title>`);
    }).listen(0, "127.0.0.1");
    // With port 0 the system picks a free one, which can be read only once the server listens.
    await once(server, "listening");
    const window = await tested.shell.openPreview({
      port: (server.address() as AddressInfo).port,
      width: 700,
      height: 500,
    });
    const page = tested.drive(window);
    await page.waitFor('document.title === "/"');
    await page.evaluate("location.href = '/other'; new Promise((resolve) => setTimeout(resolve, 150))");
    expect(await page.evaluate(`[document.title, "bridge" in window, "${BINDING}" in window]`)).toEqual([
      "/",
      false,
      false,
    ]);
    server.close();
    // `close` only stops new connections; this ends those that are still open.
    server.closeAllConnections();
  });

  test("a Chromium that ends is started again, with its windows", async () => {
    const page = await tested.open();
    const loaded = next(page.window, "loaded");
    // Leaves Chromium no time to end in order, and the shell hasn't asked for it, so it counts as
    // an end by itself.
    process.kill(chromiumOf(tested.profileDir), "SIGKILL");
    await loaded;
    expect(tested.lines.at(-1)).toContain("starting it again");
    // The id belongs to the shell's window and outlives the process that showed it.
    expect(await page.evaluate(() => bridge.request("who", []))).toBe(page.window.id);
  });
});
