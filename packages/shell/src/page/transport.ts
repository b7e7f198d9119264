/*
 * Gives the page requests, messages, subscriptions and ports over one outgoing function, and gives
 * the main process the object it calls in return. A request waits under its number until `answer`
 * or `refuse` settles it; a push goes to the channel's subscribers or is kept for the first one.
 * Both halves share the maps of one call, so they work only as a pair.
 */
import type { PagePort, PageTransport } from "../shell.ts";
import type { FromPage, Packed, PageReceiver } from "./wire.ts";

type Listener = (value: unknown, port?: PagePort) => void;

/** Runs in the page: everything it uses is inside it, because only its source text gets there. */
export function openTransport(
  tell: (message: FromPage) => void,
  pageArguments: readonly string[],
): { transport: PageTransport; receiver: Omit<PageReceiver, "askPerson"> } {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, Set<Listener>>();
  /** What was pushed before the page had come so far as to listen at all. */
  const unheard = new Map<string, unknown[]>();
  const UNHEARD_MAX = 100;
  const ports = new Map<number, { receive(frame: unknown): void }>();
  let lastRequest = 0;

  // `[1, undefined]` becomes `[[1], []]`, which keeps each argument in its place.
  const pack = (args: readonly unknown[]): Packed => args.map((value) => (value === undefined ? [] : [value]));

  /** One listener's fault must not keep the value from the others. */
  const callSafely = (call: () => void): void => {
    try {
      call();
    } catch (error) {
      reportError(error);
    }
  };

  const openPort = (id: number): PagePort => {
    const early: unknown[] = [];
    let listener: ((frame: unknown) => void) | undefined;
    // Frames that come before `onFrame` is called are kept and handed over in order.
    ports.set(id, { receive: (frame) => (listener ? listener(frame) : void early.push(frame)) });
    return {
      post: (frame) => {
        if (ports.has(id)) tell(["frame", id, frame]);
      },
      onFrame: (next) => {
        listener = next;
        for (const frame of early.splice(0)) next(frame);
      },
      close: () => {
        // Being in the map means being open: a second close, or one after the main process closed
        // the port, tells nothing.
        if (ports.delete(id)) tell(["closePort", id]);
      },
    };
  };

  return {
    transport: {
      pageArguments,
      request: (channel, args) =>
        new Promise((resolve, reject) => {
          const id = ++lastRequest;
          // Stands before the entry in `waiting`: arguments that JSON can't hold, such as `1n`,
          // throw here, which rejects the promise and leaves no entry behind.
          tell(["request", id, channel, pack(args)]);
          waiting.set(id, { resolve, reject });
        }),
      send: (channel, args) => tell(["send", channel, pack(args)]),
      subscribe: (channel, listener) => {
        // A wrapper of its own for each subscription, so that one listener may subscribe twice.
        const own: Listener = (value, port) => listener(value, port);
        const group = listeners.get(channel) ?? new Set();
        listeners.set(channel, group.add(own));
        // Runs after `subscribe` has returned, when the caller already holds the function that
        // ends the subscription.
        for (const value of unheard.get(channel) ?? []) queueMicrotask(() => callSafely(() => own(value)));
        unheard.delete(channel);
        return () => void group.delete(own);
      },
      expose: (name, value) =>
        void Object.defineProperty(window, name, { value: Object.freeze(value), enumerable: true }),
    },
    receiver: {
      answer: (id, value) => {
        waiting.get(id)?.resolve(value);
        waiting.delete(id);
      },
      refuse: (id, message) => {
        waiting.get(id)?.reject(new Error(message));
        waiting.delete(id);
      },
      push: (channel, value, portId) => {
        // A group whose last listener has left still counts, so later values are dropped, not
        // kept.
        if (!listeners.has(channel) && portId === undefined) {
          unheard.set(channel, [...(unheard.get(channel) ?? []), value].slice(-UNHEARD_MAX));
          return;
        }
        const group = [...(listeners.get(channel) ?? [])];
        const port = portId === undefined ? undefined : openPort(portId);
        if (port && group.length === 0) port.close();
        for (const listener of group) callSafely(() => listener(value, port));
      },
      frames: (id, frames) => {
        for (const frame of frames) callSafely(() => ports.get(id)?.receive(frame));
      },
      closePort: (id) => void ports.delete(id),
    },
  };
}
