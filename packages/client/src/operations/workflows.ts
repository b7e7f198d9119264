import { WorkflowAmendment, WorkflowAmendmentRequest } from "@zova/contracts/workflow/amendment";
import { WorkflowProposal } from "@zova/contracts/workflow/steps";
import { WorkflowRun } from "@zova/contracts/workflow/workflow-run";
import { z } from "zod";
import { requestId } from "./forms.ts";
import { operation } from "./operation.ts";

const workflowRunId = z.string();
const run = z.strictObject({ run: WorkflowRun });

export const workflowOperations = {
  /** Newest first, at most 200; when some must be left out, they are not the proposed ones. */
  listWorkflowRuns: operation({
    method: "GET",
    path: "/api/workflows",
    access: "either",
    args: [],
    pick: "runs",
    input: z.strictObject({ chatId: z.string().optional() }),
    answer: z.strictObject({ runs: z.array(WorkflowRun) }),
  }),
  getWorkflowRun: operation({
    method: "GET",
    path: "/api/workflows/:workflowRunId",
    access: "either",
    args: ["workflowRunId"],
    input: z.strictObject({ workflowRunId }),
    answer: run,
  }),
  /** Nothing happens before the operator approves the plan. */
  proposeWorkflow: operation({
    method: "POST",
    path: "/api/workflows",
    access: "agent",
    needs: "coordinator",
    args: [],
    key: "requestId",
    input: z.strictObject({
      /** The wish that the plan answers, in the operator's words. */
      request: z.string().trim().min(1).max(4000),
      proposal: WorkflowProposal,
      requestId,
    }),
    answer: z.strictObject({ run: WorkflowRun, approvalId: z.string() }),
  }),
  applyWorkflowRun: operation({
    method: "POST",
    path: "/api/workflows/:workflowRunId/apply",
    access: "operator",
    args: ["workflowRunId", "appliedBy"],
    pick: "run",
    input: z.strictObject({ workflowRunId, appliedBy: z.string().min(1).max(100).optional() }),
    answer: run,
  }),
  updateWorkflowRun: operation({
    method: "PATCH",
    path: "/api/workflows/:workflowRunId",
    access: "operator",
    args: [],
    pick: "run",
    input: z.strictObject({ workflowRunId, status: z.enum(["abandoned", "paused", "running"]) }),
    answer: run,
  }),
  /** Steps to be added to a plan that was applied, once the operator approves them. */
  proposeAmendment: operation({
    method: "POST",
    path: "/api/workflows/:workflowRunId/amendments",
    access: "agent",
    needs: "coordinator",
    args: ["workflowRunId"],
    key: "requestId",
    input: WorkflowAmendmentRequest.extend({ workflowRunId, requestId }),
    answer: z.strictObject({ amendment: WorkflowAmendment, approvalId: z.string() }),
  }),
};
