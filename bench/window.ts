/*
 * Builds the window, an empty page and a scripted desktop into one temporary directory, then
 * measures first paint, the time to a full desk, the work of a poll without news and the size of
 * the scripts. The builds must be done before the shell opens, as it takes the scripted desktop's
 * source for its bridge. The measurements share that shell and run one after another on pages they
 * open themselves. At the end the shell is closed before the directory is removed.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { gzipSync } from "node:zlib";
import { openTestShell, type TestShell } from "@zova/shell/testing";
import { build } from "vite";
import { type Measure, median } from "./measure.ts";

const desktop = fileURLToPath(new URL("../../desktop/", import.meta.url));

const ROUNDS = 7;
const POLLS = 4;
const WINDOW = "window/index.html?scene=many&dark";

export async function measure(): Promise<Measure[]> {
  const pageDir = await mkdtemp(join(tmpdir(), "zova-bench-"));
  const shell = await openTestShell({ pageDir, bridgeSource: await buildPages(pageDir) });
  const measures = [
    await firstPaint(shell),
    await firstDesk(shell),
    await quietPoll(shell),
    await scripts(shell, pageDir),
  ];
  await shell.close();
  await rm(pageDir, { recursive: true });
  return measures;
}

/** The window as it is shipped, and an empty page; answers the scripted desktop that stands behind both. */
async function buildPages(pageDir: string): Promise<string> {
  const common = { configFile: join(desktop, "vite.config.ts"), logLevel: "error" } as const;
  const pages = join(desktop, "renderer/testing");
  const outDir = join(pageDir, "desktop");
  const entry = join(pages, "scripted-window.ts");
  await build({ ...common, build: { outDir: join(pageDir, "window") } });
  await build({
    ...common,
    build: { outDir: join(pageDir, "empty"), rolldownOptions: { input: join(pages, "empty.html") } },
  });
  // Becomes a single script that defines a global named bridge, because it is handed on as source
  // text and not loaded as a module. With publicDir off, no static files are copied beside it.
  await build({
    ...common,
    publicDir: false,
    build: { outDir, lib: { entry, name: "bridge", formats: ["iife"], fileName: () => "desktop.js" } },
  });
  return readFile(join(outDir, "desktop.js"), "utf8");
}

async function firstPaint(shell: TestShell): Promise<Measure> {
  const window: number[] = [];
  const empty: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Empty page and window take turns, so both medians come from the same stretch of time.
    empty.push(await paintOf(shell, "empty/testing/empty.html"));
    window.push(await paintOf(shell, WINDOW));
  }
  return {
    name: "First paint of the window",
    value: median(window),
    unit: "ms",
    baseline: { name: "of an empty React page", value: median(empty) },
    most: 1.3,
  };
}

/** From the page's start until the sessions stand there. */
async function firstDesk(shell: TestShell): Promise<Measure> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const page = await shell.open({ page: WINDOW });
    // The page sets this global itself; the wait ends once it holds a truthy value.
    await page.waitFor("globalThis.deskAt");
    times.push(await page.evaluate("deskAt"));
    await page.window.destroy();
  }
  return { name: "The whole desk with 1,000 chats", value: median(times), unit: "ms" };
}

async function paintOf(shell: TestShell, address: string): Promise<number> {
  const page = await shell.open({ page: address });
  const paint = `performance.getEntriesByName("first-contentful-paint")[0]`;
  // The entry is undefined until something was painted. Its startTime counts from the page's own
  // time origin, so opening the browser window beforehand is not included.
  await page.waitFor(paint);
  const time = await page.evaluate<number>(`${paint}.startTime`);
  await page.window.destroy();
  return time;
}

/** What the page does between the desktop's answer and rest, when the answer is the same as before. */
async function quietPoll(shell: TestShell): Promise<Measure> {
  const page = await shell.open({ page: WINDOW });
  await page.waitFor(".project-more");
  await page.evaluate(`document.querySelector(".project-more").click()`);
  // The click unfolds the long list. Polls are timed with 1000 items in the document, so that
  // their number can weigh on the result.
  await page.waitFor(`document.querySelectorAll(".chat-item").length === 1000`);
  // Swaps the scripted desktop's answer for a timed one. Each answer is a new copy, so the page
  // cannot tell by identity that nothing changed. The copying is timed by itself; the poll's time
  // runs from there to a task queued through a MessageChannel, which comes after the microtasks
  // that take up the answer.
  const [poll, copy] = await page.evaluate<[number[], number[]]>(`(async () => {
    const polls = [], copies = [];
    const task = () => new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = resolve;
      port2.postMessage(0);
    });
    fakeDesktop.answers.getState = () => {
      const start = performance.now();
      const state = JSON.parse(JSON.stringify(fakeDesktop.state));
      const copied = performance.now();
      copies.push(copied - start);
      task().then(() => polls.push(performance.now() - copied));
      return state;
    };
    while (polls.length < ${POLLS}) await new Promise((resolve) => setTimeout(resolve, 100));
    return [polls, copies];
  })()`);
  // For four samples the median is index 2 of the sorted list, the third smallest, and not the
  // mean of the middle two.
  return {
    name: "A poll that found nothing new, with 1,000 chats",
    value: median(poll),
    unit: "ms",
    baseline: { name: "copying that state once", value: median(copy) },
    most: 5,
  };
}

/** What is read until the desk stands. */
async function scripts(shell: TestShell, pageDir: string): Promise<Measure> {
  const page = await shell.open({ page: WINDOW });
  await page.waitFor(".status-bar");
  // Lists what the page has loaded up to this moment, so a script fetched later is not counted.
  // The pathname drops origin and query, which leaves a path that can be joined to pageDir.
  const addresses = await page.evaluate<string[]>(
    `performance.getEntriesByType("resource").map(({ name }) => new URL(name).pathname).filter((path) => path.endsWith(".js"))`,
  );
  const files = await Promise.all(addresses.map((path) => readFile(join(pageDir, path))));
  // Files are compressed one by one and their sizes added, as they would travel separately.
  const bytes = files.reduce((sum, file) => sum + gzipSync(file).length, 0);
  return { name: "The scripts that the first desk needs, compressed", value: bytes / 1000, unit: "kB", most: 350 };
}
