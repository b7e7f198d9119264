/*
 * Serves the windows' requests about chats and keeps the desktop's selection in step with them.
 * Creating, selecting and archiving the selected chat first invalidate the selection and then bind
 * the new one. Answers that arrive late are held against the selection's version, so an old
 * request can't undo a newer choice or show its output.
 */
import {
  requireArchivableRendererChat,
  requireRendererDispatchJob,
  requireSelectedRendererChat,
} from "../lib/renderer-chat-scope.ts";
import type { RequestHandlers } from "../lib/request-handlers.ts";
import type { Desktop } from "./context.ts";
import { bindChat, invalidateSelection } from "./selection.ts";

/** Chats as the windows make, choose, read, name and put them away. */
export function registerChatRequests({ handle }: RequestHandlers, desktop: Desktop): void {
  handle("createChat", async ({ workspacePath }) => {
    const chat = await desktop.client.createChat({ workspacePath });
    // Comes after the brain's answer, so a failed creation leaves the selection as it was.
    invalidateSelection(desktop);
    bindChat(desktop, chat.id);
    return chat;
  });

  handle("selectChat", ({ chatId }) => selectChat(desktop, chatId));

  handle("listChats", () => desktop.client.listChats());

  handle("getChat", ({ chatId }) => desktop.client.getChat(chatId));

  handle("updateChat", ({ chatId, title }) => {
    requireSelectedRendererChat(desktop.selection.chatId, chatId);
    return desktop.client.updateChat({ chatId, title });
  });

  handle("archiveChat", async ({ chatId }) => {
    const { chat, alreadyArchived } = await requireArchivableRendererChat(desktop.client, chatId);
    const archived = alreadyArchived ? chat : await desktop.client.archiveChat(chat.id);
    // The selection is read after the waiting, so a chat chosen meanwhile stays selected.
    if (desktop.selection.chatId === chat.id) {
      invalidateSelection(desktop);
      bindChat(desktop, null);
    }
    return archived;
  });

  handle("streams", async ({ taskId, runId, afterSeq, limit, latest }) => {
    const { client, selection } = desktop;
    const page = { afterSeq, limit, latest };
    // A run goes before a task. A refused run gives an empty list, but an error while listing its
    // chunks still reaches the window. Without a run, the task id must equal the selected chat's
    // id.
    const chunks = runId
      ? await requireRendererDispatchJob(client, selection.chatId, runId).then(
          (job) => client.listStreamChunks({ runId: job.id, ...page }),
          () => [],
        )
      : selection.chatId && taskId === selection.chatId
        ? await client.listStreamChunks({ taskId, ...page })
        : [];
    // Compares the selection taken at the start with the present one. This needs a change to put a
    // new object in place; altered in place, both sides would be equal.
    return desktop.selection.version === selection.version ? chunks : [];
  });
}

/** The newest choice wins, whatever order the brain answers in. */
async function selectChat(desktop: Desktop, chatId: string | null): Promise<void> {
  // Taken before the request, so that a later choice makes this version old at once.
  const version = invalidateSelection(desktop);
  const bind = (id: string | null) => {
    if (desktop.selection.version === version) bindChat(desktop, id);
  };
  if (!chatId) return bind(null);
  try {
    const chat = await desktop.client.getChat(chatId);
    // An overtaken choice ends quietly, even if its chat is archived.
    if (desktop.selection.version !== version) return;
    if (chat.status === "archived") throw new Error("Cannot select an archived chat.");
    bind(chat.id);
  } catch (error) {
    // Clears the selection only while this choice is the newest; the error is passed on either
    // way.
    bind(null);
    throw error;
  }
}
