import type { ZovaApiClient } from "@zova/client/api-client";
import { ZovaApiHttpError } from "@zova/client/api-error";
import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import type { JobTerminalQuery, JobTerminalRead, StreamQuery } from "../shared/requests.ts";
import type { BrainRevision } from "./brain-revision.ts";
import { requireRendererDispatchJob } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import type { ChatDesk } from "./selected-chat.ts";

/** What agents say, and what their terminals show. */
export function registerStreamReads(
  { handle }: RequestHandlers,
  desk: ChatDesk & { readonly revision: Pick<BrainRevision, "remember"> },
): void {
  // A window asks for what follows its last line again and again.
  const listChunks = desk.revision.remember((selected: string | null, query: StreamQuery) =>
    listRendererStreamChunks(desk.client, selected, query),
  );
  handle("streams", async (query) => {
    const { selection } = desk;
    const chunks = await listChunks(selection.chatId, query);
    return desk.selection.version === selection.version ? chunks : [];
  });

  handle("jobTerminal", (query) => readRendererJobTerminal(desk.client, desk.selection.chatId, query));
}

/** The selected chat's own stream, or that of one of its jobs; of anything else nothing. */
async function listRendererStreamChunks(
  client: Pick<ZovaApiClient, "getChat" | "getDispatchJob" | "listStreamChunks">,
  selected: string | null,
  { taskId, runId, afterSeq, limit, latest }: StreamQuery,
): Promise<StreamChunk[]> {
  const page = { afterSeq, limit, latest };
  if (runId) {
    const job = await requireRendererDispatchJob(client, selected, runId).catch(() => null);
    return job ? client.listStreamChunks({ runId: job.id, ...page }) : [];
  }
  return selected && taskId === selected ? client.listStreamChunks({ taskId, ...page }) : [];
}

async function readRendererJobTerminal(
  client: Pick<ZovaApiClient, "getDispatchJob" | "readJobTerminal">,
  selected: string | null,
  { jobId, chatId = selected ?? undefined, afterSeq, limit }: JobTerminalQuery,
): Promise<JobTerminalRead> {
  const unavailable = (reason: string, retryable = false) => ({ status: "unavailable", reason, retryable }) as const;
  if (!chatId) return unavailable("Select a chat before watching a job's console.");
  try {
    const job = await client.getDispatchJob(jobId);
    if (job.chatId !== chatId) {
      return unavailable("That dispatch is not part of this chat, so its console cannot be read here.");
    }
    return { status: "ok", ...(await client.readJobTerminal(job.id, { afterSeq, limit })) };
  } catch (error) {
    const isGone = error instanceof ZovaApiHttpError && [404, 501].includes(error.status);
    return unavailable(`ZOVA could not read this job's live console: ${(error as Error).message}`, !isGone);
  }
}
