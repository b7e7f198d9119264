/*
 * Keeps the launch profile of each vendor's lane as a row of numbered versions. Reading picks the
 * highest number, and saving adds the next one and records an event.
 */
import { type LaneProfile, laneProfileSchema } from "@zova/contracts/vendors/lane-profile";
import { isVendorId, type VendorId } from "@zova/contracts/vendors/vendor-id";
import { publicVendorIds } from "@zova/contracts/vendors/vendor-sets";
import { recordEvent } from "../events/events.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";

/** One for each vendor, under the vendor's own name. */
export function listLanes(): { id: string; key: VendorId }[] {
  return publicVendorIds().map((vendor) => ({ id: vendor, key: vendor }));
}

export function getLaneProfile(store: Store, laneId: string): { profile: LaneProfile; version: number } {
  // The query below relies on refuse not returning.
  if (!isVendorId(laneId)) refuse(404, "lane.not_found", "This lane doesn't exist.");
  const row = store.get<{ profile: string; version: number }>(
    "SELECT profile, version FROM lane_profiles WHERE vendor = ? ORDER BY version DESC LIMIT 1",
    [laneId],
  );
  // A lane that was never saved gets the schema's defaults as version 0, which no stored row has.
  return row ? { ...row, profile: JSON.parse(row.profile) } : { profile: laneProfileSchema.parse({}), version: 0 };
}

/** Earlier versions stay, so that it can be told how an agent was launched. */
export function putLaneProfile(store: Store, laneId: string, profile: LaneProfile): { version: number } {
  // The first save gives 0 + 1 = 1, the next 2. This read also refuses an unknown lane before
  // anything is written.
  const version = getLaneProfile(store, laneId).version + 1;
  store.insert("lane_profiles", { vendor: laneId, version, profile: JSON.stringify(profile), at: store.now() });
  recordEvent(store, { kind: "lane.profile.updated", laneId, message: `Profile ${version}` });
  return { version };
}
