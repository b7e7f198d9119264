/*
 * Checks the contracts of ACP lanes in two ways. The table changes members of a named sample,
 * addressed by dotted paths, and compares the refusals that result. The last test parses small
 * wire messages directly to show defaults and dropped members.
 */
import { expect, test } from "vitest";
import { refusalsOf } from "../sample-refusals.ts";
import { acpCapabilities } from "./admission.ts";
import { AcpWireMessages } from "./wire.ts";

const proof = (capability: string) => ({ capability, proofId: "proof-1", expiresAt: null });
/**
 * Index 8 normally holds the interrupt and 9 the load. Swapping them keeps the length at eleven,
 * so the order check alone refuses, once for each moved entry.
 */
const swapped = acpCapabilities.with(8, "session.load").with(9, "session.interrupt").map(proof);
const misplaced = "proof refs must follow the fixed capability order";

// The ten proofs of the second row are in order, so their number is all that is refused.
test.each<[string, Record<string, unknown>, string[]]>([
  [
    "AcpAdmissionResult",
    { "admission.proofRefs": swapped },
    [`admission.proofRefs.8.capability: ${misplaced}`, `admission.proofRefs.9.capability: ${misplaced}`],
  ],
  [
    "AcpAdmissionResult",
    { "admission.proofRefs": acpCapabilities.slice(0, 10).map(proof) },
    ["admission.proofRefs: too_small"],
  ],
  [
    "AcpAdmissionResult",
    { "admission.checkedAt": "2027-01-01T10:00:00+02:00" },
    ["admission.checkedAt: invalid_format"],
  ],
  ["AcpClientPlan", { "terminalRegistry.limit": 5 }, ["terminalRegistry.limit: too_big"]],
  ["AcpClientPlan", { planDigest: "0".repeat(64) }, ["planDigest: invalid_format"]],
  ["AcpSessionUpdate", { sessionUpdate: "dance" }, ["sessionUpdate: invalid_union"]],
  ["AcpSessionUpdate", { content: Array(257).fill(null) }, ["content: too_big"]],
])("%s with %j", (name, changes, refusals) => {
  expect(refusalsOf(name, changes)).toEqual(refusals);
});

test("a lane reads what it uses and drops the rest", () => {
  // The unknown `_meta` is dropped, and both missing members get their defaults.
  expect(AcpWireMessages.InitializeResult.parse({ protocolVersion: 1, _meta: {} })).toEqual({
    protocolVersion: 1,
    agentCapabilities: {},
    authMethods: [],
  });
  expect(AcpWireMessages.PermissionOutcome.safeParse({ outcome: "selected" }).success).toBe(false);
  expect(AcpWireMessages.EmptyRecord.parse({ more: 1 })).toEqual({});
});
