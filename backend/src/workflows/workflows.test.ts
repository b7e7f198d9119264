/*
 * Plays whole workflows through the API of a test brain, as the operator, the orchestrator and the
 * agent that claims jobs. The tests call advanceWorkflows themselves, so they decide when a pass
 * happens and can check the state between two of them. Both share one brain, so each has to finish
 * its turn and leave no approval pending for what follows.
 */
import type { WorkflowProposal } from "@zova/contracts/workflow/steps";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { z } from "zod";
import { startTestWork, type TestWork } from "../testing/test-work.ts";
import { advanceWorkflows } from "./advance-workflows.ts";

let work: TestWork;
beforeAll(async () => {
  work = await startTestWork();
});
afterAll(() => work.brain.stop());

/**
 * The named lane spares vendorFor the choice from the fleet. Fields in more win, so laneKey:
 * undefined takes the lane away again.
 */
function step(stepKey: string, more: object = {}) {
  return { stepKey, title: `Step ${stepKey}`, brief: `Do ${stepKey}`, laneKey: "codex", ...more };
}

const decide = (approvalId: string, status: "approved" | "rejected") =>
  work.brain.operator.resolveApproval({ approvalId, status, surface: "test" });

it("works through an approved plan, step by step", async () => {
  const { brain, claim, finish, startTurn } = work;
  const { turnId, orchestrator } = await startTurn();
  const proposal: z.input<typeof WorkflowProposal> = {
    summary: "Build and check",
    steps: [
      step("build"),
      step("check", { gate: "gate", role: "qa", laneKey: undefined }),
      step("look", { role: "human" }),
    ],
  };
  const { run, approvalId } = await orchestrator.proposeWorkflow({ request: "Make it good", proposal });
  const status = async () => (await brain.operator.getWorkflowRun(run.id)).run.status;
  const advance = () => advanceWorkflows(brain.store);
  const nextGate = async () =>
    (await brain.operator.listPendingApprovals()).find((each) => each.status === "pending")!.id;
  // The run is still "proposed", a status that a pass doesn't select.
  advance();
  await expect(claim(), "before the approval").rejects.toThrow("No job");
  const asked = (await brain.operator.listPendingApprovals()).find(({ id }) => id === approvalId);
  expect(asked?.evidence, "what the operator agrees to").toEqual({ steps: run.proposal.steps });
  await decide(approvalId, "approved");
  // The approval has applied the plan already, so applying it by hand comes too late.
  await expect(brain.operator.applyWorkflowRun(run.id, "human:desktop")).rejects.toMatchObject({
    code: "workflow.status",
  });

  advance();
  // The second pass must find the job of the first and start no other, which the failing second
  // claim below proves.
  advance();
  const { job } = await claim();
  expect(job).toMatchObject({ parentJobId: turnId, vendor: "codex", brief: "GOAL: Step build\n\nDo build" });
  await expect(claim(), "one at a time").rejects.toThrow("No job");
  await finish(job.id);
  // With "build" done, this pass files the gate for "check" and dispatches nothing.
  advance();
  await expect(claim(), "behind a gate").rejects.toThrow("No job");
  await decide(await nextGate(), "approved");
  advance();
  const check = await claim();
  expect(check.job.role).toBe("qa");

  // The plan is running here, so it may grow. "tidy" gets ordinal 3, behind the human step "look".
  const amendment = await orchestrator.proposeAmendment(run.id, { steps: [step("tidy")] });
  await decide(amendment.approvalId, "approved");
  await finish(check.job.id);
  advance();
  // This approval is all that "look" needs: a human step is done without a job, so the next pass
  // goes on to "tidy".
  await decide(await nextGate(), "approved");
  advance();
  const last = await claim();
  expect([last.job.brief, await status()]).toEqual(["GOAL: Step tidy\n\nDo tidy", "running"]);
  await finish(last.job.id);
  advance();
  expect(await status()).toBe("done");
  await finish(turnId);
});

it("stops a plan at a no, and leaves an abandoned one alone", async () => {
  const { brain, claim, finish, startTurn } = work;
  const { turnId, orchestrator } = await startTurn();
  const propose = (gate?: "gate") =>
    orchestrator.proposeWorkflow({
      request: "Try",
      proposal: { summary: "One step", steps: [step("try", { ...(gate && { gate }) })] },
    });
  const gated = await propose("gate");
  // An orchestrator may not give the yes to the plan that it proposed.
  await expect(orchestrator.applyWorkflowRun(gated.run.id), "its own plan").rejects.toMatchObject({ status: 403 });
  await decide(gated.approvalId, "approved");
  advanceWorkflows(brain.store);
  const open = await brain.operator.listPendingApprovals();
  // Found by the text that askOperator writes for a step that hasn't begun.
  const gate = open.find(({ reason }) => reason === "Next step of the plan: Step try");
  await decide(gate!.id, "rejected");
  // This pass meets the rejected step and pauses the run.
  advanceWorkflows(brain.store);
  expect((await brain.operator.getWorkflowRun(gated.run.id)).run.status).toBe("paused");

  const { run, approvalId } = await propose();
  await brain.operator.updateWorkflowRun({ workflowRunId: run.id, status: "abandoned" });
  // Giving up the plan has rejected its question, so a late yes is refused.
  await expect(decide(approvalId, "approved")).rejects.toMatchObject({ code: "approval.decided" });
  advanceWorkflows(brain.store);
  await expect(claim()).rejects.toThrow("No job");
  await expect(brain.operator.updateWorkflowRun({ workflowRunId: run.id, status: "running" })).rejects.toMatchObject({
    code: "workflow.status",
  });
  const third = await propose("gate");
  expect((await brain.operator.applyWorkflowRun(third.run.id, "human:desktop")).status).toBe("applied");
  // Applying the plan directly has answered its question as well.
  expect((await brain.operator.getApproval(third.approvalId)).status).toBe("approved");
  advanceWorkflows(brain.store);
  await orchestrator.proposeAmendment(third.run.id, { steps: [step("more")] });
  const waiting = async () =>
    (await brain.operator.listPendingApprovals()).filter(({ status }) => status === "pending").length;
  // One is the gate of the step "try", the other the amendment. The first is linked through the
  // step's approval_id, the second through the runId in its tag, so abandoning the run has to find
  // both ways.
  expect(await waiting()).toBe(2);
  await brain.operator.updateWorkflowRun({ workflowRunId: third.run.id, status: "abandoned" });
  expect(await waiting()).toBe(0);
  await finish(turnId);
});
