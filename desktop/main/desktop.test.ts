/*
 * Checks the life of the desktop and its brain: a second start, closing, adopting a running brain,
 * and a full stop. The first test starts the built program as separate processes, the second runs
 * the desktop inside the test process so that its exit can be watched. Both use one data folder,
 * and the brain that the first test leaves running is still there for the second. What is left
 * behind is judged by the processes found in the temporary home.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { isProcessAlive, readLockfile } from "@zova/client";
import { readSettingsFile } from "@zova/client/settings-file";
import { areBuilt, programs } from "@zova/client/testing/programs";
import type { Chat } from "@zova/contracts/chat/chat";
import { findChromium } from "@zova/shell";
import { type Driver, openTestShell, tapChromium } from "@zova/shell/testing";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import type { DesktopState } from "../shared/desktop-state.ts";
import { startDesktop } from "./start-desktop.ts";
import { killProcessesIn, processesIn } from "./testing/processes-in.ts";

const built = join(import.meta.dirname, "../dist");
const QUESTION = "zova-message-box";

describe.skipIf(!findChromium() || !areBuilt)("ZOVA as its users start it", () => {
  const home = mkdtempSync(join(tmpdir(), "zova-desktop-"));
  const dataDir = join(home, "data");
  const started: ChildProcess[] = [];
  let tap: Awaited<ReturnType<typeof tapChromium>>;

  beforeAll(async () => {
    // The environment is set before the tap is made, as the spawned desktops get theirs from it.
    // Home and data folder are temporary, so the tests stay out of the person's own profile.
    for (const name of ["DISPLAY", "WAYLAND_DISPLAY"]) vi.stubEnv(name, undefined);
    vi.stubEnv("HOME", home);
    vi.stubEnv("ZOVA_DATA_DIR", dataDir);
    // Keeps the runner out, which has tests of its own.
    vi.stubEnv("ZOVA_REQUIRE_SANDBOX", "1");
    tap = await tapChromium();
  });
  afterAll(async () => {
    // The desktops go first, then whatever else runs in the home: a brain outlives its desktop and
    // isn't among the children started here.
    for (const child of started) child.kill("SIGKILL");
    killProcessesIn(home);
    await tap.close();
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    vi.unstubAllEnvs();
  });

  // Listens for the exit at once, so a process that ends before anyone awaits `exitCode` isn't
  // missed. Output is collected because the tests look for words in it.
  function start() {
    const child = spawn(process.execPath, [programs.desktop], { env: tap.env, stdio: ["ignore", "pipe", "inherit"] });
    started.push(child);
    let output = "";
    child.stdout.setEncoding("utf8").on("data", (text) => {
      output += text;
    });
    return { child, output: () => output, exitCode: once(child, "exit").then(([code]) => code) };
  }

  async function openPage(): Promise<Driver> {
    const page = await tap.window();
    await page.waitFor("window.zova");
    // The window comes up before the brain answers, so an early state may still be offline; the
    // check repeats for up to 15 seconds.
    await vi.waitFor(async () => expect((await stateOf(page)).online).toBe(true), 15_000);
    return page;
  }

  const runningHere = () => processesIn(home);

  test("one window, one brain that outlives it, and nothing else left behind", async () => {
    const first = start();
    let page = await openPage();
    await page.evaluate("zova.setAttentionSoundEnabled(true)");
    // Read from the file and not from the page: the setting must be on disk by the time the call
    // is answered.
    expect(readSettingsFile(dataDir).fields).toMatchObject({ attentionSoundEnabled: true });
    const chat = await page.evaluate<Chat>(`zova.createChat({ workspacePath: ${JSON.stringify(home)} })`);
    expect((await stateOf(page)).chats).toMatchObject([{ id: chat.id }]);

    // Same data folder as the first: this one must say so and end with code 0, while the first
    // keeps its window.
    const second = start();
    expect(await second.exitCode).toBe(0);
    expect(second.output()).toContain("already running");

    await page.closeWindow();
    await page.waitFor(QUESTION);
    // Escape only dismisses the question and leaves the window open, so it can be closed and asked
    // about a second time.
    await page.press("Escape");
    await page.waitFor(`!document.querySelector("${QUESTION}")`);
    await page.closeWindow();
    await page.waitFor(QUESTION);
    await pressFirstButton(page);
    expect(await first.exitCode).toBe(0);

    const brain = readLockfile(dataDir)!.pid;
    // Helpers may take a moment to end after the desktop, hence the poll. The exact list proves
    // that the brain stayed and nothing else did.
    await expect.poll(runningHere).toEqual([brain]);

    const third = start();
    page = await openPage();
    // The chat made through the first desktop is still there, because the third talks to the brain
    // that went on running.
    expect((await stateOf(page)).chats).toMatchObject([{ id: chat.id }]);
    expect(third.output()).toContain("adopted running brain");
    // A signal ends the desktop without a question, and like a closed window it leaves the brain
    // running.
    third.child.kill("SIGTERM");
    expect(await third.exitCode).toBe(0);
    await expect.poll(runningHere).toEqual([brain]);
  }, 60_000);

  test("a stop ends the brain as well, once the person said so", async () => {
    const tested = await openTestShell({
      pageDir: join(built, "renderer"),
      bridgeSource: readFileSync(join(built, "bridge.js"), "utf8"),
    });
    vi.stubEnv("ZOVA_BRAIN_ENTRY", programs.brain);
    // The desktop runs in this process, so a real exit would end the test run; the mock only
    // records the call.
    const exit = vi.fn();
    const shell = Promise.resolve(tested.shell);
    const desktop = await startDesktop({ dataDir, appVersion: "0.1.0", shell, exit });
    // Once the approvals are online the brain has answered, so the lockfile can be read for its
    // process.
    await expect.poll(() => desktop.approvals.online, { timeout: 15_000 }).toBe(true);
    const brain = readLockfile(dataDir)!.pid;

    const page = tested.drive(desktop.mainWindow!);
    // The page greets a new person with a dialog of its own, which takes the focus once.
    await page.waitFor("[role=dialog]");
    desktop.quit({ stopRuntime: true });
    await page.waitFor(QUESTION);
    await pressFirstButton(page);
    await expect.poll(() => exit.mock.calls.length, { timeout: 15_000 }).toBe(1);
    // Not polled on purpose: the brain must already be gone when `exit` is called.
    expect(isProcessAlive(brain)).toBe(false);
    await expect.poll(runningHere).toEqual([]);
  }, 60_000);
});

const stateOf = (page: Driver) => page.evaluate<DesktopState>("zova.getState()");

/** The last one has the focus: it is the harmless one. */
async function pressFirstButton(page: Driver): Promise<void> {
  // Goes one button back from the focused last one, which reaches the first in a question with two
  // buttons.
  await page.press("Shift+Tab");
  // It may end the window before the key is answered.
  await page.press("Enter").catch(() => {});
}
