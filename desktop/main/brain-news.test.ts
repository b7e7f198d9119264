/*
 * Feeds reports of a starting brain one after another, with a fixed clock, and checks the start
 * time and the line shown.
 */
import { expect, test } from "vitest";
import { brainNewsAfter, NO_BRAIN_NEWS } from "./brain-news.ts";

const NOW = Date.parse("2027-01-01T00:01:00.000Z");

test("a start keeps its beginning until the next one", () => {
  const first = brainNewsAfter({ state: "booting", detail: "starting", elapsedMs: 0 }, NO_BRAIN_NEWS, NOW);
  // 12,500 ms are 12.5 s, rounded to 13. This report alone would put the start at NOW + 500 ms,
  // but the first one's start is kept.
  const later = brainNewsAfter({ state: "booting", detail: "listening", elapsedMs: 12_500 }, first, NOW + 13_000);
  expect(later).toEqual({
    boot: { state: "booting", detail: "listening", elapsedMs: 12_500, startedAt: "2027-01-01T00:01:00.000Z" },
    line: "ZOVA is starting… 13s",
  });
  // Zero elapsed time marks a new start, here a minute after NOW.
  const again = brainNewsAfter({ state: "booting", detail: "starting", elapsedMs: 0 }, later, NOW + 60_000);
  expect(again.boot?.startedAt).toBe("2027-01-01T00:02:00.000Z");
  expect(brainNewsAfter({ state: "unavailable", detail: "gone" }, again, NOW)).toEqual({ boot: null, line: "gone" });
});

test("a start that was seen late began earlier", () => {
  const news = brainNewsAfter({ state: "starting", detail: "…", elapsedMs: 30_000 }, NO_BRAIN_NEWS, NOW);
  expect(news.boot?.startedAt).toBe("2027-01-01T00:00:30.000Z");
});
