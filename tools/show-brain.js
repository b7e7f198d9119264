// Shows that ZOVA forgets nothing: drives its real window, unseen, and prints what a person would see there.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { checkTypes, ensureChromium, setUp } from "./setup.js";

await setUp();
await ensureChromium();
await checkTypes();
/**
 * Imported only now, because these files are compiled by the steps above.
 */
const { readLockfile } = await import("../packages/client/dist/index.js");
const { programs } = await import("../packages/client/dist/testing/programs.js");
const { tapChromium } = await import("../packages/shell/dist/testing.js");

/**
 * A home of its own keeps the chats made here away from the person's real data.
 */
const home = mkdtempSync(join(tmpdir(), "zova-show-"));
const dataDir = join(home, "data");
/**
 * Taken out so that the desktop is told of no screen to open its window on.
 */
const { DISPLAY: _display, WAYLAND_DISPLAY: _wayland, ...rest } = process.env;
// No agent works here, so no runner is wanted either.
const tap = await tapChromium({ ...rest, HOME: home, ZOVA_DATA_DIR: dataDir, ZOVA_REQUIRE_SANDBOX: "1" });
/**
 * The desktop started last, shared by start and quit.
 */
let desktop;

try {
  let page = await start();
  await tell("The desktop comes up.", page);

  // The function runs in the page and can't see this script's variables, so the path goes along as
  // an argument.
  const chat = await page.evaluate((workspacePath) => window.zova.createChat({ workspacePath }), home);
  await page.evaluate((workspacePath) => window.zova.createChat({ workspacePath }), home);
  await tell("Two chats are made.", page);
  await page.evaluate((chatId) => window.zova.selectChat(chatId), chat.id);
  await page.evaluate((chatId) => window.zova.updateChat({ chatId, title: "Plan the release" }), chat.id);
  await tell("One gets a name.", page);
  await page.evaluate((chatId) => window.zova.archiveChat(chatId), chat.id);
  await tell("It is archived.", page);

  const killed = readLockfile(dataDir).pid;
  process.kill(killed, "SIGKILL");
  // Ends when the lockfile names another process or is gone; tell then waits for the page to be
  // online again.
  while (readLockfile(dataDir)?.pid === killed) await sleep(50);
  await tell("The brain was killed hard.", page);

  await quit();
  // Read after the desktop has exited: the brain is a process of its own that outlives it.
  console.log(`The desktop quits.\n  brain ${readLockfile(dataDir).pid} goes on`);
  page = await start();
  await tell("The desktop comes back.", page);
} finally {
  // Runs after a failure too. The desktop goes first, then the brain, which quitting the desktop
  // leaves running.
  await quit();
  const brain = readLockfile(dataDir);
  if (brain) process.kill(brain.pid, "SIGTERM");
  // The brain's data lies in the directory removed below, so its lockfile has to be gone first.
  while (readLockfile(dataDir)) await sleep(50);
  await tap.close();
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
}

async function start() {
  desktop = spawn(process.execPath, [programs.desktop], { env: tap.env, stdio: "ignore" });
  const page = await tap.window();
  // The window can be found before its page has set window.zova, which the calls above rely on.
  await page.waitFor("window.zova", 15_000);
  return page;
}

async function quit() {
  if (!desktop || desktop.exitCode !== null) return;
  desktop.kill("SIGTERM");
  await once(desktop, "exit");
}

async function tell(what, page) {
  const startedAt = Date.now();
  let state = await page.evaluate("zova.getState()");
  // Gives up after 30 seconds and prints the state as offline, with its last error, instead of
  // failing.
  while (!state.online && Date.now() - startedAt < 30_000) {
    await sleep(50);
    state = await page.evaluate("zova.getState()");
  }
  // A missing list and an empty one both read "none".
  const titles = (chats = []) => chats.map(({ title }) => `"${title}"`).join(", ") || "none";
  console.log(`${what}
  ${state.online ? "online" : `offline: ${state.lastError}`}, brain ${readLockfile(dataDir)?.pid}
  chats: ${titles(state.chats)}; archived: ${titles(state.archivedChats)}`);
}
