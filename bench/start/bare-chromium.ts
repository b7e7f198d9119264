import { spawn } from "node:child_process";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import { findChromium } from "@zova/shell";
import { speakOverPipe } from "@zova/shell/chromium-pipe";

/** In a page: when something was first seen of it, by the clock; null before. */
export const FIRST_PAINT = `(() => {
  const [paint] = performance.getEntriesByType("paint");
  return paint ? performance.timeOrigin + paint.startTime : null;
})()`;

/** What everything is measured against: the machine's Chromium with one static page and nothing of ours. */
export async function openBareChromium(file = findChromium()!) {
  const profile = await mkdtemp(join(tmpdir(), "zova-bench-"));
  const root = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];
  const args = ["--headless", "--remote-debugging-pipe", "--no-first-run", `--user-data-dir=${profile}`, ...root];
  const startedAt = Date.now();
  const chromium = spawn(file, [...args, "data:text/html,<!doctype html><title>Bench</title><h1>Ready</h1>"], {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
  });
  const ended = new Promise((resolve) => chromium.once("exit", resolve));
  const { browser, session } = speakOverPipe(chromium.stdio[3] as Writable, chromium.stdio[4] as Readable);
  const page = new Promise<string>((resolve) => {
    browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      if (targetInfo.type === "page") resolve(sessionId);
    });
  });
  browser.tell("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: false, flatten: true });
  return {
    profile,
    startedAt,
    page: session(await page),
    async close() {
      browser.tell("Browser.close");
      await ended;
      await rm(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** The same, once its page was painted. */
export async function startBareChromium(file?: string) {
  const { page, startedAt, ...chromium } = await openBareChromium(file);
  let paintedAt: number | undefined;
  while (!paintedAt) {
    // The first, empty page may go away under the question.
    const answer = await page.send("Runtime.evaluate", { expression: FIRST_PAINT }).catch(() => undefined);
    paintedAt = answer?.result.value;
    await sleep(5);
  }
  return { ...chromium, millisecondsToPaint: paintedAt - startedAt };
}
