/*
 * Runs the quit coordinator with operations that write their names into one list, so that each
 * case compares the whole order of calls. A case replaces single operations to cancel or fail at a
 * chosen step. It then quits once more to see whether the coordinator still listens.
 */
import { expect, test, vi } from "vitest";
import { createQuitCoordinator, type QuitOperations } from "./quit-coordinator.ts";

// A refused detach writes a line to the console, which would clutter the test output.
vi.spyOn(console, "log").mockImplementation(() => {});

function coordinate(changes: Partial<QuitOperations> = {}) {
  const done: string[] = [];
  const note =
    (name: string) =>
    async (value?: unknown): Promise<void> => {
      // Only a string argument is noted, which turns onBegin("detach") into "begin detach".
      done.push(typeof value === "string" ? `${name} ${value}` : name);
    };
  const operations: QuitOperations = {
    choose: async (wantsStop) => (wantsStop ? "stop" : "detach"),
    detach: note("detach"),
    beforeStop: note("beforeStop"),
    stopMonitor: note("stopMonitor"),
    onBegin: note("begin"),
    drainRunner: note("drainRunner"),
    stopBrain: note("stopBrain"),
    quit: () => void done.push("quit"),
    onStay: () => void done.push("stay"),
    onRefused: ({ relinquished }) => void done.push(`refused${relinquished ? " after relinquishing" : ""}`),
    onError: (error) => void done.push(`error ${(error as Error).message}`),
    onDetachError: (error) => void done.push(`detach error ${(error as Error).message}`),
    ...changes,
  };
  return { done, quit: createQuitCoordinator(operations) };
}

const fail = (message: string) => async () => {
  throw new Error(message);
};

// The columns are the name, whether a stop is wished, the replaced operations, the expected calls,
// and whether the application ends.
test.each<[string, boolean, Partial<QuitOperations>, string[], boolean]>([
  ["an ordinary quit", false, {}, ["detach", "stopMonitor", "begin detach", "quit"], true],
  ["a stop", true, {}, ["beforeStop", "stopMonitor", "begin stop", "drainRunner", "stopBrain", "quit"], true],
  ["a cancelled stop", true, { choose: async () => "cancel" }, ["stay"], false],
  [
    "a hand-over that fails",
    false,
    { detach: fail("runtime_handoff_changed") },
    ["detach error runtime_handoff_changed", "quit"],
    true,
  ],
  ["a brain that moved meanwhile", false, { detach: fail("runtime_quit_source_changed") }, ["stay", "refused"], false],
  [
    "a runner that doesn't end",
    true,
    { drainRunner: fail("runtime_stop_unproven") },
    ["beforeStop", "stopMonitor", "begin stop", "stay", "refused after relinquishing", "error runtime_stop_unproven"],
    false,
  ],
  ["a question that can't be asked", true, { choose: fail("no display") }, ["stay", "error no display"], false],
])("%s", async (_name, wantsStop, changes, expected, ends) => {
  const { done, quit } = coordinate(changes);
  quit(wantsStop);
  // This comes while the first attempt still waits for `choose`, so it is dropped. Otherwise the
  // calls of the opposite mode would mix into the list.
  quit(!wantsStop);
  await vi.waitFor(() => expect(done).toEqual(expected));

  done.length = 0;
  quit(wantsStop);
  // After a quit the coordinator stays locked and the list stays empty. After a stay it is
  // unlocked, and the same wish runs through the same calls again.
  if (!ends) await vi.waitFor(() => expect(done).toEqual(expected));
  expect(done).toEqual(ends ? [] : expected);
});
