import type { ZovaApiClient } from "@zova/client/api-client";
import type { WorkflowRun } from "@zova/contracts/workflow/workflow-run";
import { requireActiveRendererChat, requireRendererRecordId } from "./renderer-chat-scope.ts";

export async function requireRendererWorkflowRun(
  client: Pick<ZovaApiClient, "getChat" | "getWorkflowRun">,
  selected: string | null,
  runId: unknown,
): Promise<WorkflowRun> {
  const id = requireRendererRecordId(runId, "workflow");
  const chat = await requireActiveRendererChat(client, selected);
  const { run } = await client.getWorkflowRun(id);
  if (run.chatId !== chat.id) throw new Error("That workflow does not belong to the selected chat.");
  return run;
}
