/*
 * Builds the chat test page with the desktop's Vite config, opens it in one test shell and times
 * conversations of 300 and 10,000 records. The lowest value over the rounds goes into the report:
 * a streamed chunk is held against the short conversation, typing and scrolling against the long
 * conversation's own frames at rest. The shell is closed before its page directory is deleted.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { openTestShell, type TestShell } from "@zova/shell/testing";
import { build } from "vite";
import type { Measure } from "./measure.ts";

const desktop = fileURLToPath(new URL("../../desktop/", import.meta.url));

const ROUNDS = 3;

export async function measure(): Promise<Measure[]> {
  const pageDir = await mkdtemp(join(tmpdir(), "zova-bench-"));
  await build({
    configFile: join(desktop, "vite.config.ts"),
    logLevel: "error",
    build: { outDir: pageDir, rolldownOptions: { input: join(desktop, "renderer/testing/chat.html") } },
  });
  const shell = await openTestShell({ pageDir });
  const short: Costs[] = [];
  const long: Costs[] = [];
  // Short and long take turns, so a slow spell of the machine tends to hit both sides of the
  // ratio.
  for (let round = 0; round < ROUNDS; round++) {
    short.push(await measureConversation(shell, 300));
    long.push(await measureConversation(shell, 10_000));
  }
  await shell.close();
  await rm(pageDir, { recursive: true });

  // The machine's other work only ever adds: the quickest round tells most of ours.
  const of = (rounds: Costs[], name: keyof Costs) => Math.min(...rounds.map((round) => round[name]));
  const rest = { name: "at rest", value: of(long, "rest") };
  return [
    {
      name: "A streamed chunk after 10,000 records",
      value: of(long, "chunk"),
      unit: "ms",
      baseline: { name: "after 300", value: of(short, "chunk") },
      most: 1.3,
    },
    {
      name: "A frame while typing below 10,000 records",
      value: of(long, "typing"),
      unit: "ms",
      baseline: rest,
      most: 1.2,
    },
    {
      name: "A frame while scrolling 10,000 records",
      value: of(long, "scrolling"),
      unit: "ms",
      baseline: rest,
      most: 1.2,
    },
  ];
}

interface Costs {
  chunk: number;
  rest: number;
  typing: number;
  scrolling: number;
}

async function measureConversation(shell: TestShell, records: number): Promise<Costs> {
  const page = await shell.open({ page: `testing/chat.html?show=long&records=${records}` });
  await page.waitFor(".chat-log__row");
  // A first row is not enough: the timings start once no lag element is left, so that catching up
  // is not counted.
  await page.waitFor(`!document.querySelector(".chat-log__lag")`, 30_000);
  await page.evaluate("stage.running(true)");
  const times = (name: string) => page.evaluate<number[]>(`stage.measure${name}()`);
  // The awaits run in the order written, so no two measurements overlap on the page.
  const costs = {
    chunk: lowerQuartile(await times("Chunks")),
    rest: mean(await times("Rest")),
    typing: mean(await times("Typing")),
    scrolling: mean(await times("Scrolling")),
  };
  await page.window.destroy();
  return costs;
}

/**
 * Takes the element a quarter of the way up a sorted copy: of 8 times that is index 2, the third
 * smallest.
 */
function lowerQuartile(times: readonly number[]): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length / 4)]!;
}

function mean(times: readonly number[]): number {
  return times.reduce((sum, time) => sum + time, 0) / times.length;
}
