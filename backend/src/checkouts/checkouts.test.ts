/*
 * Follows one working tree through two jobs of the same task, from reservation to takeover.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestWork, type TestWork } from "../testing/test-work.ts";

let work: TestWork;
beforeAll(async () => {
  work = await startTestWork();
});
afterAll(() => work.brain.stop());

const clean = { dirty: false, untracked: false, unmerged: false, detached: false };

it("gives a task's working tree to one job after the other", async () => {
  const { brain, runner, chatId, claim, finish } = work;
  const dispatch = async (vendor: "codex" | "claude-code", taskId?: string) => {
    await brain.operator.enqueueDispatch({ vendor, brief: "GOAL: change it", chatId, ...(taskId && { taskId }) });
    return (await claim()).job;
  };
  const first = await dispatch("codex");
  // Both jobs are claimed before either one ends, so they compete for one tree.
  const second = await dispatch("claude-code", first.taskId);
  const created = await runner.acquireCheckout(first.id);
  expect(created).toMatchObject({ outcome: "created", checkout: { generation: 1, state: "reserved" } });
  // Asking again changes nothing: generation and binding stay the same, and only the outcome
  // differs.
  expect(await runner.acquireCheckout(first.id)).toEqual({ ...created, outcome: "replayed" });
  // The first job hasn't ended, so the second must wait, whatever state the tree is in.
  await expect(runner.acquireCheckout(second.id)).rejects.toMatchObject({
    code: "checkout.owned",
    detail: { recovery: "wait_for_owner_terminal" },
  });

  const tree = { generation: 1, materializedPath: "/tree", disclosure: clean };
  expect(await runner.materializeCheckout(first.id, tree)).toMatchObject({
    checkout: { state: "materialized" },
    replayed: false,
  });
  expect((await runner.materializeCheckout(first.id, tree)).replayed).toBe(true);
  // The job leaves unsaved changes behind, and they don't keep the next job from taking over.
  const left = { ...clean, dirty: true };
  expect(await runner.observeCheckoutEnd(first.id, { disclosure: left })).toMatchObject({ disclosure: left });
  await finish(first.id);

  const adopted = await runner.acquireCheckout(second.id);
  expect(adopted).toMatchObject({
    outcome: "adopted",
    checkout: { generation: 2, materializedPath: "/tree" },
    binding: { adoptedFromBindingId: created.binding.id },
  });
  // The tree still names generation 1, but the takeover made it 2, so even the present holder is
  // refused.
  await expect(runner.materializeCheckout(second.id, tree), "an old generation").rejects.toMatchObject({ status: 409 });
});
