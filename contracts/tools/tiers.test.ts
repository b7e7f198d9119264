/*
 * Pins the tool tiers, the postures and the capability map to one another. Sizes are written out
 * by hand, so adding or removing a tool fails here until the number is changed on purpose. Other
 * tests keep commanding tools away from agents, reviewers and observers, and direct changes away
 * from the gated coordinator. The last one fixes which mode strings count as coordinators.
 */
import { expect, test } from "vitest";
import { ControlPlaneToolCapabilities } from "./capabilities.ts";
import { AGENT_POSTURES, TOOL_OPERATIONS } from "./posture-registry.ts";
import * as tiers from "./tiers.ts";

// The sizes follow from the lists that make up a tier. An agent has 29 shared tools, 9 for owed
// work and 12 for peers, which gives 50. A reviewer has 5 for owed work instead of 9, which gives
// 46.
test.each<[readonly string[], number]>([
  [tiers.AGENT_TOOL_TIER, 50],
  [tiers.REVIEWER_TOOL_TIER, 46],
  [tiers.ATTACHABLE_AGENT_TOOL_TIER, 51],
  [tiers.OBSERVER_TOOL_TIER, 24],
  [tiers.DIRECT_COORDINATOR_TOOL_TIER, 79],
  [tiers.GATED_COORDINATOR_TOOL_TIER, 103],
  [tiers.PROPAGATABLE_TOOLS, 51],
])("tier %#: each tool once, and known to the capability map", (tier, size) => {
  // Compares the length and the number of distinct names in one go. A tool listed twice in a tier
  // of 50 names would give [50, 49] and fail, even though the length is right.
  expect([tier.length, new Set(tier).size]).toEqual([size, size]);
  // Filters for the unknown names instead of testing a boolean, so that a failure prints the tools
  // that lack an entry in the map.
  expect(tier.filter((tool) => !(tool in ControlPlaneToolCapabilities))).toEqual([]);
});

test("only coordinators command", () => {
  // The cast widens the literal tool names to string. Without it, includes would not accept names
  // that the compiler already knows to be absent from these tiers.
  const seats = [
    tiers.ATTACHABLE_AGENT_TOOL_TIER,
    tiers.REVIEWER_TOOL_TIER,
    tiers.OBSERVER_TOOL_TIER,
  ].flat() as string[];
  expect(["dispatch", "steer", "interrupt", "ship", "approval_resolve"].filter((tool) => seats.includes(tool))).toEqual(
    [],
  );
  // These four change fleet, budget, workflow or topology directly and belong to the direct
  // coordinator's tier. The gated tier has request tools and delegated operations in their place.
  const gated: readonly string[] = tiers.GATED_COORDINATOR_TOOL_TIER;
  expect(
    ["set_fleet", "raise_budget", "apply_workflow", "topology_apply"].filter((tool) => gated.includes(tool)),
  ).toEqual([]);
  // Follows from the reviewer's row of OwedWorkVerbsByRole, which has read but no list.
  expect(tiers.REVIEWER_TOOL_TIER).not.toContain("owed_work_list");
});

test("postures are made of the catalogue's operations, each of which some posture allows", () => {
  const postures = Object.values(AGENT_POSTURES);
  // The numbers stand in the order in which AGENT_POSTURES declares its postures, so reordering
  // them there breaks this line. Sets are counted, so an operation repeated within one posture
  // doesn't raise its number.
  expect(postures.map(({ operations }) => new Set(operations).size)).toEqual([36, 63, 88, 63]);
  // Works in both directions: it fails for a posture's operation that the catalogue lacks, and for
  // a catalogue operation that no posture allows.
  expect(new Set(postures.flatMap(({ operations }) => operations))).toEqual(new Set(TOOL_OPERATIONS));
  expect(TOOL_OPERATIONS).toHaveLength(91);
  expect(Object.keys(ControlPlaneToolCapabilities)).toHaveLength(110);
  expect(ControlPlaneToolCapabilities.dispatch).toEqual(["dispatch", "fleet_status", "list_tasks"]);
});

// An empty or missing mode must count as no coordinator, so that a job without a known seat gains
// no coordinator standing.
test.each([
  ["orchestrator", true],
  ["attached-coordinator", true],
  ["delegate", false],
  ["", false],
  [undefined, false],
])("the mode %s coordinates: %s", (mode, coordinates) => {
  expect(tiers.isCoordinatorCapabilityMode(mode)).toBe(coordinates);
});
