/*
 * Pins the refusals of the context contracts. Each table row names a schema, the changes to make
 * to its sample and the refusals expected in order, where an empty list means that the changed
 * sample is accepted. Two further tests call the schemas directly, one for what a stored exposure
 * drops and one for the byte limit of a submitted ordering.
 */
import { expect, test } from "vitest";
import { refusalsOf } from "../sample-refusals.ts";
import { ContextExposure } from "./frame.ts";
import { BoundedContextOrderingReceipt, ContextOrderingReceipt } from "./ordering.ts";

/**
 * Well-formed, but different from the digest in the sample exposure's evidence: the row that
 * changes only sourceTextDigest relies on that difference.
 */
const digest = "f".repeat(64);
/**
 * Weighed but left out, so it has no ordinal. Being eligible without being included is allowed.
 */
const seen = { artifactKind: "event", artifactId: "event-1", eligible: true, included: false, reason: "recent" };
/**
 * Sets included and ordinal together, because the input schema refuses one without the other.
 */
const shown = (artifactId: string, ordinal: number) => ({ ...seen, artifactId, included: true, ordinal });

/**
 * Expected for both class changes: continuity takes only stream chunks and summaries, and
 * code_docs takes nothing.
 */
const noProducer = "candidates.0.allocationClass: This artifact kind has no producer for that allocation class.";
/**
 * One message covers a gap (0, 2) and a duplicate (0, 0), since the check compares each sorted
 * ordinal with its place.
 */
const notContiguous = "exposures: Included exposure ordinals must be unique and contiguous from zero.";

// Several rows probe an edge from both sides: a budget of 0 is refused and 262144 passes, and
// ordinals 1, 0 pass because the order of the array does not matter. Where one change breaks two
// rules, both refusals are listed in the order in which the schema adds them.
test.each<[string, Record<string, unknown>, string[]]>([
  ["ContextAllocationInput", { budgetChars: 0 }, ["budgetChars: too_small"]],
  ["ContextAllocationInput", { budgetChars: 262_144 }, []],
  ["ContextAllocationInput", { "candidates.0.allocationClass": "continuity" }, [noProducer]],
  ["ContextAllocationInput", { "candidates.0.allocationClass": "code_docs" }, [noProducer]],
  [
    "ContextAllocationDirective",
    { "ordering.coverage": "unavailable" },
    ["ordering.relations: An unavailable projection carries no relations."],
  ],

  ["ContextFrameSubmission", { exposures: [shown("a", 1), shown("b", 0)] }, []],
  ["ContextFrameSubmission", { exposures: [shown("a", 0), shown("b", 2)] }, [notContiguous]],
  ["ContextFrameSubmission", { exposures: [shown("a", 0), shown("b", 0)] }, [notContiguous]],
  [
    "ContextFrameSubmission",
    { exposures: [seen, { ...seen, reason: "asked" }, seen] },
    ["exposures.2: A frame may evaluate one artifact/reason pair only once."],
  ],
  [
    "ContextFrameSubmission",
    { exposures: [{ ...seen, ordinal: 0, sourceTextDigest: digest }] },
    [
      "exposures.0.sourceTextDigest: Only memory-note inputs carry a source body digest",
      "exposures.0.ordinal: Only included artifacts carry a render ordinal.",
    ],
  ],
  [
    "ContextFrameSubmission",
    { exposures: [{ ...shown("a", 0), eligible: false }] },
    ["exposures.0.included: An included artifact must also be prompt-eligible."],
  ],
  [
    "ContextFrameSubmission",
    { exposures: [{ ...seen, peerOriginClass: "crew" }] },
    ["exposures.0.peerOriginClass: invalid_type"],
  ],

  [
    "ContextExposure",
    { admissionReason: "floor_passed" },
    ["admissionTier: Context exposure admission tier, reason, and visibility mode are inconsistent."],
  ],
  [
    "ContextExposure",
    { artifactKind: "event" },
    [
      "admissionTier: Only memory-note context exposures may carry admission evidence.",
      "sourceTextDigest: Context source digest does not match its memory evidence.",
    ],
  ],
  [
    "ContextExposure",
    { sourceTextDigest: digest },
    ["sourceTextDigest: Context source digest does not match its memory evidence."],
  ],
  [
    "ContextExposure",
    { peerOriginClass: "external" },
    ["peerOriginClass: Only peer-message exposures carry peer origin."],
  ],
  ["ContextExposure", { peerOriginClass: null }, []],

  [
    "ContextDelivery",
    { failure: undefined },
    ["failure: A failed context delivery requires a bounded failure reason."],
  ],
  ["ContextDelivery", { status: "delivered" }, ["failure: A delivered context frame cannot also claim failure."]],
  [
    "ContextCondensation",
    { outputFrameId: "frame-1" },
    ["outputFrameId: A ZOVA condensation must produce a distinct output frame."],
  ],
  [
    "ContextCondensation",
    { summary: undefined, members: [] },
    [
      ": A ZOVA condensation requires input/output frames, the exact summary, and its insertion byte offset.",
      "members: A ZOVA condensation must identify every forgotten artifact.",
    ],
  ],
  [
    "ContextCondensation",
    { origin: "vendor_reported" },
    [": Vendor-reported compaction may not invent a summary or forgotten members the vendor did not disclose."],
  ],

  ["ContextAllocationResult", { "artifacts.0.step": 257 }, ["artifacts.0.step: too_big"]],
  ["ContextAllocationResult", { "classFill.0.allocationClass": "headroom" }, []],
  ["ContextFrameExplanation", { more: 1 }, [": unrecognized_keys"]],
])("%s with %j", (name, changes, refusals) => {
  // Compares whole lists, so an additional refusal or a different order fails the row too.
  expect(refusalsOf(name, changes)).toEqual(refusals);
});

test("a stored exposure without a label carries none of its members", () => {
  // The stored schema asks only for a non-empty createdAt, so "now" is enough.
  const stored = { ...seen, id: "exposure-1", frameId: "frame-1", createdAt: "now" };
  // The stored schema is not strict, so the unknown key is dropped instead of refused. toEqual
  // ignores keys whose value is undefined.
  expect(ContextExposure.parse({ ...stored, admissionTier: undefined, more: 1 })).toEqual(stored);
});

test("a submitted ordering is bounded in bytes too", () => {
  // Each id has 200 characters of three UTF-8 bytes, so 512 ids take 307200 bytes before any keys
  // or punctuation, above the limit of 262144. Counted in characters, the same JSON is only about
  // 123000 long and would fit.
  const receipt = {
    algorithmVersion: 1,
    sourceCut: { at: "2027-01-01T09:30Z", digest },
    coverage: "complete",
    relationsDigest: digest,
    selectedSetDigest: digest,
    ordered: Array(512).fill({ artifactKind: "event", artifactId: "語".repeat(200) }),
    orderedDigest: digest,
    appliedRelations: 0,
  };
  // The plain receipt limits the number of entries, and 512 is exactly its maximum, so only the
  // bounded form refuses this one.
  expect(ContextOrderingReceipt.safeParse(receipt).success).toBe(true);
  expect(BoundedContextOrderingReceipt.safeParse(receipt).error?.issues[0]?.message).toBe(
    "ordered exceeds 262144 serialized bytes",
  );
});
