/*
 * Changes one valid sample preview at a time and checks the exact refusals, then calls the blocker
 * function directly to see its codes and their order.
 */
import { expect, test } from "vitest";
import { sampleRecords } from "../sample-records.ts";
import { refusalsOf } from "../sample-refusals.ts";
import { type CrewLaunchPreview, crewLaunchBlockers } from "./launch-preview.ts";

const preview = sampleRecords.CrewLaunchPreview!.record as CrewLaunchPreview;
const [seat] = preview.seats as [CrewLaunchPreview["seats"][number]];
const { dimensions } = preview.budget;
const outOfOrder = "budget.dimensions: budget dimensions must be listed once in canonical order";
const notStartable = "startable: startable requires every lane/role proof";

// Each dotted key names the field to change. An unproven role is refused only while the preview
// still claims to be startable, so the fourth row passes. Two equal seats break uniqueness alone,
// since both are proven.
test.each<[Record<string, unknown>, string[]]>([
  [{ "budget.dimensions": [...dimensions].reverse() }, [outOfOrder]],
  [{ "budget.dimensions": dimensions.slice(0, 3) }, [outOfOrder]],
  [{ "seats.0.roleProof": "unknown" }, [notStartable]],
  [{ "seats.0.roleProof": "unknown", startable: false }, []],
  [{ seats: [] }, [notStartable]],
  [{ "topology.status": "refused" }, [notStartable]],
  [{ seats: [seat, seat] }, ["seats: seat ids must be unique"]],
  [{ "seats.0.defaultPosture.version": 2 }, ["seats.0.defaultPosture.version: posture version is not in the registry"]],
])("a launch preview, change %#", (changes, refusals) => {
  expect(refusalsOf("CrewLaunchPreview", changes)).toEqual(refusals);
});

// Seat "a" lacks one proof and "b" both, so they give one and two blockers; those of the topology
// and the refusals follow the seats.
test("blockers name each seat's gaps", () => {
  const seats: CrewLaunchPreview["seats"] = [
    { ...seat, seatId: "a", laneProof: "missing" },
    { ...seat, seatId: "b", laneProof: "unknown", roleProof: "unknown" },
  ];
  const topology = { ...preview.topology, status: "refused" as const };
  expect(crewLaunchBlockers({ seats, topology, refusals: ["no"] })).toEqual([
    "a:lane_proof_missing",
    "b:lane_proof_unknown",
    "b:role_proof_unknown",
    "topology_refused",
    "refusals_present",
  ]);
  // Everything else in the sample is in order, so the empty crew is the sole blocker.
  expect(crewLaunchBlockers({ ...preview, seats: [] })).toEqual(["no_seats"]);
});
