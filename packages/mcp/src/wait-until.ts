import { CONTROL_WAIT_MAX_MS } from "@zova/contracts/control/wait";
import { z } from "zod";

/** Vendors give up on a tool after a minute. */
const MOST_SECONDS = 50;

export const waitSeconds = z
  .int()
  .min(0)
  .max(MOST_SECONDS)
  .default(0)
  .describe("Wait up to this long for news. Better than asking again and again.");

/** Reads until there is news or the time is over, and answers the last reading. */
export async function waitUntil<Reading>(
  seconds: number,
  read: (waitMs: number) => Promise<Reading>,
  isNews: (reading: Reading) => boolean,
): Promise<Reading> {
  const end = performance.now() + seconds * 1000;
  for (;;) {
    const left = Math.max(0, Math.round(end - performance.now()));
    const reading = await read(Math.min(left, CONTROL_WAIT_MAX_MS));
    if (left === 0 || isNews(reading)) return reading;
  }
}
