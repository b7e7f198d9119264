/*
 * Serves reads of a stream, which can wait for it to grow, and the writing of claimed chunks. The
 * read looks first, waits on the stream's topic only if nothing is there, then looks once more.
 */
import type { streamOperations } from "@zova/client/operations/streams";
import type { Handlers } from "../http/call.ts";
import type { Store } from "../storage/store.ts";
import { claimChunk, readChunks, topicOf } from "./streams.ts";

export const streamHandlers: Handlers<keyof typeof streamOperations> = {
  listStreamChunks: async ({ store, input, signal }) => {
    const chunks = readChunks(store, input);
    if (chunks.length > 0 || input.waitMs === 0 || isOver(store, input.runId)) return { chunks };
    await store.wait(topicOf(input), input.waitMs, signal);
    // After one wake or a timeout it answers whatever is there, so the list can still be empty.
    return { chunks: readChunks(store, input) };
  },
  claimStreamChunk: ({ store, input }) => ({ claimed: claimChunk(store, input) }),
};

/** Nobody has to wait for the next word of an agent that ended. */
function isOver(store: Store, runId: string | undefined): boolean {
  const sql = "SELECT 1 FROM dispatch_jobs WHERE id = ? AND ended_at IS NOT NULL";
  return runId !== undefined && store.get(sql, [runId]) !== undefined;
}
