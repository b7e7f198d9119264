import type { Store } from "../storage/store.ts";
import type { Principal } from "./authenticate.ts";
import { refuse } from "./refusal.ts";

/** An id that no chat has. */
const NO_CHAT = "";

/** The one chat whose records the sender may see; null stands for all of them. */
export function visibleChat(principal: Principal): string | null {
  if (principal.kind === "operator" || (principal.kind === "install" && principal.host !== null)) return null;
  return (principal.kind === "job" && principal.chatId) || NO_CHAT;
}

const chatOfHandoff = "SELECT chat_id AS id FROM handoffs JOIN tasks ON tasks.id = task_id WHERE handoffs.id = ?";

/** Input members that lead to a chat. */
const chatOf: Readonly<Record<string, string>> = {
  chatId: "SELECT id FROM chats WHERE id = ?",
  taskId: "SELECT chat_id AS id FROM tasks WHERE id = ?",
  jobId: "SELECT chat_id AS id FROM dispatch_jobs WHERE id = ?",
  runId: "SELECT chat_id AS id FROM dispatch_jobs WHERE id = ?",
  sessionId: "SELECT chat_id AS id FROM dispatch_jobs WHERE id = ?",
  approvalId: "SELECT chat_id AS id FROM approvals WHERE id = ?",
  questionId: "SELECT chat_id AS id FROM question_sets WHERE id = ?",
  messageId: "SELECT chat_id AS id FROM peer_messages WHERE id = ?",
  handoffId: chatOfHandoff,
  citedHandoffId: chatOfHandoff,
  workflowRunId: "SELECT chat_id AS id FROM workflow_runs WHERE id = ?",
};

/** Keeps agents within their chat, whatever ids they send. A list that may name a chat is narrowed to theirs. */
export function keepWithinChat(
  store: Store,
  principal: Principal,
  members: Readonly<Record<string, unknown>>,
  input: Record<string, unknown>,
): void {
  const own = visibleChat(principal);
  if (own === null) return;
  if ("chatId" in members) input.chatId ??= own;
  for (const [member, sql] of Object.entries(chatOf)) {
    const id = input[member];
    if (typeof id !== "string" || id === own) continue;
    const found: { id: string | null } | undefined = store.get(sql, [id]);
    if (found?.id !== own) refuse(403, "partition.mismatch", "Agents can only reach the chat that they work in.");
  }
}
