/*
 * Applies or dismisses a workflow run on a window's request. Both handlers get the run from
 * requireHeldRun and use the id it returns, not the value the window sent.
 */
import { requireRendererWorkflowRun } from "./renderer-workflow-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import { type ChatDesk, holdSelection } from "./selected-chat.ts";

/** The orchestrator's plans, which begin only when the operator says so. */
export function registerWorkflowProposals({ handle }: RequestHandlers, desk: ChatDesk): void {
  const requireHeldRun = async (runId: unknown, refusal: string) => {
    // Held before the lookup and checked after it, so a chat switch in between throws before the
    // brain is told to change the run.
    const requireSameChat = holdSelection(desk);
    const run = await requireRendererWorkflowRun(desk.client, desk.selection.chatId, runId);
    requireSameChat(refusal);
    return run;
  };

  handle("applyWorkflowProposal", async ({ runId }) => {
    const { id } = await requireHeldRun(runId, "The selected chat changed before workflow apply.");
    await desk.client.applyWorkflowRun(id, "human:desktop");
  });

  handle("dismissWorkflowProposal", async ({ runId }) => {
    const { id } = await requireHeldRun(runId, "The selected chat changed before workflow dismissal.");
    await desk.client.updateWorkflowRun({ workflowRunId: id, status: "abandoned" });
  });
}
