import { EventEmitter } from "node:events";

/** Tells those who wait for something that it may have happened. They read again to learn what. */
export interface Changes {
  announce(topic: string): void;
  /** Settles at the next announcement of the topic, after the time, or when the signal ends the wait. */
  wait(topic: string, timeoutMs: number, signal: AbortSignal): Promise<void>;
}

export function createChanges(): Changes {
  const emitter = new EventEmitter().setMaxListeners(0);
  return {
    announce: (topic) => void emitter.emit(topic),
    wait: (topic, timeoutMs, signal) =>
      new Promise((resolve) => {
        if (signal.aborted) return resolve();
        const settle = () => {
          clearTimeout(timer);
          signal.removeEventListener("abort", settle);
          emitter.off(topic, settle);
          resolve();
        };
        const timer = setTimeout(settle, timeoutMs);
        signal.addEventListener("abort", settle);
        emitter.on(topic, settle);
      }),
  };
}
