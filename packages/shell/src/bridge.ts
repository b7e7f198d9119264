/*
 * Carries messages between one window's page and the main process over a DevTools session. What
 * the page says arrives through a binding and goes on to the requests, to a port or to `onEvent`;
 * what it is told is an expression evaluated in its own context. The current context and the open
 * ports are the shared state, and both are dropped together when that context goes. The listeners
 * are in place before the Runtime domain is enabled, because enabling it reports contexts that
 * already exist.
 */
import type { EventOf, Session } from "./chromium-pipe.ts";
import { BINDING, PAGE_ORIGIN, pageScript, RECEIVER } from "./page/page-script.ts";
import type { FromPage, Packed, PageEvent, PageMessageBox, PageReceiver, PersonAnswer } from "./page/wire.ts";
import { asLiteral, type Port } from "./port.ts";
import { messageOf, type Requests } from "./requests.ts";
import type { ShellWindow } from "./shell.ts";

export interface Bridge {
  push(channel: string, value: unknown, port?: Port): void;
  askPerson(box: PageMessageBox): Promise<PersonAnswer>;
  /** The page is gone, or a new one begins. */
  reset(): void;
}

export interface BridgeOptions {
  session: Session;
  /** Also the id of the page's outermost frame. */
  targetId: string;
  /** The sender of everything that comes over this session. */
  window: ShellWindow;
  bridgeSource: string;
  pageArguments: readonly string[];
  requests: Requests;
  onEvent(event: PageEvent): void;
  log(line: string): void;
}

/** Joins one window's page with the main process. The page's session tells who speaks, never the message. */
export function installBridge(options: BridgeOptions): Bridge {
  const { session, requests, log } = options;
  const event = { sender: options.window };
  // Open ports by the number that the page knows them by. The counter goes on after a reset, so a
  // later page never gets the number of an earlier port.
  const ports = new Map<number, Port>();
  let lastPort = 0;
  /** Where the scripts of our page live; none while something else is loaded. A later process may reuse the number. */
  let world: { id: number; uniqueId: string } | undefined;

  const reset = (): void => {
    world = undefined;
    const lost = [...ports.values()];
    // Emptied before the ports are told, so that a port which calls back in here finds nothing to
    // lose a second time.
    ports.clear();
    for (const port of lost) port.lose();
  };

  /** Speaks to the world that is there now: an answer never reaches a later page. */
  const call = async (method: keyof PageReceiver, ...args: string[]): Promise<unknown> => {
    if (world === undefined) throw new Error("No page of ours is loaded.");
    // The arguments are pasted in as source text, so each must already be a literal: "answer" with
    // `3` and `"ok"` runs `answer(3,"ok")` on the receiver. Only `askPerson` waits for the page's
    // promise and brings its value back.
    const { result, exceptionDetails } = await session.send("Runtime.evaluate", {
      expression: `${RECEIVER}.${method}(${args.join(",")})`,
      uniqueContextId: world.uniqueId,
      awaitPromise: method === "askPerson",
      returnByValue: method === "askPerson",
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  };
  /** Nobody waits for it: a page that has gone needs no answer. */
  const tell = (method: keyof PageReceiver, ...args: string[]): void => void call(method, ...args).catch(() => {});

  const answerRequest = async (id: number, channel: string, args: Packed): Promise<void> => {
    // Compared by identity once the answer is there. If the page was reloaded in between, the
    // answer is dropped and can't be taken for one to a request of the new page.
    const asked = world;
    try {
      // Unpacking and turning the answer into a literal can fail too; inside the `try` that
      // becomes a refusal, and the page isn't left waiting.
      const answer = asLiteral(await requests.answer(channel, event, unpack(args)));
      if (world === asked) tell("answer", String(id), answer);
    } catch (error) {
      if (world === asked) tell("refuse", String(id), asLiteral(messageOf(error)));
    }
  };

  const receive = (message: FromPage): void => {
    switch (message[0]) {
      case "request":
        void answerRequest(message[1], message[2], message[3]);
        return;
      case "send":
        requests.hear(message[1], event, unpack(message[2]));
        return;
      case "frame":
        ports.get(message[1])?.receive(message[2]);
        return;
      case "closePort":
        ports.get(message[1])?.lose();
        ports.delete(message[1]);
        return;
      case "event":
        options.onEvent(message[1]);
    }
  };

  session.on("Runtime.executionContextCreated", ({ context }) => {
    const { isDefault, frameId } = context.auxData as { isDefault?: boolean; frameId?: string };
    // Frames inside the page, isolated worlds and pages of another origin also announce contexts;
    // none of them may become the one that is spoken to.
    if (isDefault && frameId === options.targetId && context.origin === PAGE_ORIGIN) world = context;
  });
  session.on("Runtime.executionContextsCleared", reset);
  session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
    if (executionContextId === world?.id) reset();
  });
  session.on("Runtime.bindingCalled", (call: EventOf<"Runtime.bindingCalled">) => {
    // Other contexts of the page can call the binding as well. Until a context of ours is known,
    // every message is dropped.
    if (call.name !== BINDING || call.executionContextId !== world?.id) return;
    // Catches broken JSON and what a handler throws at once; a request that fails later is
    // answered by `answerRequest`.
    try {
      receive(JSON.parse(call.payload));
    } catch (error) {
      log(`[shell] a message of a page failed: ${messageOf(error)}`);
    }
  });
  session.tell("Runtime.enable");
  session.tell("Runtime.addBinding", { name: BINDING });
  session.tell("Page.addScriptToEvaluateOnNewDocument", {
    source: pageScript(options.bridgeSource, options.pageArguments),
  });

  return {
    push(channel, value, port) {
      if (!port) return tell("push", asLiteral(channel), asLiteral(value));
      if (world === undefined) return port.lose();
      const id = ++lastPort;
      ports.set(id, port);
      tell("push", asLiteral(channel), asLiteral(value), String(id));
      // Connected only after the push has been sent, so the page has the number before the first
      // frames for it arrive.
      port.connect({
        deliver: async (frames) => void (await call("frames", String(id), `[${frames.join(",")}]`)),
        close: () => {
          ports.delete(id);
          tell("closePort", String(id));
        },
      });
    },
    askPerson: async (box) => {
      const { title, message, detail, buttons, defaultId, cancelId, entry } = box;
      // Copies the named fields only, so that anything else on the box stays out of the page.
      const question = { title, message, detail, buttons, defaultId, cancelId, entry };
      return (await call("askPerson", asLiteral(question))) as PersonAnswer;
    },
    reset,
  };
}

/**
 * Each argument comes in an array of its own; an empty one yields `undefined`, which JSON can't
 * express.
 */
const unpack = (args: Packed): unknown[] => args.map(([value]) => value);
