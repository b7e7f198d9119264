/*
 * Drives the readiness cache with a clock that moves only by `pass` and with probes that end only
 * when a test says so. That lets a test look at the cache while a probe is under way, or end two
 * probes in the reverse order of their start.
 */
import { expect, test, vi } from "vitest";
import { createReadinessCache } from "./readiness-cache.ts";

function cacheWithProbes() {
  let time = 1_000_000;
  const probes: { forced: boolean; end: (report: string | null | Error) => Promise<void> }[] = [];
  const onError = vi.fn();
  const cache = createReadinessCache<string>({
    now: () => time,
    onError,
    probe: (forced) =>
      new Promise((resolve, reject) => {
        const end = async (report: string | null | Error) => {
          report instanceof Error ? reject(report) : resolve(report);
          // The cache handles the result in chained promise callbacks. Waiting for setImmediate
          // lets them finish, so the next read sees the entry and no running probe.
          await new Promise(setImmediate);
        };
        probes.push({ forced, end });
      }),
  });
  return { cache, probes, onError, pass: (ms: number) => (time += ms) };
}

test("answers at once and asks again in the background when the report is old", async () => {
  const { cache, probes, pass } = cacheWithProbes();
  expect(cache.read()).toMatchObject({ report: null, meta: { state: "probing", checkedAt: null, ageMs: null } });
  // The first probe is still open, so this read must not start a second one.
  cache.read();
  expect(probes).toHaveLength(1);
  await probes[0]?.end("first");
  expect(cache.read()).toMatchObject({ report: "first", meta: { state: "fresh", ageMs: 0 } });
  pass(31_000);
  // 31,000 ms is past the limit of 30,000. The read starts its probe before it takes the snapshot,
  // hence "refreshing" and not "stale".
  expect(cache.read()).toMatchObject({ report: "first", meta: { state: "refreshing", ageMs: 31_000 } });
});

test("a slow older probe doesn't replace a newer report", async () => {
  const { cache, probes, pass } = cacheWithProbes();
  cache.prime();
  pass(10);
  const refreshed = cache.refresh();
  // Whoever asks during a forced probe gets the same promise.
  expect(cache.refresh()).toBe(refreshed);
  expect(probes.map(({ forced }) => forced)).toEqual([false, true]);
  await probes[1]?.end("forced");
  // This probe began at 1,000,000 and the forced one at 1,000,010. The start counts, not the end,
  // so "slow" is dropped although it arrives last.
  await probes[0]?.end("slow");
  expect((await refreshed).report).toBe("forced");
  expect(cache.read().report).toBe("forced");
});

test("a failed probe keeps the report and says why", async () => {
  const { cache, probes, onError, pass } = cacheWithProbes();
  cache.read();
  await probes[0]?.end("kept");
  // An age of exactly the limit already counts as old.
  pass(30_000);
  cache.read();
  await probes[1]?.end(new Error("The brain is away."));
  // The failure left the report as old as before, so this read also starts the third probe, which
  // the next step ends.
  expect(cache.read()).toMatchObject({ report: "kept", meta: { error: "The brain is away." } });
  await probes[2]?.end(null);
  expect(onError).toHaveBeenLastCalledWith("Provider checks are unavailable on this control plane.");
  cache.clear();
  expect(cache.read()).toMatchObject({ report: null, meta: { state: "probing", error: null } });
});
