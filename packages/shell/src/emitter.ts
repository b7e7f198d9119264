import type { Unsubscribe } from "./shell.ts";

export interface Emitter<T> {
  add(listener: (value: T) => void): Unsubscribe;
  emit(value: T): void;
}

export function createEmitter<T>(): Emitter<T> {
  const listeners = new Set<{ call(value: T): void }>();
  return {
    add(call) {
      // A record of its own for each subscription, so that one function may listen twice.
      const entry = { call };
      listeners.add(entry);
      return () => void listeners.delete(entry);
    },
    emit(value) {
      for (const { call } of [...listeners]) call(value);
    },
  };
}
