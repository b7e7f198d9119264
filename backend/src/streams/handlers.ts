import type { streamOperations } from "@zova/client/operations/streams";
import type { Handlers } from "../http/call.ts";
import { claimChunk, readChunks, topicOf } from "./streams.ts";

export const streamHandlers: Handlers<keyof typeof streamOperations> = {
  listStreamChunks: async ({ store, input, signal }) => {
    const chunks = readChunks(store, input);
    if (chunks.length > 0 || input.waitMs === 0) return { chunks };
    await store.wait([topicOf(input)], input.waitMs, signal);
    return { chunks: readChunks(store, input) };
  },
  claimStreamChunk: ({ store, input }) => ({ claimed: claimChunk(store, input) }),
};
