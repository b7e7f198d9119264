import type { Pass } from "./scheduler.ts";

/** Each change follows it too; this is for what is only read. */
export const followClock: Pass = {
  name: "follow the clock",
  everyMs: 1000,
  run: (store) => void store.followClock(),
};
