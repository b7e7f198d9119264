/*
 * Drives the quit sequence with fake supervisors, terminals and message boxes. A test first calls
 * choose, whose answer depends on the button pressed, and then either detach, which hands the
 * runtimes over, or the stopping steps beforeStop, drainRunner and stopBrain. The fakes are shared
 * by all tests, which judge a run by the calls they received, the boxes shown and the lines
 * logged.
 */
import type { MessageBox } from "@zova/shell";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BrainSupervisor } from "./brain.ts";
import type { RunnerSupervisor } from "./runner-supervisor.ts";
import type { RuntimeDetachHandle } from "./runtime-handoff.ts";
import { createRuntimeQuit, type HumanTerminalRuntime, type QuittingDesktop } from "./runtime-quit.ts";

const brainHandle = {
  current: () => true,
  commit: vi.fn(async () => {}),
  forget: vi.fn(),
} satisfies RuntimeDetachHandle;
const brain = {
  captureRuntimeIdentity: () => () => true,
  prepareDetach: vi.fn(async (_force?: boolean) => brainHandle),
  stop: vi.fn(async () => {}),
};
const runner = {
  isRunning: () => false,
  getStatus: () => ({ host: "desktop-a" }),
  prepareDetach: vi.fn(async (_force?: boolean) => undefined),
  stopKnown: vi.fn(async () => {}),
};
const views = {
  captureQuitSnapshot: vi.fn(async () => ["terminal-chat:c1:shell.1"]),
  detachAllSessions: vi.fn(async () => {}),
  closeAllSessions: vi.fn(async () => {}),
};

/**
 * The quit reads these through closures, so a test can change the settings or the pressed button
 * after quit() has returned.
 */
let settings: { apiBase: string; apiToken?: string };
let boxes: MessageBox[];
let pressed: number;
let logged: string[];

beforeEach(() => {
  settings = { apiBase: "http://127.0.0.1:4000", apiToken: "token" };
  boxes = [];
  pressed = 0;
  logged = [];
  for (const method of ["log", "error"] as const) {
    // Both console methods feed one list, so logged[0] is the first line written by either. Only
    // the first argument is kept.
    vi.spyOn(console, method).mockImplementation((line) => void logged.push(line));
  }
});
afterEach(() => {
  vi.restoreAllMocks();
  // Drops the recorded calls of the shared fakes. Otherwise a forced prepareDetach(true) from one
  // test would break a later test that expects none.
  vi.clearAllMocks();
});

function quit(desktop: Partial<QuittingDesktop> = {}) {
  return createRuntimeQuit({
    settings: () => settings,
    brainSupervisor: () => brain as unknown as BrainSupervisor,
    runnerSupervisor: () => runner as unknown as RunnerSupervisor,
    humanTerminals: () => views,
    inFlightJobCount: () => 2,
    showMessage: async (box) => {
      boxes.push(box);
      return pressed;
    },
    ...desktop,
  });
}

const humanRuntime = (uncertain: number): HumanTerminalRuntime => ({
  status: async () => ({
    incarnation: "run",
    terminals: [
      { terminalId: "human:1", status: "running" },
      { terminalId: "human:2", status: "exited" },
    ],
  }),
  stopAll: async () => ({ counts: { running: 0, terminating: 0, uncertain } }),
});

test("hands everything over at an ordinary quit", async () => {
  const { choose, detach } = quit();
  expect(await choose(false)).toBe("detach");
  await detach();
  expect(views.captureQuitSnapshot).toHaveBeenCalled();
  expect(brainHandle.forget).toHaveBeenCalled();
  expect(logged).toEqual(["[desktop] Quit: runtime handoff completed; runtime left running."]);
});

test("stops what doesn't answer the hand-over, and still lets the quit go on", async () => {
  // Rejects only the first request. The second one, made with true, gets the handle, which is how
  // the test tells the forced attempt from the ordinary one.
  brain.prepareDetach.mockRejectedValueOnce(new Error("runtime_detach_unavailable"));
  const { choose, detach } = quit();
  await choose(false);
  await detach();
  expect(runner.prepareDetach).toHaveBeenCalledWith(true);
  expect(brain.prepareDetach).toHaveBeenLastCalledWith(true);
  expect(views.detachAllSessions).toHaveBeenCalled();
  expect(logged[0]).toContain("handoff unavailable; retaining committed runtimes");
});

