import type { MessagePortEnd } from "./shell.ts";

/** How a port reaches the page that got its other end. */
export interface PortLink {
  /** Resolves when the page has run its listeners. */
  deliver(frames: readonly string[]): Promise<void>;
  close(): void;
}

export interface Port extends MessagePortEnd {
  connect(link: PortLink): void;
  receive(frame: unknown): void;
  /** The page closed its end, or ended itself. */
  lose(): void;
}

/** Above this much waiting text `write` answers false. */
const LAGGING_AT = 1024 * 1024;
const MOST_PER_DELIVERY = 64 * 1024;
const DELIVERIES_AT_ONCE = 4;

export function createPort(): Port {
  let link: PortLink | undefined;
  let waiting: string[] = [];
  let waitingSize = 0;
  let underway = 0;
  let lagging = false;
  let closing = false;
  let closed = false;
  let listener: ((frame: unknown) => void) | undefined;
  const early: unknown[] = [];
  const drainListeners: (() => void)[] = [];
  const closeListeners: (() => void)[] = [];

  const lose = (): void => {
    if (closed) return;
    closed = true;
    waiting = [];
    for (const listener of closeListeners) listener();
  };

  const drain = (): void => {
    lagging = false;
    for (const listener of drainListeners) listener();
  };

  const nextBatch = (): string[] => {
    let size = 0;
    let count = 0;
    while (count < waiting.length && size < MOST_PER_DELIVERY) size += waiting[count++]!.length;
    waitingSize -= size;
    return waiting.splice(0, count);
  };

  /** A page that is busy answers late: until then frames gather here, and go together. */
  const pump = (): void => {
    if (!link || closed) return;
    while (waiting.length > 0 && underway < DELIVERIES_AT_ONCE) {
      underway++;
      link.deliver(nextBatch()).then(() => {
        underway--;
        pump();
        if (lagging && waitingSize < LAGGING_AT / 2) drain();
      }, lose);
    }
    if (closing && waiting.length === 0 && underway === 0) {
      link.close();
      lose();
    }
  };

  return {
    write(frame) {
      if (closing || closed) return false;
      const text = asLiteral(frame);
      waiting.push(text);
      waitingSize += text.length;
      lagging ||= waitingSize > LAGGING_AT;
      pump();
      return !lagging;
    },
    onFrame(next) {
      listener = next;
      for (const frame of early.splice(0)) next(frame);
    },
    onDrain: (listener) => void drainListeners.push(listener),
    onClose: (listener) => void closeListeners.push(listener),
    close() {
      closing = true;
      if (link) pump();
      else lose();
    },
    connect(to) {
      link = to;
      pump();
    },
    receive: (frame) => (listener ? listener(frame) : void early.push(frame)),
    lose,
  };
}

/** A value as JavaScript source. Only as a member name does JSON mean something else there than in a script. */
export function asLiteral(value: unknown): string {
  const json = JSON.stringify(value) ?? "undefined";
  return json.includes('"__proto__"') ? `JSON.parse(${JSON.stringify(json)})` : json;
}
