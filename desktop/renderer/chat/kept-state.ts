import { createContext, use, useState } from "react";

/** What the rows of a windowed list remember while they are out of sight. */
export const KeptState = createContext<Map<string, unknown>>(new Map());

/** `useState` whose value outlives the row, under a key of its own in the list. */
export function useKeptState<Value>(key: string, initial: Value): [Value, (value: Value) => void] {
  const kept = use(KeptState);
  const [value, setValue] = useState(() => (kept.has(key) ? (kept.get(key) as Value) : initial));
  const keep = (next: Value) => {
    kept.set(key, next);
    setValue(next);
  };
  return [value, keep];
}
