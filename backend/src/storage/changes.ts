import { EventEmitter } from "node:events";

/** Tells those who wait for something that it may have happened. They read again to learn what. */
export interface Changes {
  announce(topic: string): void;
  /** Settles at the first announcement of a topic, after the time, or when the signal ends the wait. */
  wait(topics: readonly string[], timeoutMs: number, signal: AbortSignal): Promise<void>;
}

export function createChanges(): Changes {
  const emitter = new EventEmitter().setMaxListeners(0);
  return {
    announce: (topic) => void emitter.emit(topic),
    wait: (topics, timeoutMs, signal) =>
      new Promise((resolve) => {
        if (signal.aborted) return resolve();
        const settle = () => {
          clearTimeout(timer);
          signal.removeEventListener("abort", settle);
          for (const topic of topics) emitter.off(topic, settle);
          resolve();
        };
        const timer = setTimeout(settle, timeoutMs);
        signal.addEventListener("abort", settle);
        for (const topic of topics) emitter.on(topic, settle);
      }),
  };
}
