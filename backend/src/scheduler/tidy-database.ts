import { isHumanPresent } from "../brain/presence.ts";
import type { Pass } from "./scheduler.ts";

/** May take a moment on a large database, so it waits until nobody is looking. */
export const tidyDatabase: Pass = {
  name: "tidy the database",
  everyMs: 300_000,
  run: (store) => {
    if (isHumanPresent()) return;
    store.all("PRAGMA optimize");
    store.all("PRAGMA wal_checkpoint(TRUNCATE)");
  },
};
