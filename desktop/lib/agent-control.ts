/*
 * Answers two requests about a dispatch job: what control it offers, and a control verb to carry
 * out. Both check the job against the selected chat before using its id. A verb refused by the API
 * comes back as a normal answer with ok false, while other failures reject the request.
 */
import { ZovaApiHttpError } from "@zova/client/api-error";
import { agentControlRecoverySchema } from "@zova/contracts/control/agent-control";
import type { AgentControlOutcome } from "../shared/requests.ts";
import { requireRendererDispatchJob } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import { type ChatDesk, requireHeldJob } from "./selected-chat.ts";

/** The control verbs of one job. The brain decides; its refusal is an answer with a way out, no error. */
export function registerAgentControl({ handle }: RequestHandlers, desk: ChatDesk): void {
  handle("agentControlInventory", async ({ jobId }) => {
    const { id } = await requireRendererDispatchJob(desk.client, desk.selection.chatId, jobId);
    return desk.client.getDispatchControlInventory(id);
  });

  handle("agentControl", async ({ jobId, request }) => {
    // This check and the next stand outside the try, so a bad request or a changed chat rejects
    // and is never presented as a refusal.
    if (typeof request?.verb !== "string") throw new Error("A control verb is required.");
    const { id } = await requireHeldJob(desk, jobId, "The selected chat changed before the control verb.");
    try {
      return { ok: true, response: await desk.client.controlDispatchJob(id, request) } as const;
    } catch (error) {
      const outcome = agentControlOutcomeFromError(error);
      if (outcome) return outcome;
      throw error;
    }
  });
}

function agentControlOutcomeFromError(error: unknown): AgentControlOutcome | null {
  // A status of 500 or more is a failure, not a decision, and so is an error of another type. Null
  // makes the caller throw the original error: 409 becomes an answer, 503 is rethrown.
  if (!(error instanceof ZovaApiHttpError) || error.status >= 500) return null;
  const { status, code, message, recovery } = error;
  // A code without the agent_control. prefix becomes null, though the message stays. A recovery
  // that is absent or doesn't fit the schema becomes null too, so a malformed one can't hide the
  // refusal.
  return {
    ok: false,
    status,
    code: code?.startsWith("agent_control.") ? code : null,
    message,
    recovery: agentControlRecoverySchema.safeParse(recovery).data ?? null,
  };
}
