/*
 * Decides whether a request from a page may touch a chat, job, task or terminal. Values from the
 * page arrive as `unknown`; those that go to the client as ids are checked for their shape first,
 * then the record is fetched and compared with the selected chat. Terminals are measured more
 * widely, against every chat noted in the ownership object, which is the only state kept here.
 * Each refusal is a thrown error, so a caller may go on only after the guard has returned or
 * resolved.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import type { Chat } from "@zova/contracts/chat/chat";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isChatTerminalSessionId, jobOfTerminalSession, parseChatTerminalSessionId } from "../shared/terminal-ids.ts";

/**
 * Anchored at both ends, so a single foreign character, such as the slash in "a/b", refuses the
 * whole id.
 */
const RECORD_ID = /^[A-Za-z0-9._:-]{1,200}$/;

type ChatReader = Pick<ZovaApiClient, "getChat">;
type JobReader = Pick<ZovaApiClient, "getChat" | "getDispatchJob">;

/** An id from a page, before it reaches the brain. */
export function requireRendererRecordId(value: unknown, noun: string): string {
  if (typeof value !== "string" || !RECORD_ID.test(value)) throw new Error(`That ${noun} is not a shape ZOVA issues.`);
  return value;
}

export function requireSelectedRendererChat(selected: string | null, chatId: unknown): string {
  // Without a selection nothing passes, not even a `null` that equals it. The strict comparison
  // also rules out values that aren't strings.
  if (!selected || chatId !== selected) throw new Error("That action is outside the selected chat.");
  return selected;
}

export async function requireActiveRendererChat(client: ChatReader, selected: string | null): Promise<Chat> {
  if (!selected) throw new Error("Select a chat before using this surface.");
  // The chat is fetched on every call, so one that was archived after its selection is noticed.
  const chat = await client.getChat(selected);
  if (chat.status === "archived") throw new Error("The selected chat is archived.");
  return chat;
}

export async function requireArchivableRendererChat(
  client: ChatReader,
  chatId: unknown,
): Promise<{ chatId: string; chat: Chat; alreadyArchived: boolean }> {
  const id = requireRendererRecordId(chatId, "chat");
  const chat = await client.getChat(id);
  // An archived chat is no error here; the flag lets the caller tell a repeated request from a
  // first one.
  return { chatId: id, chat, alreadyArchived: chat.status === "archived" };
}

export async function requireRendererDispatchJob(
  client: JobReader,
  selected: string | null,
  jobId: unknown,
): Promise<DispatchJob> {
  const id = requireRendererRecordId(jobId, "dispatch job");
  // The two lookups don't depend on each other and run together. If either fails, so does the
  // guard, and the job is returned only after both chats were compared.
  const [chat, job] = await Promise.all([requireActiveRendererChat(client, selected), client.getDispatchJob(id)]);
  if (job.chatId !== chat.id) throw new Error("That dispatch does not belong to the selected chat.");
  return job;
}

export async function requireRendererTask(
  client: Pick<ZovaApiClient, "getChat" | "listDispatchJobs">,
  selected: string | null,
  taskId: unknown,
): Promise<void> {
  const chat = await requireActiveRendererChat(client, selected);
  // The chat's own task needs no look at the jobs. The task id is only compared and never sent, so
  // it goes without a check of its shape.
  if (chat.taskId === taskId) return;
  // A task counts only when one of the at most 200 jobs asked for carries it.
  const jobs = await client.listDispatchJobs({ chatId: chat.id, limit: 200 });
  if (!jobs.some((job) => job.taskId === taskId)) throw new Error("That task does not belong to the selected chat.");
}

/** Where a coordinator is attached: the named chat, else the selected one with the bound workspace. */
export async function resolveRendererMcpAttachScope(
  client: ChatReader,
  selected: string | null,
  boundWorkspace: string | null,
  homeDirectory: string,
  request: { chatId?: unknown },
): Promise<{ chatId?: string; workspacePath: string }> {
  // Only a missing chat id falls back to the selection. A `null` counts as named and fails the
  // check of its shape.
  if (request.chatId === undefined) {
    const workspacePath = boundWorkspace ?? homeDirectory;
    return selected ? { chatId: selected, workspacePath } : { workspacePath };
  }
  const chat = await client.getChat(requireRendererRecordId(request.chatId, "chat"));
  if (chat.status === "archived") throw new Error("Cannot attach a coordinator to an archived chat.");
  // A named chat works in its own folder, whatever workspace is bound to the selection.
  return { chatId: chat.id, workspacePath: chat.workspacePath };
}

/** Every chat that was selected since the start. */
export interface RendererChatOwnership {
  note(chatId: string | null): void;
  owns(chatId: string | null): boolean;
}

export function createRendererChatOwnership(): RendererChatOwnership {
  // Chats are only ever added, so moving on to another chat doesn't take away the terminals of an
  // earlier one.
  const chats = new Set<string>();
  return {
    note(chatId) {
      if (chatId) chats.add(chatId);
    },
    // The first half answers `null` with false, which is what makes the cast in the second half
    // hold.
    owns: (chatId) => Boolean(chatId) && chats.has(chatId as string),
  };
}

/** A window may close or read a terminal only when it has worked on the terminal's chat. */
export async function authorizeRendererTerminalClose(
  client: JobReader,
  sessionId: string,
  ownership: RendererChatOwnership,
): Promise<void> {
  // There are two kinds of terminal id: one names its chat, the other a job whose chat has to be
  // looked up.
  if (isChatTerminalSessionId(sessionId)) {
    const chatId = parseChatTerminalSessionId(sessionId)?.chatId;
    if (!chatId) throw unknownTerminal();
    // The id already tells the chat, so a foreign terminal is refused without asking the client.
    if (!ownership.owns(chatId)) throw foreignTerminal();
    // The record itself isn't used; the call is there because its failure rejects the request.
    await client.getChat(chatId);
    return;
  }
  const jobId = jobOfTerminalSession(sessionId);
  if (!jobId) throw unknownTerminal();
  const job = await client.getDispatchJob(jobId);
  // Here ownership can be checked only after the lookup, as the job's record is what names the
  // chat.
  if (!ownership.owns(job.chatId)) throw foreignTerminal();
}

const unknownTerminal = () => new Error("That terminal does not belong to a known chat.");
const foreignTerminal = () => new Error("That terminal belongs to a mission this window has not opened.");
