import { seatFirstFleet } from "../fleet/fleet.ts";
import { awaitRunners } from "../runners/runner-hosts.ts";
import type { Store } from "../storage/store.ts";

/** Brings the data into order before anybody can ask: what a new database needs, and what a crash left open. */
export function settle(store: Store): void {
  store.write(() => {
    seatFirstFleet(store);
    awaitRunners(store);
  });
}
