/*
 * Checks that a list of seats forms a sound hierarchy and reports each broken rule on the list as
 * a whole, with an empty path.
 */
import type { z } from "zod";
import { addIssue, valuesAreUnique } from "../base/forms.ts";
import { idsLeadingIntoCircles } from "./parent-links.ts";

interface TopologySlot {
  seatId: string;
  parentSeatId: string | null;
}

export function topologyIsAcyclic(slots: readonly TopologySlot[]): boolean {
  // A repeated seat id keeps only its last parent in this map, so uniqueness needs its own check.
  return idsLeadingIntoCircles(new Map(slots.map((slot) => [slot.seatId, slot.parentSeatId]))).size === 0;
}

export function validateTopologySlots(slots: readonly TopologySlot[], context: z.RefinementCtx): void {
  const seatIds = slots.map((slot) => slot.seatId);
  if (!valuesAreUnique(seatIds)) addIssue(context, [], "seat ids must be unique");
  // Collected before the loop, so a seat may name a parent that stands later in the list.
  const known = new Set(seatIds);
  for (const { parentSeatId } of slots) {
    if (parentSeatId !== null && !known.has(parentSeatId)) {
      addIssue(context, [], `parent seat ${parentSeatId} does not exist`);
    }
  }
  if (!topologyIsAcyclic(slots)) addIssue(context, [], "topology must be acyclic");
}
