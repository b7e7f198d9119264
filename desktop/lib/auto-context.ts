import { autoContext } from "@zova/client/auto-context";
import { requireRendererTask } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import type { ChatDesk } from "./selected-chat.ts";

/** The place in the code that a task is about. What can't be read tells nothing of it. */
export function registerAutoContext({ handle }: RequestHandlers, desk: ChatDesk): void {
  handle("autoContext", async ({ taskId }) => {
    if (!taskId) return null;
    const { client, selection } = desk;
    await requireRendererTask(client, selection.chatId, taskId);
    const [task, notes] = await Promise.all([
      client.getTaskDetail(taskId).catch(() => ({ title: "", handoffs: [] })),
      client.recallRelatedToTask(taskId).catch(() => []),
    ]);
    return desk.selection.version === selection.version ? autoContext({ ...task, notes }) : null;
  });
}
