import type { ZovaBridge } from "../../shared/requests.ts";
import { keepUnchanged } from "../keep-unchanged.ts";
import { createStateStore, type StateStore } from "../workspace/state-store.ts";
import { type AppState, initialAppState, settleAppState } from "./app-state.ts";
import { createDesktopReader } from "./read-desktop.ts";
import { createStore, type Store } from "./store.ts";

/** One window's program: what it knows, and the ways to change it. Every action takes it as its first argument. */
export interface App {
  readonly zova: ZovaBridge;
  readonly state: Store<AppState>;
  /** Reads the desktop's state; a `tick` after a change shows its effect at once. */
  readonly poll: StateStore;
}

export function createApp(zova: ZovaBridge): App {
  const state = createStore(initialAppState(), settleAppState);
  const poll = createStateStore({
    fetchState: createDesktopReader(zova),
    onChange: ({ state: desktop, tabs }) => state.set({ desktop, jobTabs: keepUnchanged(state.get().jobTabs, tabs) }),
  });
  return { zova, state, poll };
}

/** Settles once the window has looked at what the change did. */
export async function applied<Answer>({ poll }: App, change: Promise<Answer>): Promise<Answer> {
  const answer = await change;
  await poll.tick();
  return answer;
}
