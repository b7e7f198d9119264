import { randomUUID } from "node:crypto";
import type { AgentPermissionAnswer, AgentPermissionRequest } from "@zova/adapters/agent-session";
import type { ZovaApiClient } from "@zova/client/api-client";
import { isRefusal } from "@zova/client/until-answered";
import { CONTROL_WAIT_MAX_MS } from "@zova/contracts/control/wait";

interface Question {
  client: ZovaApiClient;
  jobId: string;
  ask<Answer>(call: () => Promise<Answer>): Promise<Answer>;
  request: AgentPermissionRequest;
  /** Nobody waits for the answer any more. */
  signal: AbortSignal;
}

/** Whether an agent may do this: the brain knows, or the operator decides. */
export async function askPermission(question: Question): Promise<AgentPermissionAnswer> {
  try {
    return await decide(question);
  } catch (error) {
    if (isRefusal(error)) return { allow: false, message: error.message };
    throw error;
  }
}

async function decide({ client, jobId, ask, request, signal }: Question): Promise<AgentPermissionAnswer> {
  const requestId = randomUUID();
  const answer = await ask(() => client.requestPermission(jobId, { ...request, requestId }));
  if (answer.allowed) return { allow: true };
  const { id, requestNonce } = answer.approval;
  while (!signal.aborted) {
    // Of one try, however often it is sent: a permission can be taken only once.
    const taking = { requestNonce: requestNonce ?? "", waitMs: CONTROL_WAIT_MAX_MS, requestId: randomUUID() };
    const { allowed } = await ask(() => client.consumePermission(jobId, id, taking));
    if (allowed) return { allow: true };
  }
  return { allow: false, message: "The agent ended before anybody decided." };
}
