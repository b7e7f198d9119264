import { setTimeout as sleep } from "node:timers/promises";
import type { Chat } from "@zova/contracts/chat/chat";
import type { ZovaApiClient } from "./api-client.ts";

interface Patience {
  /** So long the jobs may take to end. */
  settleMs: number;
  pollMs: number;
}

type JobStopper = Pick<ZovaApiClient, "listDispatchJobs" | "interruptDispatchJob">;

interface CancelledChat {
  stopped: number;
  stillStopping: number;
  /** One sentence for the operator. */
  summary: string;
}

/** Stops all that works in a chat, also what starts meanwhile. */
export async function cancelChat(
  client: JobStopper,
  chatId: string,
  { settleMs, pollMs }: Patience = { settleMs: 4000, pollMs: 200 },
): Promise<CancelledChat> {
  const asked = new Set<string>();
  const deadline = Date.now() + settleMs;
  for (;;) {
    const active = await client.listDispatchJobs({ chatId, activeOnly: true });
    if (active.length === 0 || Date.now() >= deadline) return cancelled(asked.size, active.length);
    const fresh = active.filter(({ id }) => !asked.has(id));
    for (const { id } of fresh) asked.add(id);
    // One that refuses shows by still being there at the end.
    await Promise.allSettled(fresh.map(({ id }) => client.interruptDispatchJob(id)));
    await sleep(pollMs);
  }
}

/** Nothing is archived while an agent still works in the chat. */
export async function stopThenArchiveChat(
  client: JobStopper & Pick<ZovaApiClient, "archiveChat">,
  chatId: string,
  patience: Patience = { settleMs: 6000, pollMs: 200 },
): Promise<Chat> {
  const { stillStopping } = await cancelChat(client, chatId, patience);
  if (stillStopping > 0) {
    throw new Error(`${tasks(stillStopping)} still stopping in this chat. Archive it again in a moment.`);
  }
  return client.archiveChat(chatId);
}

function cancelled(asked: number, stillStopping: number): CancelledChat {
  const stopped = Math.max(0, asked - stillStopping);
  return { stopped, stillStopping, summary: summaryOf(stopped, stillStopping) };
}

function summaryOf(stopped: number, stillStopping: number): string {
  if (stillStopping > 0) return `${tasks(stillStopping)} still stopping; ${stopped} stopped.`;
  if (stopped === 0) return "Nothing was running in this chat.";
  return `Stopped ${stopped} ${stopped === 1 ? "task" : "tasks"}.`;
}

const tasks = (count: number) => (count === 1 ? "1 task is" : `${count} tasks are`);
