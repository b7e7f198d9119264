/*
 * Describes the request for a crew's shape and the plan that answers it. Constraints and
 * preferences stand apart in the request, and each defaults to an empty object. The plan embeds
 * the whole request, and its seats pass the same slot validation as an exact topology that was
 * asked for. Whether the chosen seats meet the constraints is not compared by these schemas.
 */
import { z } from "zod";
import { BareDigest, hasAsciiControl, trimmedText, UtcTimestamp, valuesAreUnique } from "../base/forms.ts";
import { VendorId } from "../vendors/vendor-id.ts";
import { validateTopologySlots } from "./topology-slots.ts";

const MAX_SEATS = 64;

/**
 * Starts with a letter or digit, so "lead:2" passes and "-lead" doesn't.
 */
const TopologyId = trimmedText(128).regex(/^[A-Za-z0-9][A-Za-z0-9._:-]*$/);
const ModelId = trimmedText(200).refine((id) => !hasAsciiControl(id), "control characters are not allowed");
const SeatCount = z.int().min(1).max(MAX_SEATS);

/**
 * Refuses a list with repeats instead of removing them. The noun goes into the message, as in
 * "required roles must be unique".
 */
function uniqueList<Item extends z.ZodType>(item: Item, max: number, noun: string) {
  return z.array(item).max(max).refine(valuesAreUnique, `${noun} must be unique`);
}

export const TopologySeatSlot = z.strictObject({
  seatId: TopologyId,
  parentSeatId: TopologyId.nullable(),
  role: TopologyId,
});

/**
 * Without a model the pin settles the vendor alone. A chosen seat, by contrast, must name both.
 */
const TopologyVendorPin = z.strictObject({ seatId: TopologyId, vendor: VendorId, model: ModelId.optional() });

/** What a crew's shape must satisfy, and what it would rather be. */
export const TopologyRequest = z.strictObject({
  version: z.literal(1),
  constraints: z
    .strictObject({
      exactCount: SeatCount.optional(),
      hardMaximum: SeatCount.optional(),
      exactTopology: z.array(TopologySeatSlot).min(1).max(MAX_SEATS).superRefine(validateTopologySlots).optional(),
      requiredRoles: uniqueList(TopologyId, MAX_SEATS, "required roles").optional(),
      vendorPins: z
        .array(TopologyVendorPin)
        .max(MAX_SEATS)
        .refine((pins) => valuesAreUnique(pins.map(({ seatId }) => seatId)), "a seat may have only one vendor pin")
        .optional(),
    })
    .default({}),
  preferences: z
    .strictObject({
      preferredVendors: uniqueList(VendorId, VendorId.options.length, "preferred vendors").optional(),
      recommendation: z
        .strictObject({
          count: SeatCount.optional(),
          vendors: uniqueList(VendorId, VendorId.options.length, "recommended vendors").optional(),
          roles: uniqueList(TopologyId, MAX_SEATS, "recommended roles").optional(),
        })
        .optional(),
    })
    .default({}),
});
export type TopologyRequest = z.infer<typeof TopologyRequest>;

/**
 * Extends the slot, so a field added there becomes part of every planned seat as well.
 */
export const TopologyCandidateSeat = TopologySeatSlot.extend({ vendor: VendorId, model: ModelId });

/** The shape that the brain chose, with the request that it answers. */
export const TopologyPlan = z.strictObject({
  version: z.literal(1),
  request: TopologyRequest,
  candidateId: TopologyId,
  seats: z.array(TopologyCandidateSeat).min(1).max(MAX_SEATS).superRefine(validateTopologySlots),
  evaluatedAt: UtcTimestamp,
  evidenceFingerprint: BareDigest,
});
export type TopologyPlan = z.infer<typeof TopologyPlan>;
