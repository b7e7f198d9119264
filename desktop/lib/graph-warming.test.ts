/*
 * Drives the poller with fake timers, so that the exact moments of its reads can be compared. One
 * test follows a whole run of answers to the end; the other withdraws interest while a read is
 * under way.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type GraphReadiness, startGraphWarmingPoller } from "./graph-warming.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test("polls closely while the graph warms, ever more rarely otherwise, and ends when it is ready", async () => {
  const answers: (GraphReadiness | Error)[] = [
    { state: "degraded" },
    new Error("no answer"),
    { state: "unknown" },
    { state: "warming", elapsedMs: 12_900 },
    { state: "warming" },
    { state: "degraded" },
    { state: "ready" },
  ];
  const reads: number[] = [];
  const labels: string[] = [];
  const start = Date.now();
  const poller = startGraphWarmingPoller({
    read: async () => {
      reads.push(Date.now() - start);
      const answer = answers.shift();
      if (answer instanceof Error || !answer) throw answer;
      return answer;
    },
    isActive: () => true,
    publish: (view) => labels.push(view.label),
  });
  // Goes far past the last expected read, so polling after "ready" would show up.
  await vi.advanceTimersByTimeAsync(120_000);
  // Pauses of 2, 4 and 8 s follow the first three answers. Warming resets the pause to 2 s, and
  // the degraded answer after it starts there again.
  expect(reads).toEqual([0, 2000, 6000, 14_000, 16_000, 18_000, 20_000]);
  // The failed read and the "unknown" after it look the same, so they give one empty label, not
  // two.
  expect(labels).toEqual([
    "Memory graph degraded",
    "",
    "Memory graph warming (12 s)",
    "Memory graph warming (0 s)",
    "Memory graph degraded",
    "",
  ]);
  expect(poller.stopped).toBe(true);
});

test("publishes nothing once it is no longer wanted", async () => {
  let active = true;
  const publish = vi.fn();
  const poller = startGraphWarmingPoller({
    read: async () => {
      // Turned off during the read, so only the check after it can prevent the publishing.
      active = false;
      return { state: "warming" };
    },
    isActive: () => active,
    publish,
  });
  await vi.advanceTimersByTimeAsync(5000);
  expect(publish).not.toHaveBeenCalled();
  expect(poller.stopped).toBe(true);
});
