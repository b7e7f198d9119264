/*
 * Runs one Chromium at a time and puts a new one in its place when it ends unasked. The first
 * start and each later one go through the same function, and an end leads either to a fresh start,
 * told through `onRestart`, or to `onLost`. A restart swaps `current`, so a caller that holds on
 * to an earlier value talks to an ended Chromium.
 */
import { type Chromium, type ChromiumOptions, startChromium } from "./chromium.ts";

const MOST_RESTARTS = 3;
const RESTARTS_COUNT_FOR_MS = 60_000;

export interface KeptChromium {
  /** The one that runs now. */
  readonly current: Chromium;
  /** Rejects when this Chromium can't even start. */
  readonly started: Promise<void>;
  close(): Promise<void>;
}

interface Keeping extends ChromiumOptions {
  onRestart(chromium: Chromium): void;
  onLost(reason: string): void;
  log(line: string): void;
}

/** Starts Chromium, and a new one whenever it ends by itself; one that keeps ending is given up. */
export function keepChromium(options: Keeping): KeptChromium {
  let restarts: number[] = [];
  let closing = false;
  let running = false;

  const start = (): Chromium => {
    const chromium = startChromium(options);
    chromium.onEnd((reason) => {
      // An end before the first answer to `Browser.getVersion` isn't followed by a restart.
      if (running && !closing) startAgain(reason);
    });
    return chromium;
  };

  const startAgain = (reason: string): void => {
    restarts = restarts.filter((at) => Date.now() - at < RESTARTS_COUNT_FOR_MS);
    // With three restarts inside the last minute the next end is the fourth and is given up.
    if (restarts.length === MOST_RESTARTS) {
      options.onLost(`Chromium ended again and again (${reason}).`);
      return;
    }
    restarts.push(Date.now());
    options.log(`[shell] Chromium ended (${reason}); starting it again`);
    current = start();
    options.onRestart(current);
  };

  let current = start();
  const started = current.browser.send("Browser.getVersion").then(
    () => {
      running = true;
    },
    () => {
      throw new Error(`Chromium ended as soon as it was started. Run ${options.file} in a terminal to see why.`);
    },
  );
  return {
    get current() {
      return current;
    },
    started,
    async close() {
      closing = true;
      await current.close();
    },
  };
}
