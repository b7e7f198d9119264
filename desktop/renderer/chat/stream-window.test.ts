/*
 * Drives the stream window and the poller with readers made up in memory. The window's tests
 * follow the cycle of poll, show and acknowledge, with its faults and its reset; the poller's test
 * runs on fake timers.
 */
import { expect, it, vi } from "vitest";
import { startStreamPoller } from "./stream-poller.ts";
import { createStreamWindow, streamLagLabel, streamTrimLabel } from "./stream-window.ts";

/**
 * Numbers begin at 1, because a new window's cursor is 0 and it asks for what comes after.
 */
const records = (count: number) => Array.from({ length: count }, (_, at) => ({ seq: at + 1 }));
const readerOf = (all: { seq: number }[]) => async (query: { afterSeq: number; limit: number }) =>
  all.filter(({ seq }) => seq > query.afterSeq).slice(0, query.limit);

it("reads page by page, each after the last was shown, and keeps the tail", async () => {
  const stream = createStreamWindow({ fetch: readerOf(records(1000)), probeNewestSeq: async () => 1000 });
  const sizes: number[] = [];
  // The acknowledgement stands in the loop's last clause, so it runs after the body has seen a
  // second poll being turned away.
  for (let reading = true; reading; stream.ack()) {
    const read = await stream.poll();
    if (read.status !== "ok") throw new Error(read.status);
    sizes.push(read.page.length);
    reading = read.more;
    expect(await stream.poll()).toMatchObject({ status: "skipped", reason: "unacked" });
  }
  // 1000 records make three full pages and one of 100. With 400 kept, 600 have fallen off the
  // front.
  expect(sizes).toEqual([300, 300, 300, 100]);
  const view = stream.snapshot();
  expect(view).toMatchObject({ cursor: 1000, lag: 0, trimmed: 600, catchingUp: false });
  expect(view.chunks).toHaveLength(400);
  expect(streamTrimLabel(view)).toBe("… earlier output trimmed (600 chunks)");
});

it("reads again what wasn't accepted", async () => {
  const stream = createStreamWindow({ fetch: readerOf(records(5)), retain: 0 });
  // Accepting two of five leaves the cursor at 2, so the next read begins with 3.
  expect(await stream.poll({ accept: (fresh) => fresh.slice(0, 2) })).toMatchObject({ page: [{ seq: 1 }, { seq: 2 }] });
  stream.ack();
  expect(await stream.poll()).toMatchObject({ page: [{ seq: 3 }, { seq: 4 }, { seq: 5 }], more: false });
});

it("survives a failed read, a malformed page and a reset", async () => {
  const fetch = vi.fn(readerOf(records(3)));
  const stream = createStreamWindow({ fetch });
  // The two prepared answers are used up first; the third call reaches the real reader. Neither
  // fault leaves a page to acknowledge, so polling can go on directly.
  fetch.mockRejectedValueOnce(new Error("away")).mockResolvedValueOnce({} as never);
  expect(await stream.poll()).toMatchObject({ status: "error", error: { message: "away" } });
  expect(await stream.poll()).toMatchObject({ status: "error", error: { message: "stream page was malformed" } });
  // Not awaited: the read must be under way when the reset comes. Its page is then thrown away and
  // the cursor stays at 0.
  const late = stream.poll();
  stream.reset();
  expect(await late).toMatchObject({ status: "skipped", snapshot: { cursor: 0, inFlight: false } });
  expect(await stream.poll()).toMatchObject({ status: "ok", snapshot: { cursor: 3 } });
});

it("tells its listeners of changes only", async () => {
  const stream = createStreamWindow({ fetch: readerOf(records(1)) });
  const heard = vi.fn();
  stream.subscribe(heard);
  stream.ack();
  expect(heard).not.toHaveBeenCalled();
  await stream.poll();
  stream.ack();
  stream.ack();
  // One call for the poll and one for the first acknowledgement; the second had nothing to change.
  expect(heard).toHaveBeenCalledTimes(2);
});

it.each([
  [{ catchingUp: true, lag: 700 }, "catching up · 700 chunks behind"],
  [{ catchingUp: true, lag: 0 }, "catching up · more output pending"],
  [{ catchingUp: false, lag: 3 }, null],
])("%o reads %s", (view, label) => {
  expect(streamLagLabel(view)).toBe(label);
});

it("polls fast while more is pending, slowly when idle, and after a fault", async () => {
  vi.useFakeTimers();
  const tick = vi.fn<() => Promise<"more" | "idle">>().mockResolvedValue("idle");
  // The calls answer "more", then fail, then answer "idle".
  tick.mockResolvedValueOnce("more").mockRejectedValueOnce(new Error("fault"));
  const stop = startStreamPoller({ tick, intervalMs: () => 2000 });
  const countAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return tick.mock.calls.length;
  };
  // The second read comes after the short wait of 60 ms. It fails, which counts as idle, so the
  // third comes only after the full 2000 ms.
  expect([await countAfter(0), await countAfter(60), await countAfter(1999), await countAfter(1)]).toEqual([
    1, 2, 2, 3,
  ]);
  // The third read has set another timer, which this must clear for the count to stay at 3.
  stop();
  expect(await countAfter(9000)).toBe(3);
  vi.useRealTimers();
});
