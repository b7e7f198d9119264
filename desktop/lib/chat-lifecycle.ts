/*
 * Answers the windows' requests about chats by passing them to the brain's client and keeping the
 * desk's selection in step. Creating, selecting and archiving move the selection: each first
 * invalidates it, which yields a new version, and then binds a chat or null. Choices that are
 * still waiting compare their version with the current one, so late answers cannot bind over newer
 * ones.
 */
import { cancelChat, stopThenArchiveChat } from "@zova/client/stop-chat";
import { z } from "zod";
import type { ChatTurns } from "./chat-turns.ts";
import { requireArchivableRendererChat, requireSelectedRendererChat } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import { bindChat, type ChatDesk, invalidateSelection } from "./selected-chat.ts";
import { stopAll } from "./stop-all.ts";

const PortfolioQuery = z.strictObject({ status: z.enum(["active", "archived"]) });

/** Chats as the windows make, choose, read, name, stop and put them away. */
export function registerChatLifecycle(
  { handle }: RequestHandlers,
  desk: ChatDesk & { readonly turns: Pick<ChatTurns, "forget"> },
): void {
  handle("createChat", async ({ workspacePath }) => {
    const chat = await desk.client.createChat({ workspacePath });
    // Invalidated only once the chat exists, so a failed creation leaves the selection alone. A
    // selectChat still waiting for its answer then finds a newer version and doesn't bind over the
    // new chat.
    invalidateSelection(desk);
    bindChat(desk, chat.id);
    return chat;
  });

  handle("selectChat", ({ chatId }) => selectChat(desk, chatId));

  handle("listChats", () => desk.client.listChats());

  handle("getChat", ({ chatId }) => desk.client.getChat(chatId));

  handle("updateChat", ({ chatId, title }) => {
    requireSelectedRendererChat(desk.selection.chatId, chatId);
    return desk.client.updateChat({ chatId, title });
  });

  handle("cancelChat", async ({ chatId }) => {
    const chat = await desk.client.getChat(chatId);
    return cancelChat(desk.client, chat.id);
  });

  handle("archiveChat", async ({ chatId }) => {
    const { chat, alreadyArchived } = await requireArchivableRendererChat(desk.client, chatId);
    // An archived chat isn't stopped again, but the steps below still run for it: its turn notes
    // are dropped, and it is deselected if it was selected.
    const archived = alreadyArchived ? chat : await stopThenArchiveChat(desk.client, chat.id);
    desk.turns.forget(chat.id);
    if (desk.selection.chatId === chat.id) {
      invalidateSelection(desk);
      bindChat(desk, null);
    }
    return archived;
  });

  handle("stopAll", () => stopAll(desk.client));

  handle("getPortfolio", (request) => {
    const { data } = PortfolioQuery.safeParse(request);
    if (!data) throw new Error("Choose a portfolio status: active or archived.");
    return desk.client.getPortfolio(data);
  });
}

/** The newest choice wins, whatever order the brain answers in. */
async function selectChat(desk: ChatDesk, chatId: string | null): Promise<void> {
  const version = invalidateSelection(desk);
  const bind = (id: string | null) => {
    if (desk.selection.version === version) bindChat(desk, id);
  };
  if (!chatId) return bind(null);
  try {
    const chat = await desk.client.getChat(chatId);
    // An overtaken choice ends quietly, before the archived check, so the operator gets no error
    // about a chat already left.
    if (desk.selection.version !== version) return;
    if (chat.status === "archived") throw new Error("Cannot select an archived chat.");
    bind(chat.id);
  } catch (error) {
    // A failed choice leaves no chat selected, unless a newer choice was made meanwhile. The
    // caller gets the error in both cases.
    bind(null);
    throw error;
  }
}
