import type { ZovaApiClient } from "@zova/client/api-client";
import { type RendererChatOwnership, requireRendererDispatchJob } from "./renderer-chat-scope.ts";
import {
  advanceSelectedChatSelection,
  type ChatSelection,
  invalidateSelectedChatSelection,
} from "./selected-chat-fence.ts";

/** Where requests find the brain and the selected chat. Both change under every wait, so nobody keeps a copy. */
export interface ChatDesk {
  readonly client: ZovaApiClient;
  selection: ChatSelection;
  readonly ownedChats: RendererChatOwnership;
}

/** Makes it the chat that the windows work on. */
export function bindChat(desk: Pick<ChatDesk, "selection" | "ownedChats">, chatId: string | null): void {
  desk.selection = advanceSelectedChatSelection(desk.selection, chatId);
  desk.ownedChats.note(chatId);
}

/** Makes void what is being read for the chat, also when it stays selected. Answers the new version. */
export function invalidateSelection(desk: Pick<ChatDesk, "selection">): number {
  desk.selection = invalidateSelectedChatSelection(desk.selection);
  return desk.selection.version;
}

/** Answers a check that refuses, with the sentence that it gets, once the operator has turned to another chat. */
export function holdSelection(desk: Pick<ChatDesk, "selection">): (refusal: string) => void {
  const { version } = desk.selection;
  return (refusal) => {
    if (desk.selection.version !== version) throw new Error(refusal);
  };
}

/** A job of the selected chat, which is still the selected one after the look at it. */
export async function requireHeldJob(desk: ChatDesk, jobId: unknown, refusal: string) {
  const requireSameChat = holdSelection(desk);
  const job = await requireRendererDispatchJob(desk.client, desk.selection.chatId, jobId);
  requireSameChat(refusal);
  return job;
}
