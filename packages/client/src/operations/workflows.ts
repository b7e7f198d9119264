import { WorkflowRun } from "@zova/contracts/workflow/workflow-run";
import { z } from "zod";
import { operation } from "./operation.ts";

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
    input: z.strictObject({ workflowRunId: z.string() }),
    answer: z.strictObject({ run: WorkflowRun }),
  }),
};
