import { probeVendor } from "@zova/adapters/probe-vendor";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { fleetVendorIds } from "@zova/contracts/vendors/vendor-sets";
import type { Store } from "../storage/store.ts";
import { quotaOf } from "./quota.ts";

interface ReadinessReport {
  vendors: VendorReadiness[];
  checkedAt: string;
}

let known: ReadinessReport | undefined;
let probing: Promise<ReadinessReport> | undefined;

/** The last report, or a new one when asked for, with the limits that hold now. */
export async function readinessOf(store: Store, refresh: boolean): Promise<ReadinessReport> {
  const { vendors, checkedAt } = await probeVendors(store, refresh);
  return { vendors: vendors.map((row) => withQuota(row, quotaOf(store, row.vendor))), checkedAt };
}

/** A probe takes seconds: only who asks for a new report, or is the first to ask, waits for it. */
async function probeVendors(store: Store, refresh: boolean): Promise<ReadinessReport> {
  if (known && !refresh) return known;
  probing ??= probeAll(store.now()).finally(() => {
    probing = undefined;
  });
  return probing;
}

async function probeAll(checkedAt: string): Promise<ReadinessReport> {
  const vendors = await Promise.all(fleetVendorIds().map((vendor) => probeVendor(vendor)));
  known = { vendors, checkedAt };
  return known;
}

function withQuota(row: VendorReadiness, quota: VendorReadiness["quota"]): VendorReadiness {
  return quota ? { ...row, quota } : row;
}
