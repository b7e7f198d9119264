import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { fleetVendorIds } from "@zova/contracts/vendors/vendor-sets";
import type { Store } from "../storage/store.ts";
import { probeVendor } from "./probe-vendor.ts";

export interface ReadinessReport {
  vendors: VendorReadiness[];
  checkedAt: string;
}

let latest: Promise<ReadinessReport> | undefined;
let running = false;

/** The last report, or a new one when asked for. Everybody who asks during a probe gets that one. */
export function readinessOf(store: Store, refresh: boolean): Promise<ReadinessReport> {
  if (latest && (running || !refresh)) return latest;
  running = true;
  const checkedAt = store.now();
  latest = Promise.all(fleetVendorIds().map((vendor) => probeVendor(vendor))).then((vendors) => ({
    vendors,
    checkedAt,
  }));
  void latest.finally(() => {
    running = false;
  });
  return latest;
}
