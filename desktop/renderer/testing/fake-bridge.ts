import { expose } from "../../bridge/bridge.ts";
import { type BridgeEventChannel, channelOf, REQUEST_METHODS, type RequestMethod } from "../../shared/channels.ts";
import type { DesktopState } from "../../shared/desktop-state.ts";
import type { PushEvents, RequestAnswer, SentValues } from "../../shared/requests.ts";
import { onlineState } from "./desktop-fixtures.ts";

type Answers = {
  [M in RequestMethod]?: (...sent: SentValues<M>) => RequestAnswer<M> | Promise<RequestAnswer<M>>;
};

export interface FakeDesktop {
  /** What the next poll reads: replace it to change the world. */
  state: DesktopState;
  /** What the page asked for, oldest first, with the values as the main process gets them. */
  readonly calls: { method: string; sent: readonly unknown[] }[];
  /** The main process's side; a method without an answer is refused. Add and replace them at any time. */
  readonly answers: Answers;
  push<C extends BridgeEventChannel>(channel: C, value: PushEvents[C]): void;
}

declare global {
  interface Window {
    fakeDesktop: FakeDesktop;
  }
}

/** Gives the page the real bridge with a scripted main process behind it, also as `window.fakeDesktop`. */
export function installFakeBridge(state: DesktopState = onlineState(), answers: Answers = {}): FakeDesktop {
  const methods = new Map(REQUEST_METHODS.map((method) => [channelOf(method), method]));
  const listeners = new Map<string, Set<(value: unknown) => void>>();
  let appearance = { themeSource: "system", dark: false, vibrancy: false, reducedTransparency: false, seq: 0 } as const;

  const fake: FakeDesktop = {
    state,
    calls: [],
    answers: {
      getState: () => fake.state,
      getDeskAppearance: () => appearance,
      setDeskTheme: (themeSource) => {
        const dark =
          themeSource === "system" ? matchMedia("(prefers-color-scheme: dark)").matches : themeSource === "dark";
        appearance = { ...appearance, themeSource, dark, seq: appearance.seq + 1 } as typeof appearance;
        return appearance;
      },
      selectChat: () => undefined,
      ...answers,
    },
    push(channel, value) {
      for (const listener of listeners.get(channel) ?? []) listener(value);
    },
  };

  expose({
    pageArguments: [],
    async request(channel, args) {
      const method = methods.get(channel)!;
      fake.calls.push({ method, sent: args });
      const answer = fake.answers[method] as ((...sent: readonly unknown[]) => unknown) | undefined;
      if (!answer) throw new Error(`No answer is scripted for ${method}.`);
      return answer(...args);
    },
    send(channel, args) {
      fake.calls.push({ method: channel, sent: args });
    },
    subscribe(channel, listener) {
      const heard = listeners.get(channel) ?? new Set();
      listeners.set(channel, heard.add(listener));
      return () => heard.delete(listener);
    },
    expose(name, value) {
      Object.defineProperty(window, name, { value });
    },
  });
  window.fakeDesktop = fake;
  return fake;
}
