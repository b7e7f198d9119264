import { validateModelForVendor } from "@zova/adapters/vendor-capabilities";
import type { ZovaApiClient } from "@zova/client/api-client";
import { untilAnswered } from "@zova/client/until-answered";
import { BRIEF_MAX, type DispatchInput } from "@zova/contracts/jobs/dispatch-input";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { continuationBrief, type EndedWorker } from "./continuation.ts";

export interface ChatTurn {
  client: ZovaApiClient;
  chat: { id: string };
  /** The operator's words; not read when an ended worker begins the turn. */
  message: string;
  vendor: string;
  model?: string | undefined;
  effort?: string | undefined;
  event?: EndedWorker;
  /** How long the orchestrator and all of its workers may take. */
  maxWallMs?: number;
  maxDescendantWallMs?: number;
}

/** Queues the orchestrator's next turn in a chat and answers its job. With the same key it is queued once. */
export async function queueTurn(turn: ChatTurn, requestId: string): Promise<string> {
  const { client, chat, model, effort, maxWallMs, maxDescendantWallMs } = turn;
  const vendor = VendorId.parse(turn.vendor);
  if (model) requireModel(vendor, model);
  const input = {
    vendor,
    capabilityMode: "orchestrator" as const,
    chatId: chat.id,
    ...wordsOf(turn),
    ...(model && { model }),
    ...(effort && { effort }),
    ...(maxWallMs && { maxWallMs }),
    ...(maxDescendantWallMs && { maxDescendantWallMs }),
    requestId,
  };
  return (await untilAnswered(() => client.enqueueDispatch(input))).id;
}

function wordsOf({ message, event }: ChatTurn): Pick<DispatchInput, "brief" | "opening"> {
  if (event) {
    const content = `[continuation] An agent ended (${event.status}). The orchestrator goes on.`;
    return { brief: continuationBrief(event), opening: { kind: "milestone", content } };
  }
  const brief = `GOAL: ${message}`;
  if (!message.trim()) throw new Error("Write a message first.");
  if (brief.length > BRIEF_MAX) {
    throw new Error("This message is too long: put the long part into a file, and name the file here.");
  }
  return { brief, opening: { kind: "user.message", content: `[you] ${message}` } };
}

function requireModel(vendor: VendorId, model: string): void {
  const checked = validateModelForVendor(vendor, model);
  if (!checked.ok) throw new Error(checked.reason);
}
