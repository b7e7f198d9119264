import { type ChunkRecord, createChunkQueue } from "./chunk-queue.ts";

const PERIOD_MS = 200;
/** This much is written at once. */
const FULL_LENGTH = 32 * 1024;
/** An agent that is this far ahead waits. */
const MOST_LENGTH = 1024 * 1024;

interface StreamWriterOptions {
  /** Stores a batch for good. Rejects only when that can never be. */
  store(batch: number, chunks: ChunkRecord[]): Promise<unknown>;
  clean(text: string): string;
  /** The brain doesn't take this job's stream any more. */
  onRefused(error: unknown): void;
}

/** Brings what an agent does into the job's stream: the first words at once, then a batch every 200 ms. */
export function createStreamWriter({ store, clean, onRefused }: StreamWriterOptions) {
  const queue = createChunkQueue(clean);
  let batch = 0;
  let nextAt = 0;
  let last = false;
  let refused = false;
  let sending: Promise<void> | undefined;
  let hurry = () => {};

  async function send(): Promise<void> {
    try {
      while (!queue.isEmpty()) {
        if (!last && queue.length() < FULL_LENGTH) await pause(nextAt - performance.now());
        nextAt = performance.now() + PERIOD_MS;
        const chunks = queue.takeBatch(last);
        if (chunks.length > 0) await store(++batch, chunks);
      }
    } catch (error) {
      refused = true;
      onRefused(error);
    } finally {
      sending = undefined;
    }
  }

  /** Records that come together go together, so even the shortest pause is one. */
  function pause(ms: number): Promise<void> {
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, ms);
      hurry = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }

  function start(): Promise<void> | undefined {
    if (!refused && !queue.isEmpty()) sending ??= send();
    return sending;
  }

  return {
    /** Answers a promise when the agent has to wait for the brain. */
    write(record: ChunkRecord): Promise<void> | undefined {
      if (refused) return undefined;
      queue.add(record);
      if (queue.length() >= FULL_LENGTH) hurry();
      const sent = start();
      return queue.length() > MOST_LENGTH ? sent : undefined;
    },
    /** Answers when everything is stored. */
    async end(): Promise<void> {
      last = true;
      hurry();
      await start();
    },
  };
}
