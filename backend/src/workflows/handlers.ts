import type { workflowOperations } from "@zova/client/operations/workflows";
import type { Handlers } from "../http/call.ts";
import { getWorkflowRun, listWorkflowRuns } from "./workflow-runs.ts";

export const workflowHandlers: Handlers<keyof typeof workflowOperations> = {
  listWorkflowRuns: ({ store, input }) => ({ runs: listWorkflowRuns(store, input.chatId) }),
  getWorkflowRun: ({ store, input }) => ({ run: getWorkflowRun(store, input.workflowRunId) }),
};
