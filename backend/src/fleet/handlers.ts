/*
 * Answers the fleet operations: seats come from the fleet module, readiness from the vendors, and
 * the switches from the settings. Resizing and freezing run inside store.write.
 */
import type { fleetOperations } from "@zova/client/operations/fleet";
import type { FleetResizerStatus } from "@zova/contracts/fleet/fleet-resizer";
import type { Handlers } from "../http/call.ts";
import { readSetting, writeSetting } from "../settings/settings.ts";
import type { Store } from "../storage/store.ts";
import { readinessOf } from "../vendors/readiness.ts";
import { getFleet, resizeFleet } from "./fleet.ts";

export const fleetHandlers: Handlers<keyof typeof fleetOperations> = {
  getFleet: ({ store }) => getFleet(store),
  setFleet: ({ store, input }) => store.write(() => resizeFleet(store, input.counts)),
  getFleetResizer: ({ store }) => resizerStatus(store),
  setFleetResizer: ({ store, input }) => {
    store.write(() => writeSetting(store, "fleetResizerFrozen", input.frozen));
    // Read back after the write, so the answer shows the stored setting.
    return resizerStatus(store);
  },
  // Uses the same report as getFleetReadinessReport, but passes on only its vendors.
  getVendorReadiness: async ({ store, input }) => ({ vendors: (await readinessOf(store, input.refresh)).vendors }),
  getFleetReadinessReport: ({ store, input }) => readinessOf(store, input.refresh),
  getWarmSessionPoolOptIn: ({ store }) => ({ enabled: readSetting(store, "warmSessions") }),
};

/** The fleet is only resized by hand so far. */
function resizerStatus(store: Store): FleetResizerStatus {
  // Only frozen comes from the settings; enabled is false and evaluations is empty whatever is
  // stored.
  return { config: { enabled: false, frozen: readSetting(store, "fleetResizerFrozen") }, evaluations: {} };
}
