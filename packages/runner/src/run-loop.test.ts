/*
 * Tries the loop with a real shell command as the check and plain functions in place of agent and
 * brain. Each try writes its own number to a file, and the check passes from the second try on, so
 * the allowed number of tries decides how the loop ends.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { LoopIteration } from "@zova/contracts/workflow/loop";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";
import { expect, onTestFinished, test } from "vitest";
import { runLoop } from "./run-loop.ts";

function start(tries: number, stopped = new AbortController().signal) {
  const cwd = mkdtempSync(join(tmpdir(), "zova-loop-"));
  onTestFinished(() => rmSync(cwd, { recursive: true }));
  const told: string[] = [];
  const iterations: LoopIteration[] = [];
  const outcome = runLoop({
    checks: [{ name: "tests", command: "sh", args: ["-c", "cat work; sleep 0.1; test $(cat work) -ge 2"] }],
    cwd,
    env: { PATH: process.env.PATH ?? "" },
    stopped,
    async work(followUp) {
      told.push(followUp?.message ?? "begin");
      writeFileSync(join(cwd, "work"), String(told.length));
      return { status: "done", exitCode: 0, text: `try ${told.length}` };
    },
    async record(iteration) {
      iterations.push(iteration);
      const passed = iteration.shell.every(({ ok }) => ok);
      // Plays the brain's part: the loop itself doesn't know how many tries there are.
      const isLast = passed || iteration.iteration === tries;
      const run = { status: passed ? "passed" : "exhausted", stopReason: "Tried often enough." } as LoopRun;
      return { next: isLast ? "stop" : "continue", run };
    },
    onRecord: () => {},
  });
  return { cwd, told, iterations, outcome };
}

test("an agent mends what the checks show until they pass", async () => {
  const { cwd, told, iterations, outcome } = start(3);
  expect(await outcome).toMatchObject({ status: "done", text: "try 2" });
  // The first try writes 1, which the check prints before it fails. Both its exit code and that
  // output reach the second try.
  expect(told[1]).toContain("tests (exit code 1):\n1");
  expect(iterations.map(({ shell }) => shell[0]?.ok)).toEqual([false, true]);
  expect(readFileSync(join(cwd, "work"), "utf8")).toBe("2");
});

test("a loop without success has failed, a stopped one was interrupted", async () => {
  expect(await start(1).outcome).toMatchObject({ status: "failed", text: "Tried often enough.\ntry 1" });
  // The signal fires after 50 milliseconds, while the check still sleeps for its 100.
  expect(await start(3, AbortSignal.timeout(50)).outcome).toMatchObject({ status: "interrupted" });
});
