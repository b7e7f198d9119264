/*
 * Keeps the seats of the fleet, each a numbered place for an agent of one vendor. Whether a seat
 * works isn't stored: it follows from a running job that names the seat as its agent. Resizing
 * compares the wanted counts with the present ones, adds or retires the difference, and records an
 * event if the counts changed. Retired seats keep their row, and are listed only while such a job
 * runs.
 */
import type { Fleet, FleetAgent } from "@zova/contracts/fleet/fleet";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { fleetVendorIds, vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { recordEvent } from "../events/events.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";

/**
 * SQL gives this as 0 or 1; getFleet uses it for the counts and leaves it out of its answer.
 */
interface Seat extends Omit<FleetAgent, "status"> {
  retired: number;
}

export function getFleet(store: Store): Fleet {
  const seats = listSeats(store);
  // Leaving seats don't count, so a vendor can have count 0 and still have an agent in the list.
  const count = (vendor: string) => seats.filter((seat) => seat.vendor === vendor && !seat.retired).length;
  return {
    counts: Object.fromEntries(fleetVendorIds().map((vendor) => [vendor, count(vendor)])),
    agents: seats.map(({ retired, ...seat }) => ({ ...seat, status: seat.currentJobId === null ? "idle" : "working" })),
  };
}

/** The vendors whose agents can get work. */
export function listSeatedVendors(store: Store): VendorId[] {
  const { counts } = getFleet(store);
  return fleetVendorIds().filter((vendor) => counts[vendor]);
}

/** A seat that is given up while its agent works stays visible until the job ends. */
export function resizeFleet(store: Store, counts: Fleet["counts"]): Fleet {
  const before = getFleet(store).counts;
  // Only the vendors named in the input change; the rest keep their seats.
  for (const [vendor, wanted] of Object.entries(counts)) {
    const present = before[vendor];
    // Compared with undefined because 0 is a valid count for a known vendor.
    if (present === undefined) refuse(400, "fleet.unknown_vendor", `${vendor} is no agent that can have a seat.`);
    for (let count = present; count < wanted; count += 1) addSeat(store, vendor);
    if (wanted < present) retireSeats(store, vendor, present - wanted);
  }
  const fleet = getFleet(store);
  // Comparing as text works because both counts are built in the order of fleetVendorIds.
  if (JSON.stringify(fleet.counts) !== JSON.stringify(before)) {
    const message = Object.entries(fleet.counts).map(([vendor, count]) => `${vendorLabel(vendor)} ${count}`);
    recordEvent(store, {
      kind: "fleet.updated",
      laneId: "operator",
      message: `Fleet: ${message.join(", ")}`,
      metadata: { before, after: fleet.counts },
    });
  }
  return fleet;
}

/** Everybody starts with one seat for each agent; who removes them all keeps none. */
export function seatFirstFleet(store: Store): void {
  // Retired seats count here as well, which is how an emptied fleet stays empty.
  if (store.get("SELECT 1 FROM fleet_agents LIMIT 1")) return;
  for (const vendor of fleetVendorIds()) addSeat(store, vendor);
}

function listSeats(store: Store): Seat[] {
  return store.all<Seat>(
    `SELECT seat.id, seat.vendor, seat.name, seat.ordinal, seat.retired_at IS NOT NULL AS retired,
            job.id AS currentJobId, job.task_id AS currentTaskId
     FROM fleet_agents AS seat LEFT JOIN dispatch_jobs AS job ON job.agent_id = seat.id AND job.status = 'running'
     WHERE seat.retired_at IS NULL OR job.id IS NOT NULL ORDER BY seat.vendor, seat.ordinal`,
  );
}

function addSeat(store: Store, vendor: string): void {
  // Takes the lowest free number: with 1 and 3 listed, the new seat is 2. A retired seat that
  // still works holds its number; once it is no longer listed, the number can be used again.
  const taken = new Set(listSeats(store).flatMap((seat) => (seat.vendor === vendor ? [seat.ordinal] : [])));
  let ordinal = 1;
  while (taken.has(ordinal)) ordinal += 1;
  store.insert("fleet_agents", { id: store.newId(), vendor, ordinal, name: `${vendorLabel(vendor)} ${ordinal}` });
}

/** Idle ones first, the highest number first. */
function retireSeats(store: Store, vendor: string, count: number): void {
  // With seat 1 idle, 2 idle and 3 working, giving up two retires 2 and then 1. A working seat
  // goes only when the idle ones don't suffice.
  const seats = listSeats(store)
    .filter((seat) => seat.vendor === vendor && !seat.retired)
    .sort((a, b) => Number(a.currentJobId !== null) - Number(b.currentJobId !== null) || b.ordinal - a.ordinal);
  for (const seat of seats.slice(0, count)) {
    store.run("UPDATE fleet_agents SET retired_at = ? WHERE id = ?", [store.now(), seat.id]);
  }
}
