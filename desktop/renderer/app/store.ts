/** State that lives outside the views, so that each of them follows only its part. */
export interface Store<State extends object> {
  get(): State;
  /** A change that leaves every member as it was is none. */
  set(change: Partial<State>): void;
  subscribe(listener: () => void): () => void;
}

/** `settle` completes each new state, such as a choice whose object has gone. */
export function createStore<State extends object>(initial: State, settle: (state: State) => State): Store<State> {
  const listeners = new Set<() => void>();
  let state = settle(initial);
  return {
    get: () => state,
    set(change) {
      const names = Object.keys(change) as (keyof State)[];
      if (names.every((name) => Object.is(change[name], state[name]))) return;
      state = settle({ ...state, ...change });
      for (const notify of listeners) notify();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
