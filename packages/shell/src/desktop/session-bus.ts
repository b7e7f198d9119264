import type * as DBus from "@jellybrick/dbus-next";
import { createEmitter } from "../emitter.ts";
import type { Unsubscribe } from "../shell.ts";

/** An object of another program on the bus. */
export interface Service {
  destination: string;
  path: string;
  interface: string;
}

export interface BusCall {
  path: string;
  interface: string;
  member: string;
  body: unknown[];
}

export type BusAnswer = readonly [signature: string, ...body: unknown[]];

/** The desktop's message bus, without its introspection: every call names its signature. */
export interface SessionBus {
  call(service: Service, member: string, signature?: string, ...body: unknown[]): Promise<unknown[]>;
  emit(path: string, from: string, member: string, signature?: string, ...body: unknown[]): void;
  onSignal(from: string, member: string, listener: (body: unknown[], path: string) => void): Unsubscribe;
  /** Answers other programs' calls; null leaves one to the next handler. */
  serve(answer: (call: BusCall) => BusAnswer | null): void;
  variant(signature: string, value: unknown): unknown;
  close(): void;
}

const CONNECT_LIMIT_MS = 500;

/** The bus itself, which knows who is there. */
export const BUS: Service = {
  destination: "org.freedesktop.DBus",
  path: "/org/freedesktop/DBus",
  interface: "org.freedesktop.DBus",
};

/** Null where there is no bus, or one that doesn't answer. */
export async function connectSessionBus(): Promise<SessionBus | null> {
  if (!process.env.DBUS_SESSION_BUS_ADDRESS) return null;
  const dbus = await import("@jellybrick/dbus-next");
  const bus = dbus.sessionBus();
  const connected = await new Promise<boolean>((resolve) => {
    bus.once("connect", () => resolve(true));
    // Stays for good: a bus that ends later must not end this program.
    (bus as NodeJS.EventEmitter).on("error", () => resolve(false));
    setTimeout(resolve, CONNECT_LIMIT_MS, false);
  });
  if (!connected) {
    bus.disconnect();
    return null;
  }
  return speakOver(dbus, bus);
}

function speakOver({ Message, MessageType, Variant }: typeof DBus, bus: DBus.MessageBus): SessionBus {
  const call: SessionBus["call"] = async (service, member, signature = "", ...body) => {
    const answer = await bus.call(new Message({ ...service, member, signature, body }));
    return answer?.body ?? [];
  };
  const signals = createEmitter<DBus.Message>();
  bus.on("message", (message) => {
    if (message.type === MessageType.SIGNAL) signals.emit(message);
  });
  return {
    call,
    emit: (path, from, member, signature = "", ...body) =>
      bus.send(Message.newSignal(path, from, member, signature, body)),
    onSignal(from, member, listener) {
      call(BUS, "AddMatch", "s", `type='signal',interface='${from}',member='${member}'`).catch(() => {});
      return signals.add((message) => {
        if (message.interface === from && message.member === member) listener(message.body ?? [], message.path ?? "");
      });
    },
    serve(answer) {
      bus.addMethodHandler((message) => {
        const { path = "", interface: from = "", member = "", body = [] } = message;
        const result = answer({ path, interface: from, member, body } as BusCall);
        if (!result) return false;
        const [signature, ...values] = result;
        bus.send(Message.newMethodReturn(message, signature, values));
        return true;
      });
    },
    variant: (signature, value) => new Variant(signature, value),
    close: () => bus.disconnect(),
  };
}

/** Values of unknown kind come wrapped, sometimes twice. */
export function unwrap(value: unknown): unknown {
  return typeof value === "object" && value !== null && "signature" in value && "value" in value
    ? unwrap(value.value)
    : value;
}
