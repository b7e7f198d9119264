import { advanceSelectedChatSelection, invalidateSelectedChatSelection } from "../lib/selected-chat-fence.ts";
import type { Desktop } from "./context.ts";

/** Makes it the chat that the windows work on. */
export function bindChat(desktop: Desktop, chatId: string | null): void {
  desktop.selection = advanceSelectedChatSelection(desktop.selection, chatId);
  desktop.ownedChats.note(chatId);
}

/** Makes void what is being read for the chat, also when it stays selected. Answers the new version. */
export function invalidateSelection(desktop: Desktop): number {
  desktop.selection = invalidateSelectedChatSelection(desktop.selection);
  return desktop.selection.version;
}
