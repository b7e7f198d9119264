/*
 * Keeps who answers and who listens on each channel, and runs them when a page's request or
 * message comes in. A request has one handler, whose result or error goes back through the
 * promise; a message goes to all listeners of its channel, and their failures end in the log.
 */
import type { RequestEvent, RequestRegistry } from "./shell.ts";

type Handler = (event: RequestEvent, ...args: unknown[]) => unknown;

export interface Requests extends RequestRegistry {
  answer(channel: string, event: RequestEvent, args: unknown[]): Promise<unknown>;
  hear(channel: string, event: RequestEvent, args: unknown[]): void;
}

export function createRequests(log: (line: string) => void): Requests {
  const handlers = new Map<string, Handler>();
  const listeners = new Map<string, Handler[]>();
  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`The channel "${channel}" has a handler already.`);
      handlers.set(channel, handler);
    },
    on(channel, listener) {
      // Makes a new list, so a listener added while `hear` runs waits for the next message.
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
    },
    // Being async, it turns a missing handler and a throwing one alike into a rejection.
    async answer(channel, event, args) {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`Nothing answers "${channel}".`);
      return handler(event, ...args);
    },
    hear(channel, event, args) {
      for (const listener of listeners.get(channel) ?? [])
        callAsync(() => listener(event, ...args)).catch((error) =>
          log(`[shell] the message "${channel}" failed: ${messageOf(error)}`),
        );
    },
  };
}

/** Turns whatever a listener throws, now or later, into a rejection. */
const callAsync = async (call: () => unknown): Promise<unknown> => call();

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
