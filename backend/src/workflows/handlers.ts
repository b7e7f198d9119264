/*
 * Answers the workflow operations of the API. A job proposes a plan or an addition, which is
 * stored and then put before the operator as a gate whose tag names the run and a hash of the
 * content. The operator can also apply or abandon a run directly, and the open questions about it
 * are then decided along with it, so that none is left waiting.
 */
import type { workflowOperations } from "@zova/client/operations/workflows";
import { parseGateTag, writeGateTag } from "@zova/contracts/gates/gate-tag";
import type { WorkflowRun } from "@zova/contracts/workflow/workflow-run";
import { listOpen } from "../approvals/approvals.ts";
import { decideApproval } from "../approvals/decide-approval.ts";
import { fileGate } from "../approvals/request-gate.ts";
import type { Handlers } from "../http/call.ts";
import { once } from "../http/once.ts";
import { refuse } from "../http/refusal.ts";
import { callingJob } from "../jobs/calling-job.ts";
import type { Store } from "../storage/store.ts";
import { createAmendment } from "./amendments.ts";
import {
  applyWorkflow,
  createWorkflowRun,
  getWorkflowRun,
  listWorkflowRuns,
  moveWorkflow,
  planHash,
} from "./workflow-runs.ts";

/**
 * The hash is taken from the stored proposal, which doesn't change while the run is proposed. The
 * tag built later therefore equals the one that was filed with the question.
 */
function gateOf({ id, proposal }: WorkflowRun) {
  return { action: "apply_workflow", runId: id, proposalHash: planHash(proposal) } as const;
}

/** The operator may apply the plan itself: then the question about it is answered too. */
function approveQuestion(store: Store, runId: string): void {
  const tag = writeGateTag(gateOf(getWorkflowRun(store, runId)));
  const gate = listOpen(store, "gate").find(({ gateTag }) => gateTag === tag);
  // No open gate with this tag just means that there is nothing to answer.
  if (gate) decideApproval(store, { approvalId: gate.id, status: "approved", surface: "workflow" });
}

/** Nobody has to decide on a plan that is given up, nor on its steps and what was to be added to it. */
function rejectQuestions(store: Store, runId: string): void {
  const steps = store.all<{ id: string }>("SELECT approval_id AS id FROM workflow_steps WHERE run_id = ?", [runId]);
  // Steps that nobody was asked about put a null in the set, which matches no approval.
  const ofSteps = new Set(steps.map(({ id }) => id));
  for (const { id: approvalId, gateTag } of listOpen(store, "gate")) {
    const tag = gateTag === null ? null : parseGateTag(gateTag);
    // Plan gates and amendment gates both carry a runId, so one test finds both. Tags of another
    // form may lack the field, hence the check with "in".
    const isAboutRun = tag !== null && "runId" in tag && tag.runId === runId;
    if (isAboutRun || ofSteps.has(approvalId)) {
      decideApproval(store, { approvalId, status: "rejected", surface: "workflow" });
    }
  }
}

export const workflowHandlers: Handlers<keyof typeof workflowOperations> = {
  listWorkflowRuns: ({ store, input }) => ({ runs: listWorkflowRuns(store, input.chatId) }),
  getWorkflowRun: ({ store, input }) => ({ run: getWorkflowRun(store, input.workflowRunId) }),
  proposeWorkflow: (call) =>
    once(call, () => {
      const { store, input, principal } = call;
      const { request, proposal } = input;
      const job = callingJob(store, principal);
      // Refused before anything is stored, since the run is filed under the job's chat.
      if (job.chatId === null) refuse(409, "workflow.no_chat", "A workflow belongs to a chat.");
      // The run has to be stored before the gate is filed, because the tag needs its id.
      const run = createWorkflowRun(store, { chatId: job.chatId, request, proposal, proposedByJobId: job.id });
      const reason = proposal.summary.slice(0, 300);
      const evidence = { steps: proposal.steps };
      return { run, approvalId: fileGate(store, { job, gate: gateOf(run), reason, evidence }).id };
    }),
  applyWorkflowRun: ({ store, input: { workflowRunId: runId, appliedBy = "operator" } }) =>
    store.write(() => {
      const { status } = getWorkflowRun(store, runId);
      if (status !== "proposed") refuse(409, "workflow.status", `This workflow is ${status} already.`);
      approveQuestion(store, runId);
      // Should the decision above have applied the plan already, this finds no 'proposed' row and
      // changes nothing, so the steps aren't added twice.
      applyWorkflow(store, { runId }, appliedBy);
      // Read again, as applyWorkflow answers undefined in that case.
      return { run: getWorkflowRun(store, runId) };
    }),
  updateWorkflowRun: ({ store, input: { workflowRunId: runId, status } }) =>
    store.write(() => {
      if (status === "abandoned") rejectQuestions(store, runId);
      return { run: moveWorkflow(store, runId, status) };
    }),
  proposeAmendment: (call) =>
    once(call, () => {
      const { store, input, principal } = call;
      const job = callingJob(store, principal);
      // Refuses a run that takes no more steps, so no gate is filed for it.
      const amendment = createAmendment(store, input.workflowRunId, input.steps, job.id);
      const { id: amendmentId, stepsHash, workflowRunId: runId } = amendment;
      const gate = { action: "amend_workflow", runId, amendmentId, stepsHash } as const;
      const reason = `Add to the plan: ${input.steps.map(({ title }) => title).join("; ")}`.slice(0, 300);
      const evidence = { steps: input.steps };
      return { amendment, approvalId: fileGate(store, { job, gate, reason, evidence }).id };
    }),
};
