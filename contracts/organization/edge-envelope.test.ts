/*
 * Checks the rules of the version 2 note envelope by changing one field of a valid sample at a
 * time, then checks which union accepts which sample envelope.
 */
import { expect, test } from "vitest";
import { sampleRecords } from "../sample-records.ts";
import { refusalsOf } from "../sample-refusals.ts";
import { AnyEdgeEnvelope, CoordinateProjectionEnvelopeHeader, PublishableEdgeEnvelope } from "./edge-envelope-v2.ts";

// Values sit just outside a limit where possible: 41 hex digits match neither commit length, and
// two equal checks are sorted but not unique. The path a\..\b shows that backslashes separate
// segments too, while the dots in a..b are harmless and only its tab is refused.
test.each<[Record<string, unknown>, string[]]>([
  [{ "source.lineage": null }, []],
  [{ "source.lineage": undefined }, ["source.lineage: invalid_type"]],
  [{ "source.lineage.claim": "proven" }, ["source.lineage.claim: invalid_value"]],
  [{ "source.lineage.jobId": "_1" }, ["source.lineage.jobId: invalid_format"]],
  [{ id: `edgeproposal_${"x".repeat(23)}` }, ["id: invalid_format"]],
  [{ "proposal.topics": ["b", "a"] }, ["proposal.topics: Values must be sorted and unique"]],
  [
    { "proposal.evidence.0.checks": Array(2).fill({ kind: "a", verdict: "holds" }) },
    ["proposal.evidence.0.checks: Values must be sorted and unique"],
  ],
  [{ "proposal.coordinates.files": ["/a"] }, ["proposal.coordinates.files.0: Coordinate must be relative"]],
  [
    { "proposal.coordinates.files": ["a\\..\\b"] },
    ["proposal.coordinates.files.0: Coordinate may not traverse above its repository"],
  ],
  [
    { "proposal.coordinates.files": ["a..b\t"] },
    ["proposal.coordinates.files.0: Coordinate may not contain control characters"],
  ],
  [{ "proposal.coordinates.commit": "a".repeat(41) }, ["proposal.coordinates.commit: invalid_format"]],
])("a proposal with %j", (changes, refusals) => {
  expect(refusalsOf("EdgeProposalEnvelopeV2", changes)).toEqual(refusals);
});

test("notes are published by themselves, code coordinates only where every envelope is taken", () => {
  // The assertion is for the type checker; a missing sample would throw here.
  const note = sampleRecords.EdgeProposalEnvelopeV2!.record;
  const coordinates = sampleRecords.CoordinateProjectionEnvelope!.record;
  expect([note, coordinates].map((envelope) => PublishableEdgeEnvelope.safeParse(envelope).success)).toEqual([
    true,
    false,
  ]);
  expect([note, coordinates].map((envelope) => AnyEdgeEnvelope.safeParse(envelope).success)).toEqual([true, true]);
  // The header is strict, so the projection key of the complete envelope makes it fail.
  expect(CoordinateProjectionEnvelopeHeader.safeParse(coordinates).success).toBe(false);
});
