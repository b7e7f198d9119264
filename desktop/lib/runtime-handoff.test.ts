/*
 * Runs finishRuntimeHandoff against fake handles that write every step into one shared list, so a
 * test can compare the whole order of calls at once. One run goes through to the end; in the other
 * both runtimes change after the brain's commit, and nothing may follow it.
 */
import { expect, test } from "vitest";
import { finishRuntimeHandoff, type RunnerDetachHandle } from "./runtime-handoff.ts";

function handoff(lostAfter?: string) {
  const done: string[] = [];
  const note = (name: string) => void done.push(name);
  const handle = (name: string): RunnerDetachHandle => ({
    registration: { host: "desktop-a", pid: 4, incarnation: "", sandboxed: false },
    // Looks at the shared list on each call. With "brain committed" both handles turn stale as
    // soon as that note is pushed, so the check before the runner's commit throws.
    current: () => lostAfter === undefined || !done.includes(lostAfter),
    commit: async () => note(`${name} committed`),
    forget: () => note(`${name} forgotten`),
  });
  const finished = finishRuntimeHandoff({
    prepareBrain: async () => handle("brain"),
    prepareRunner: async () => handle("runner"),
    registerIndependent: async ({ pid }) => note(`registered ${pid}`),
    detachViews: async () => note("views detached"),
  });
  return { done, finished };
}

test("registers the runner first, forgets last", async () => {
  const { done, finished } = handoff();
  await finished;
  expect(done).toEqual([
    "registered 4",
    "brain committed",
    "runner committed",
    "views detached",
    "brain forgotten",
    "runner forgotten",
  ]);
});

test("goes no further once a runtime changed", async () => {
  const { done, finished } = handoff("brain committed");
  await expect(finished).rejects.toThrow("runtime_handoff_changed");
  expect(done).toEqual(["registered 4", "brain committed"]);
});
