/*
 * Holds the shell against a bare Chromium in three ways: the time from nothing to a loaded page, a
 * request over the bridge, and a large transfer of terminal text. The first opens a new shell in
 * each round, while the other two share one shell and open a page each. Baseline and shell take
 * turns within a round, and medians go into the report.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openTestShell, type TestShell } from "@zova/shell/testing";
import type { OwnWindow } from "@zova/shell/window";
import { type Measure, median, millisecondsOf } from "./measure.ts";
import { openBareChromium } from "./start/bare-chromium.ts";

const CALLS = 2000;
const MEGABYTES = 50;
const PAGE = "<!doctype html><title>Bench</title><h1>Ready</h1>";

export async function measure(): Promise<Measure[]> {
  const pageDir = await mkdtemp(join(tmpdir(), "zova-bench-"));
  await writeFile(join(pageDir, "index.html"), PAGE);
  const measures = [await startToPage(pageDir)];
  const tested = await openTestShell({ pageDir });
  measures.push(await request(tested), await terminalText(tested));
  await tested.close();
  await rm(pageDir, { recursive: true });
  return measures;
}

async function startToPage(pageDir: string): Promise<Measure> {
  const ours: number[] = [];
  const bare: number[] = [];
  for (let round = 0; round < 5; round++) {
    bare.push(await millisecondsOfBareChromium());
    // Declared outside the timed work so that the shell can be closed after the clock has stopped.
    let tested: TestShell | undefined;
    ours.push(
      await millisecondsOf(async () => {
        tested = await openTestShell({ pageDir });
        await tested.open();
      }),
    );
    await tested?.close();
  }
  return {
    name: "shell: from nothing to a loaded page",
    value: median(ours),
    unit: "ms",
    baseline: { name: "bare Chromium with the same page", value: median(bare) },
    most: 1.5,
  };
}

async function millisecondsOfBareChromium(): Promise<number> {
  const { page, startedAt, close } = await openBareChromium();
  // Answers at once if the page has loaded by now; otherwise awaitPromise holds the answer back
  // until the load event.
  await page.send("Runtime.evaluate", {
    expression: "document.readyState === 'complete' || new Promise((resolve) => addEventListener('load', resolve))",
    awaitPromise: true,
  });
  const time = Date.now() - startedAt;
  await close();
  return time;
}

async function request(tested: TestShell): Promise<Measure> {
  // The handler does no work, so the time is that of the way there and back.
  tested.shell.requests.handle("ping", () => 0);
  const page = await tested.open();
  const session = (page.window as OwnWindow).session!;
  const bridged: number[] = [];
  const bare: number[] = [];
  for (let round = 0; round < 5; round++) {
    bare.push(
      await millisecondsOf(async () => {
        // Each call waits for the one before, which measures round trips and not throughput.
        for (let call = 0; call < CALLS; call++) await session.send("Runtime.evaluate", { expression: "0" });
      }),
    );
    // Loop and clock run inside the page, so the evaluate call that starts them is not counted.
    bridged.push(
      await page.evaluate(`(async () => {
        const start = performance.now();
        for (let call = 0; call < ${CALLS}; call++) await bridge.request("ping", []);
        return performance.now() - start;
      })()`),
    );
  }
  await page.window.destroy();
  // The samples cover 2000 calls, so 400 ms would be reported as 0.2 ms a request.
  return {
    name: "shell: a request over the bridge and back",
    value: median(bridged) / CALLS,
    unit: "ms",
    baseline: { name: "bare call over the pipe", value: median(bare) / CALLS },
    most: 2,
  };
}

/** On a quiet machine this is above 50 MB a second; a busy one slows the bare calls just as much. */
async function terminalText(tested: TestShell): Promise<Measure> {
  const page = await tested.open();
  const session = (page.window as OwnWindow).session!;
  // Both ways of sending end in the same global function, so the page's own work is equal. It must
  // subscribe before the port is pushed below.
  await page.evaluate(`globalThis.received = 0;
    globalThis.take = ({ data }) => { received += data.length; };
    bridge.subscribe("terminal", (_, port) => port.onFrame(take))`);
  const port = tested.shell.createPort();
  page.window.push("terminal", null, port);
  // The drain listener is registered once and calls whatever this variable holds, so a waiting
  // write just puts its own resolve here.
  let drained: () => void = () => {};
  port.onDrain(() => drained());

  const line = '\u001b[32m+\u001b[0m const answer = await session.send("Runtime.evaluate");\r\n';
  // The line has 67 characters, so 62 copies make a frame of 4154, and 12,037 frames reach 50 MB.
  const data = line.repeat(Math.ceil(4096 / line.length));
  const frames = Math.ceil((MEGABYTES * 1e6) / data.length);

  const throughPort = async (): Promise<void> => {
    // Earlier rounds and the bare calls have raised the counter, and the wait below wants an exact
    // sum.
    await page.evaluate("received = 0");
    for (let seq = 0; seq < frames; seq++)
      if (!port.write({ seq, data }))
        await new Promise<void>((resolve) => {
          drained = resolve;
        });
    // A write that answers false is not repeated: the loop waits and goes on with the next seq,
    // and the frame still counts in this sum.
    await page.waitFor(`received === ${frames * data.length}`, 60_000);
  };
  // Sends without waiting in between, so the calls are under way together, and ends when they have
  // been answered.
  const inBareCalls = async (): Promise<void> => {
    const calls: Promise<unknown>[] = [];
    for (let seq = 0; seq < frames; seq++)
      calls.push(session.send("Runtime.evaluate", { expression: `take(${JSON.stringify({ seq, data })})` }));
    await Promise.all(calls);
  };

  const bridged: number[] = [];
  const bare: number[] = [];
  for (let round = 0; round < 3; round++) {
    bare.push(await millisecondsOf(inBareCalls));
    bridged.push(await millisecondsOf(throughPort));
  }
  return {
    name: `shell: ${MEGABYTES} MB of terminal text to a page`,
    value: median(bridged) / 1000,
    unit: "s",
    baseline: { name: "the same text in bare calls", value: median(bare) / 1000 },
    most: 1.5,
  };
}
