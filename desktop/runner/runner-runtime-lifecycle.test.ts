/*
 * Drives the lifecycle with a stubbed client whose answers each test chooses, and watches the
 * phases it reports and the callbacks it fires. The pauses between reports are real, so the tests
 * wait up to three seconds for the next one.
 */
import type { RunnerRuntimeObservation } from "@zova/contracts/runtime/runner-broker";
import { expect, test, vi } from "vitest";
import { createRunnerRuntimeLifecycle } from "./runner-runtime-lifecycle.ts";

/**
 * The limits are shrunk so that a single unanswered report is enough for an idle runner, while one
 * with jobs would need 1000.
 */
function start(answer: () => Promise<RunnerRuntimeObservation>) {
  const phases: string[] = [];
  const ends = {
    onStop: vi.fn(),
    onParentGone: vi.fn(),
    releaseParentGuard: vi.fn(),
    hasJobs: vi.fn(() => true),
    lonelyReports: { idle: 1, withJobs: 1000 },
  };
  const lifecycle = createRunnerRuntimeLifecycle({
    client: {
      observe: ({ phase }) => {
        phases.push(phase);
        return answer();
      },
    },
    identity: { host: "desktop-a", pid: 4, incarnation: crypto.randomUUID() },
    leaseToken: "l".repeat(32),
    ...ends,
  });
  return { lifecycle, ends, phases };
}

test("reports every second while it has jobs, stops once when asked, and ends with a last report", async () => {
  const { lifecycle, ends, phases } = start(async () => ({ stopRequested: true, parentIndependent: false }));
  // Both reports are answered with a request to stop, so the single `onStop` below shows that a
  // repeated request is ignored.
  await vi.waitFor(() => expect(phases).toEqual(["online", "online"]), 3000);
  await lifecycle.finish();
  // The second call returns early, which keeps "drained" from being reported twice.
  await lifecycle.finish();
  expect(phases).toEqual(["online", "online", "drained"]);
  expect(ends.onStop).toHaveBeenCalledOnce();
});

test.each<[string, () => Promise<RunnerRuntimeObservation>, boolean]>([
  ["was handed over", async () => ({ stopRequested: false, parentIndependent: true }), true],
  ["was asked to end", async () => ({ stopRequested: true, parentIndependent: true }), false],
  ["belongs to that desktop", async () => ({ stopRequested: false, parentIndependent: false }), false],
  ["gets no answer", () => new Promise<never>(() => {}), false],
])("without its desktop, a runner that %s", async (_what, answer, worksOn) => {
  const { lifecycle, ends } = start(answer);
  // The promise that never settles loses the race against the one-second check, and the missing
  // answer counts as "not handed over".
  await lifecycle.onParentGone();
  expect(ends.releaseParentGuard).toHaveBeenCalledTimes(worksOn ? 1 : 0);
  expect(ends.onParentGone).toHaveBeenCalledTimes(worksOn ? 0 : 1);
});

test("a runner that was handed over ends when its brain is gone for good and no job is left", async () => {
  const answer = vi.fn(async () => ({ stopRequested: false, parentIndependent: true }));
  const { lifecycle, ends, phases } = start(answer);
  await lifecycle.onParentGone();
  answer.mockRejectedValue(new Error("nobody listens"));
  const seen = phases.length;
  await vi.waitFor(() => expect(phases.length).toBeGreaterThan(seen), 3000);
  // With jobs, the few unanswered reports stay far below 1000; once there are none, the next one
  // passes the limit of 1.
  expect(ends.onStop).not.toHaveBeenCalled();
  ends.hasJobs.mockReturnValue(false);
  await vi.waitFor(() => expect(ends.onStop).toHaveBeenCalledOnce(), 3000);
  await lifecycle.finish();
});
