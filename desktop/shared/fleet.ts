import { fleetVendorIds } from "@zova/contracts/vendors/vendor-sets";

/** The vendors whose workers the operator sizes, in the registry's order. */
export const FLEET_VENDORS: readonly string[] = fleetVendorIds();
export const FLEET_MAX = 3;

export type FleetCounts = Record<string, number>;

export function clampFleetCount(count: number): number {
  return Number.isFinite(count) ? Math.min(Math.max(Math.trunc(count), 0), FLEET_MAX) : 0;
}

/** Counts for every vendor of the fleet, with one of them a step up or down. */
export function stepFleet(counts: FleetCounts, vendor: string, step: 1 | -1): FleetCounts {
  const current = Object.fromEntries(FLEET_VENDORS.map((id) => [id, clampFleetCount(counts[id] ?? 0)]));
  const stepped = FLEET_VENDORS.includes(vendor) ? clampFleetCount(current[vendor]! + step) : 0;
  return { ...current, [vendor]: stepped };
}

/** Whether a consent for these vendors covers the whole fleet. */
export function isGlobalStandingConsent(vendors: readonly string[]): boolean {
  return FLEET_VENDORS.length > 0 && FLEET_VENDORS.every((vendor) => vendors.includes(vendor));
}
