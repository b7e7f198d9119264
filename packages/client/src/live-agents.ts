/*
 * Asks for the agents at work in a chat and turns two HTTP refusals into a plain "not available",
 * so that callers need no error handling for that case.
 */
import { LiveAgentsView } from "@zova/contracts/work/live-agents";
import { requestOperation } from "./api-client.ts";
import { ZovaApiHttpError } from "./api-error.ts";
import { crewOperations } from "./operations/crew.ts";

export interface LiveAgentsRequest {
  apiBase: string;
  apiToken?: string | undefined;
  chatId: string;
  fetcher?: typeof fetch;
}

export type LiveAgentSnapshot = { available: true; snapshot: LiveAgentsView } | { available: false };

/** Who is at work in a chat; not available from a brain that doesn't keep track of it. */
export async function loadLiveAgentSnapshot(request: LiveAgentsRequest): Promise<LiveAgentSnapshot> {
  const { apiBase, apiToken, chatId, fetcher = fetch } = request;
  try {
    const coordinates = { baseUrl: apiBase, apiToken };
    const snapshot = await requestOperation(fetcher, coordinates, crewOperations.getLiveAgents, { chatId });
    // A snapshot of the wrong shape throws here, and the catch below passes that on.
    return { available: true, snapshot: LiveAgentsView.parse(snapshot) };
  } catch (error) {
    // Any other status, 401 or 500 for instance, still reaches the caller as an error.
    if (error instanceof ZovaApiHttpError && [404, 501].includes(error.status)) return { available: false };
    throw error;
  }
}
