import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
export type Command = keyof Commands;
export type Answer<C extends Command> = Commands[C]["returnType"];
export type EventName = keyof Events;
export type EventOf<E extends EventName> = Events[E][0];

/** What one call or listener speaks to: the browser itself, or one page of it. */
export interface Session {
  readonly id: string | undefined;
  send<C extends Command>(command: C, ...params: Commands[C]["paramsType"]): Promise<Answer<C>>;
  /** For a command whose failure only means that the page or Chromium has gone. */
  tell<C extends Command>(command: C, ...params: Commands[C]["paramsType"]): void;
  on<E extends EventName>(event: E, listener: (event: EventOf<E>) => void): void;
}

export interface ChromiumPipe {
  readonly browser: Session;
  session(id: string): Session;
  onEnd(listener: () => void): void;
}

interface Pending {
  command: string;
  session: string | undefined;
  resolve(value: never): void;
  reject(error: Error): void;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: EventName;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

/** Speaks the DevTools protocol over a pair of pipes: JSON texts that end with a zero byte. */
export function speakOverPipe(input: Writable, output: Readable): ChromiumPipe {
  const pending = new Map<number, Pending>();
  const listeners = new Map<string, ((event: never) => void)[]>();
  const endListeners: (() => void)[] = [];
  let lastId = 0;
  let ended = false;

  const send = <C extends Command>(session: string | undefined, command: C, params: unknown): Promise<Answer<C>> => {
    if (ended) return Promise.reject(new Error(`${command}: Chromium has ended`));
    return new Promise((resolve, reject) => {
      const message = { id: ++lastId, method: command, params, sessionId: session };
      pending.set(message.id, { command, session, resolve, reject });
      input.write(`${JSON.stringify(message)}\0`);
    });
  };

  const sessionOf = (id: string | undefined): Session => ({
    id,
    send: (command, ...params) => send(id, command, params[0]),
    tell: (command, ...params) => void send(id, command, params[0]).catch(() => {}),
    on(event, listener) {
      const key = listenerKey(id, event);
      listeners.set(key, [...(listeners.get(key) ?? []), listener]);
    },
  });

  const receive = (message: Message): void => {
    if (message.id !== undefined) {
      const call = pending.get(message.id);
      pending.delete(message.id);
      if (message.error) call?.reject(new Error(`${call.command}: ${message.error.message}`));
      else call?.resolve(message.result as never);
      return;
    }
    for (const listener of listeners.get(listenerKey(message.sessionId, message.method)) ?? [])
      try {
        listener(message.params as never);
      } catch (error) {
        // Thrown on its own: the messages after this one still count.
        process.nextTick(() => {
          throw error;
        });
      }
    if (message.method === "Target.detachedFromTarget") forget((message.params as { sessionId: string }).sessionId);
  };

  /** Chromium leaves the calls of a closed page unanswered. */
  const forget = (session: string): void => {
    for (const key of listeners.keys()) if (key.startsWith(`${session} `)) listeners.delete(key);
    for (const [id, call] of pending) {
      if (call.session !== session) continue;
      pending.delete(id);
      call.reject(new Error(`${call.command}: the window was closed`));
    }
  };

  const end = (): void => {
    if (ended) return;
    ended = true;
    for (const call of pending.values()) call.reject(new Error(`${call.command}: Chromium has ended`));
    pending.clear();
    for (const listener of endListeners) listener();
  };

  // A write to a Chromium that just died must not throw; the end of the output tells the rest.
  input.on("error", () => {});
  output.on("data", splitMessages(receive)).on("error", end).on("close", end);

  return {
    browser: sessionOf(undefined),
    session: sessionOf,
    onEnd: (listener) => void endListeners.push(listener),
  };
}

const listenerKey = (session: string | undefined, event: string | undefined): string => `${session ?? ""} ${event}`;

/** Decodes whole messages only, because a chunk may end inside a character. */
function splitMessages(receive: (message: Message) => void): (chunk: Buffer) => void {
  let parts: Buffer[] = [];
  return (chunk) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end));
      start = end + 1;
      const text = Buffer.concat(parts).toString("utf8");
      parts = [];
      receive(JSON.parse(text));
    }
    if (start < chunk.length) parts.push(chunk.subarray(start));
  };
}