test("hands the brain over without a runner that can't live on alone", async () => {
  // The forced retry resolves to undefined, which finishRuntimeHandoff takes as having no runner.
  // The brain is then handed over by its ordinary request, with no forced one.
  runner.prepareDetach.mockRejectedValueOnce(new Error("runtime_detach_unavailable"));
  const { choose, detach } = quit();
  await choose(false);
  await detach();
  expect(runner.prepareDetach).toHaveBeenLastCalledWith(true);
  expect(brainHandle.forget).toHaveBeenCalled();
  expect(brain.prepareDetach).not.toHaveBeenCalledWith(true);
});

test("refuses a quit whose brain moved meanwhile", async () => {
  const { choose, detach } = quit({
    humanTerminals: () => ({
      ...views,
      captureQuitSnapshot: async () => {
        // Replaces the settings while the quit is under way. The brain fake stays the same and
        // only the port goes from 4000 to 4001, so the changed address alone must be enough to
        // refuse.
        settings = { ...settings, apiBase: "http://127.0.0.1:4001" };
        return [];
      },
    }),
  });
  await choose(false);
  await expect(detach()).rejects.toThrow("runtime_quit_source_changed");
  expect(brain.prepareDetach).not.toHaveBeenCalledWith(true);
});

test("says what a stop would end, and proves that it did", async () => {
  const stopping = quit({ humanRuntime: () => humanRuntime(0) });
  expect(await stopping.choose(true)).toBe("stop");
  // Of the two terminals only human:1 is running, so the exited human:2 is neither counted nor
  // named. The 2 jobs come from inFlightJobCount.
  expect(boxes[0]?.detail).toContain("Current human panes: 1. human:1\n\nLast observed managed jobs: 2.\n\n");
  await stopping.beforeStop();
  await stopping.drainRunner();
  await stopping.stopBrain();
  expect(runner.stopKnown).toHaveBeenCalledWith({ apiBase: settings.apiBase, operatorToken: "token" }, 6000);
  expect(brain.stop).toHaveBeenCalled();

  const uncertain = quit({ humanRuntime: () => humanRuntime(1) });
  await uncertain.choose(true);
  // Nothing is running or terminating here, yet a single uncertain terminal is enough to reject
  // the stop.
  await expect(uncertain.beforeStop()).rejects.toThrow("termination_uncertain");

  // The pressed number picks the button: 0 gave "stop" above, 1 gives "cancel". The box is shown
  // either way, and without a humanRuntime it counts 0 panes.
  pressed = 1;
  expect(await quit().choose(true)).toBe("cancel");
  expect(boxes.at(-1)?.detail).toMatch(/^Current human panes: 0\.\n\n/);

  // A failed status request must not read as zero panes. The box says that the inventory is
  // missing, and choose still resolves.
  const unreachable = { ...humanRuntime(0), status: () => Promise.reject(new Error("fetch failed")) };
  await quit({ humanRuntime: () => unreachable }).choose(true);
  expect(boxes.at(-1)?.detail).toMatch(/^Human runtime inventory is unavailable; this is not an all-clear\./);
});

test("a runner that can't be proven stopped holds the quit only while it is ours", async () => {
  runner.stopKnown.mockRejectedValue(new Error("runtime_stop_unproven"));
  const foreign = quit();
  await foreign.choose(false);
  // With isRunning false the failed proof is only logged and the drain resolves. With isRunning
  // true, below, the same failure rejects and so holds the quit.
  await foreign.drainRunner();
  expect(logged[0]).toContain("could not prove the runtime lifecycle of runner host desktop-a");

  const own = quit({ runnerSupervisor: () => ({ ...runner, isRunning: () => true }) as unknown as RunnerSupervisor });
  await own.choose(false);
  await expect(own.drainRunner()).rejects.toThrow("runtime_stop_unproven");
  own.onError(new Error("runtime_stop_unproven"));
  expect(boxes.at(-1)?.detail).toMatch(/What refused: runtime_stop_unproven$/);
  // mockRejectedValue stays in force beyond one call, and clearing the recorded calls doesn't undo
  // it, so the shared fake is set back to success here.
  runner.stopKnown.mockResolvedValue();
});

test("names the panes that can't be closed without a brain", async () => {
  settings = { apiBase: settings.apiBase };
  // The error carries the ids of the sessions left open in retained. beforeStop must still
  // resolve, and the log names those ids.
  views.closeAllSessions.mockRejectedValueOnce(Object.assign(new Error("swept"), { retained: ["terminal-1"] }));
  const { choose, beforeStop } = quit();
  await choose(false);
  await beforeStop();
  expect(logged[0]).toContain("Quit left terminal-1 unclosed");
});
