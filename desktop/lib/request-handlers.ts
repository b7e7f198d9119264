import type { RequestEvent, RequestRegistry } from "@zova/shell/shell";
import {
  channelOf,
  OPEN_TERMINAL_CHANNEL,
  REQUEST_METHODS,
  type RequestMethod,
  requestRow,
} from "../shared/channels.ts";
import type { OpenTerminalRequest, RequestAnswer, SentValues } from "../shared/requests.ts";

export interface RequestHandlers {
  /**
   * Answers a method of the bridge. The handler gets the values that the bridge sends, then the event with the
   * window that asks. What it throws is the sentence that the person reads.
   */
  handle<M extends RequestMethod>(method: M, handler: RequestHandler<M>): void;
  onOpenTerminal(listener: (request: OpenTerminalRequest, event: RequestEvent) => void): void;
  /** Once, after every feature: what no feature answers rejects with a sentence instead of waiting for ever. */
  registerUnbuiltChannels(): void;
}

export type RequestHandler<M extends RequestMethod> = (
  ...args: [...SentValues<M>, RequestEvent]
) => RequestAnswer<M> | Promise<RequestAnswer<M>>;

export function createRequestHandlers(registry: RequestRegistry): RequestHandlers {
  const unbuilt = new Set<RequestMethod>(REQUEST_METHODS);

  return {
    handle(method, handler) {
      if (!unbuilt.delete(method)) throw new Error(`${method} has two handlers.`);
      const { sends } = requestRow(method);
      const count = typeof sends === "number" ? sends : 1;
      // A page may send fewer values or more; the event always follows the declared ones.
      const answer = handler as (...args: unknown[]) => unknown;
      registry.handle(channelOf(method), async (event, ...values) =>
        answer(...Array.from({ length: count }, (_, index) => values[index]), event),
      );
    },

    onOpenTerminal(listener) {
      registry.on(OPEN_TERMINAL_CHANNEL, (event, request) => listener(request as OpenTerminalRequest, event));
    },

    registerUnbuiltChannels() {
      for (const method of unbuilt) {
        registry.handle(channelOf(method), () => {
          throw new Error("This part of ZOVA is not built yet.");
        });
      }
      unbuilt.clear();
    },
  };
}
