import { probeVendor } from "@zova/adapters/probe-vendor";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { fleetVendorIds } from "@zova/contracts/vendors/vendor-sets";
import type { Store } from "../storage/store.ts";
import { quotaOf } from "./quota.ts";

export interface ReadinessReport {
  vendors: VendorReadiness[];
  checkedAt: string;
}

let latest: Promise<ReadinessReport> | undefined;
let running = false;

/** The last report, or a new one when asked for, with the limits that hold now. */
export async function readinessOf(store: Store, refresh: boolean): Promise<ReadinessReport> {
  const { vendors, checkedAt } = await probeVendors(store, refresh);
  return { vendors: vendors.map((row) => withQuota(row, quotaOf(store, row.vendor))), checkedAt };
}

/** Everybody who asks during a probe gets that one. */
function probeVendors(store: Store, refresh: boolean): Promise<ReadinessReport> {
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

function withQuota(row: VendorReadiness, quota: VendorReadiness["quota"]): VendorReadiness {
  return quota ? { ...row, quota } : row;
}
