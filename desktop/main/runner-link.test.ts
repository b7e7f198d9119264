/*
 * Drives the deferred restart on a stub desktop: a preference change must wait while a job is
 * counted, and go through once a complete count is empty.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { expect, test, vi } from "vitest";
import type { Desktop } from "./context.ts";
import { noteJobsInFlight, restartRunnerForEnvPreference } from "./runner-link.ts";

test("a preference never ends running agents: the runner restarts after the last one", async () => {
  vi.spyOn(console, "log").mockReturnValue();
  const restart = vi.fn(async () => ({ started: true, live: true, sandboxed: true }));
  const desktop = {
    runner: { restart, getStatus: () => ({}) },
    client: { getWarmSessionPoolOptIn: async () => false },
    settings: { profile: { autoContinue: true } },
    gate: { locked: () => false },
    debug: { debugLine: () => {} },
    runnerCommands: 0,
  } as unknown as Desktop;
  // Its parent is not among the active jobs, yet the worker still counts.
  const worker = { id: "w", parentJobId: "turn-that-ended" } as DispatchJob;

  noteJobsInFlight(desktop, { activeJobs: [worker], incompleteSources: [] });
  restartRunnerForEnvPreference(desktop, "a change");
  noteJobsInFlight(desktop, { activeJobs: [worker], incompleteSources: [] });
  // An empty list from an incomplete source proves nothing, so the count stays at 1.
  noteJobsInFlight(desktop, { activeJobs: [], incompleteSources: ["jobs"] });
  // The restart would come only after awaited steps; without this pause the check could pass too
  // early.
  await new Promise(setImmediate);
  expect(restart).not.toHaveBeenCalled();

  noteJobsInFlight(desktop, { activeJobs: [], incompleteSources: [] });
  await vi.waitFor(() => expect(restart).toHaveBeenCalledOnce());
});
