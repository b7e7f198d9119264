import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { expect, test } from "vitest";
import { type ReconcileDeps, reconcileTerminalJob } from "./reconcile-terminal-job.ts";

const ended = { id: "j", chatId: "c", interruptRequested: false, result: "Done." } as DispatchJob;

function start(more: Partial<ReconcileDeps> = {}) {
  const said: string[] = [];
  const note =
    (what: string) =>
    async (...[, detail]: unknown[]) =>
      void said.push(typeof detail === "string" ? `${what}: ${detail}` : what);
  const claimed = new Set<string>();
  const deps: ReconcileDeps = {
    milestoneFor: () => "[task.completed] it",
    claimMilestone: async (_, key, content) => {
      if (claimed.has(key)) return false;
      claimed.add(key);
      return said.push(content) > 0;
    },
    tryClaimTurnSlot: () => true,
    releaseTurnSlot: () => void said.push("free"),
    autoContinueEnabled: true,
    autoTurnsUsed: 0,
    crewAtWork: false,
    stuckReason: null,
    onNudge: note("nudge"),
    runNudgeTurn: note("turn"),
    fileGate: note("gate"),
    showAffordance: note("offer"),
    onError: note("error"),
    ...more,
  };
  return { said, reconcile: (job = ended, uncertain = false) => reconcileTerminalJob({ job, uncertain }, deps) };
}

test.each<[string, Partial<ReconcileDeps>, Partial<DispatchJob>, boolean, string, string[]]>([
  ["a worker is done", {}, {}, false, "continued", ["nudge", "turn"]],
  ["others still work", { crewAtWork: true }, {}, false, "reported", []],
  ["nobody knows how far it got", {}, {}, true, "gated", ["gate"]],
  ["it was stopped on purpose", {}, { interruptRequested: true }, true, "offered", ["offer: j"]],
  [
    "its time was spent",
    {},
    { interruptRequested: true, result: "[zova:budget-exhausted] late" },
    true,
    "gated",
    ["gate"],
  ],
  ["ZOVA went on often enough", { autoTurnsUsed: 3 }, {}, false, "offered", ["offer: j"]],
  ["the chat goes in circles", { stuckReason: "again." }, {}, false, "halted", ["error: Halted: again.", "offer: j"]],
  [
    "the turn fails",
    { runNudgeTurn: () => Promise.reject(new Error("no key")) },
    {},
    false,
    "offered",
    ["nudge", "error: no key", "offer: j"],
  ],
])("when %s", async (_, deps, job, uncertain, outcome, steps) => {
  const { said, reconcile } = start(deps);
  expect(await reconcile({ ...ended, ...job }, uncertain)).toBe(outcome);
  expect(said).toEqual(["[task.completed] it", ...steps, "free"]);
});

test("one end is told once, however often it is handed over", async () => {
  const { said, reconcile } = start();
  expect(await Promise.all([reconcile(), reconcile()])).toEqual(["continued", "deferred"]);
  expect(await reconcile()).toBe("already-reported");
  expect(said.filter((line) => line.startsWith("[task"))).toHaveLength(1);
});

test("nothing is written while the orchestrator speaks", async () => {
  const { said, reconcile } = start({ tryClaimTurnSlot: () => false });
  expect(await reconcile()).toBe("deferred");
  expect(said).toEqual([]);
});
