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
  refuseUnbuilt(): void;
}

export type RequestHandler<M extends RequestMethod> = (
  ...args: [...SentValues<M>, RequestEvent]
) => RequestAnswer<M> | Promise<RequestAnswer<M>>;

export function createRequestHandlers(registry: RequestRegistry): RequestHandlers {
  const given = new Map<RequestMethod, (answer: Answer) => void>();
  for (const method of REQUEST_METHODS) {
    // The first window's page is there before the features are: what it asks waits for them.
    const answer = new Promise<Answer>((resolve) => given.set(method, resolve));
    const { sends } = requestRow(method);
    const count = typeof sends === "number" ? sends : 1;
    // A page may send fewer values or more; the event always follows the declared ones.
    registry.handle(channelOf(method), async (event, ...values) =>
      (await answer)(...Array.from({ length: count }, (_, index) => values[index]), event),
    );
  }

  return {
    handle(method, handler) {
      const give = given.get(method);
      if (!give) throw new Error(`${method} has two handlers.`);
      given.delete(method);
      give(handler as Answer);
    },

    onOpenTerminal(listener) {
      registry.on(OPEN_TERMINAL_CHANNEL, (event, request) => listener(request as OpenTerminalRequest, event));
    },

    refuseUnbuilt() {
      const refuse = () => {
        throw new Error("This part of ZOVA is not built yet.");
      };
      for (const give of given.values()) give(refuse);
      given.clear();
    },
  };
}

type Answer = (...values: unknown[]) => unknown;
