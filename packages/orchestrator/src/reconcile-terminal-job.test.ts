/*
 * Drives reconcileTerminalJob with a stub host that writes each visible effect into one list, so a
 * test checks what happened and in which order. The table goes through the outcomes for a single
 * ended worker; the later tests cover a repeating chat, a job handed over twice and a turn slot
 * that is taken.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { expect, test } from "vitest";
import { type ReconcileHost, reconcileTerminalJob } from "./reconcile-terminal-job.ts";

const ended = {
  id: "j",
  chatId: "c",
  vendor: "codex",
  brief: "GOAL: mend it",
  status: "done",
  interruptRequested: false,
  result: "Done.",
} as DispatchJob;

/**
 * Fields in more replace the defaults, which describe the plain case: slot free, nobody else at
 * work, no automatic turns used. The steps become the activity lines that the stuck check reads.
 */
function start(more: Partial<ReconcileHost> = {}, steps: string[] = []) {
  const said: string[] = [];
  const claimed = new Set<string>();
  const host: ReconcileHost = {
    client: {
      // Stands in for the backend's claim: the first call with a key writes its content, later
      // ones write nothing. There is no await between look-up and entry, so two calls under way at
      // once can't both win.
      async claimStreamChunk({ claimKey, content }) {
        if (claimed.has(claimKey)) return { claimed: false };
        claimed.add(claimKey);
        said.push(content);
        return { claimed: true };
      },
      listStreamChunks: async () => steps.map((content) => ({ kind: "activity", content }) as never),
      // Answers the same job for each id, so the worker counts as its own root when a gate is
      // filed.
      getDispatchJob: async () => ended,
      requestApproval: async ({ reason }) => said.push(reason) as never,
    },
    tryClaimTurnSlot: () => true,
    releaseTurnSlot: () => void said.push("free"),
    autoContinueEnabled: true,
    autoTurnsUsed: 0,
    crewAtWork: false,
    runNudgeTurn: async () => void said.push("next turn"),
    showAffordance: () => void said.push("offer"),
    onError: (_, message) => void said.push(message),
    ...more,
  };
  return { said, reconcile: (job = ended) => reconcileTerminalJob(job, host) };
}

const done = "[task.completed] Codex: mend it";
const cutOff = "[task.blocked] Codex: mend it (interrupted)";
const gate = expect.stringContaining("Codex was cut off at “mend it”");

// Columns are the case, changes to the host, changes to the job, the outcome and the expected
// effects. Spent time is gated although interruptRequested is set, because the result's marker
// outweighs it. With 3 automatic turns used the cap of 3 is reached, so the next turn is only
// offered.
test.each<[string, Partial<ReconcileHost>, Partial<DispatchJob>, string, string[]]>([
  ["a worker is done", {}, {}, "continued", [done, "next turn"]],
  [
    "it worked in a copy of the files",
    { crewAtWork: true },
    { workspacePath: "/shop", executionPath: "/trees/t1" },
    "reported",
    [`${done}\nIts files: /trees/t1`],
  ],
  ["others still work", { crewAtWork: true }, {}, "reported", [done]],
  ["nobody knows how far it got", {}, { status: "interrupted" }, "gated", [cutOff, gate]],
  ["it was stopped on purpose", {}, { status: "interrupted", interruptRequested: true }, "offered", [cutOff, "offer"]],
  [
    "its time was spent",
    {},
    { status: "interrupted", interruptRequested: true, result: "[zova:budget-exhausted] late" },
    "gated",
    [cutOff, gate],
  ],
  ["ZOVA went on often enough", { autoTurnsUsed: 3 }, {}, "offered", [done, "offer"]],
  [
    "the next turn fails",
    { runNudgeTurn: () => Promise.reject(new Error("no key")) },
    {},
    "offered",
    [done, "no key", "offer"],
  ],
])("when %s", async (_, host, job, outcome, steps) => {
  const { said, reconcile } = start(host);
  expect(await reconcile({ ...ended, ...job })).toBe(outcome);
  // The slot is given back last in each case, also when the next turn fails.
  expect(said).toEqual([...steps, "free"]);
});

test("a chat that goes in circles is halted", async () => {
  // The end is still told first, since the milestone is claimed before the steps are read.
  const { said, reconcile } = start({}, Array(5).fill("Bash failed"));
  expect(await reconcile()).toBe("halted");
  expect(said).toEqual([done, expect.stringMatching(/^Halted: the same step/), "offer", "free"]);
});

test("one end is told once, however often it is handed over", async () => {
  const { said, reconcile } = start();
  // The stub hands the turn slot to both calls, so only the claim key, built from the job's id,
  // keeps the second from telling it again.
  expect(await Promise.all([reconcile(), reconcile()])).toEqual(["continued", "already-reported"]);
  expect(await reconcile()).toBe("already-reported");
  expect(said.filter((line) => line === done)).toHaveLength(1);
});

test("nothing is written while the orchestrator speaks", async () => {
  const { said, reconcile } = start({ tryClaimTurnSlot: () => false });
  expect(await reconcile()).toBe("deferred");
  // Not even "free" appears: a slot that wasn't won must not be released, as the orchestrator's
  // turn holds it.
  expect(said).toEqual([]);
});
