import { createRequire } from "node:module";
import { createEmitter, type Emitter } from "../emitter.ts";

/** A connection to the display server, for the few things that Chromium can't say to it. */
export interface X11 {
  readonly root: number;
  readonly keycodes: readonly [first: number, last: number];
  /** One protocol request by its name; rejects when the server refuses it. */
  request<T = void>(name: string, ...args: unknown[]): Promise<T>;
  readonly keyPressed: Emitter<{ keycode: number; modifiers: number }>;
  close(): void;
}

interface Client extends NodeJS.EventEmitter {
  terminate(): void;
  [request: string]: unknown;
}

interface Display {
  client: Client;
  screen: { root: number }[];
  min_keycode: number;
  max_keycode: number;
}

const KEY_PRESS = 2;

export function connectX11(): Promise<X11 | null> {
  if (!process.env.DISPLAY) return Promise.resolve(null);
  // The package brings no types.
  const x11 = createRequire(import.meta.url)("x11");
  return new Promise((resolve) => {
    const connection: Client = x11.createClient((error: Error | undefined, display: Display) => {
      resolve(error ? null : speakTo(display));
    });
    // Stays for good: a display server that ends must not throw here.
    connection.on("error", () => resolve(null));
  });
}

function speakTo({ client, screen, min_keycode, max_keycode }: Display): X11 {
  const keyPressed = createEmitter<{ keycode: number; modifiers: number }>();
  client.on("event", (event: { type: number; keycode: number; buttons: number }) => {
    if (event.type === KEY_PRESS) keyPressed.emit({ keycode: event.keycode, modifiers: event.buttons });
  });
  return {
    root: screen[0]!.root,
    keycodes: [min_keycode, max_keycode],
    request: (name, ...args) =>
      new Promise((resolve, reject) => {
        const send = client[name] as (...args: unknown[]) => void;
        send.call(client, ...args, (error: Error | null, answer: never) => {
          if (error) reject(error);
          else resolve(answer);
          // Tells the client that the error has been seen to.
          return true;
        });
      }),
    keyPressed,
    close: () => client.terminate(),
  };
}
