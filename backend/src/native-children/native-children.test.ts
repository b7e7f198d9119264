/*
 * Runs one turn against a started test brain and reports two helpers, a and b, through the runner.
 * It checks that both are refused, that repeated facts aren't news, and that each helper's end has
 * the right reason.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestWork, type TestWork } from "../testing/test-work.ts";

let work: TestWork;
beforeAll(async () => {
  work = await startTestWork();
});
afterAll(() => work.brain.stop());

it("shows the helpers that an agent's own tool started, and grants them nothing", async () => {
  const { brain, runner, startTurn, finish } = work;
  const { turnId } = await startTurn();
  const seen = (nativeChildId: string, signal: "tool_started" | "tool_completed") => ({
    kind: "native_child_observed" as const,
    vendorId: "claude-code",
    nativeChildId,
    signal,
    toolName: "Task",
    observedAt: new Date().toISOString(),
    terminal: signal === "tool_completed",
  });
  const report = (...facts: ReturnType<typeof seen>[]) => runner.reportNativeChildren(turnId, { facts });
  expect((await report(seen("a", "tool_started"), seen("b", "tool_started"))).decisions).toMatchObject([
    { nativeChildId: "a", state: "refused", advanced: true },
    { nativeChildId: "b", state: "refused", advanced: true },
  ]);
  // The second start of a changes nothing, so advanced is false; its completion ends the open row,
  // so advanced is true.
  const again = await report(seen("a", "tool_started"), seen("a", "tool_completed"));
  expect(again.decisions.map(({ advanced }) => advanced)).toEqual([false, true]);
  // b never reported a completion, so only the end of the turn closes it, with parent_terminal.
  // The end of a stays vendor_terminal.
  await finish(turnId);
  const { summary, descendants } = await brain.operator.getGovernedDescendants(turnId);
  expect(summary.refused).toBe(2);
  expect(descendants.map(({ endedReason }) => endedReason)).toEqual(["vendor_terminal", "parent_terminal"]);
});
