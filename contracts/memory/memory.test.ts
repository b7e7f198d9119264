/*
 * Table-driven checks of the memory contracts: admission verdicts, admission labels, capability
 * manifests, repository paths and surfacing diagnostics. Verdicts and diagnostics go through
 * refusalsOf, which takes a record name and changes to its sample and gives back refusals as
 * "path: message". Labels and manifests are parsed directly, and their bare messages are compared.
 * The constants at the top are building blocks that the verdict rows spread and override.
 */
import { expect, test } from "vitest";
import { z } from "zod";
import { refusalsOf } from "../sample-refusals.ts";
import { MemoryAdmissionLabel, parseOptionalMemoryAdmissionLabel } from "./admission-label.ts";
import { isRepositoryRelativePath, MemoryEmptyReason } from "./anchors.ts";
import { refineCapabilityManifest } from "./library-rules.ts";

/**
 * This lies one millisecond before 09:30:00.000Z and late one millisecond after it, so the rows
 * probe both sides of each time limit. The value between them reads 11:30 with offset +02:00,
 * which is the same instant as 09:30Z. Comparing the timestamps as text would put it after late
 * and break the expectations below.
 */
const early = "2027-01-01T09:29:59.999Z";
/** The instant of the sample's rows, written with another offset. */
const sameInstant = "2027-01-01T11:30:00+02:00";
const late = "2027-01-01T09:30:00.001Z";
/**
 * It has a valid digest shape but differs from the sample's values, so a row that uses it tests a
 * mismatch and not a format error.
 */
const digest = `sha256:${"f".repeat(64)}`;

/**
 * A dotted key reaches into the nested record, so these two entries replace the policy's mode and
 * its coverage and leave its other fields alone.
 */
const ambient = { "policy.mode": "legacy_ambient", "policy.coverage": { kind: "mission" } };
/**
 * A pending verdict carries null evidence, so the sample's own evidence has to be replaced
 * together with the tier and the reason.
 */
const pending = { tier: "pending", reason: "no_admission_evidence", admissionEvidence: null };
/**
 * The row id, digest, decision and version in this evidence must agree with the policy of the
 * sample. Changing decisionId alone to decision-9 is enough for a refusal further down.
 */
const visible = {
  tier: "crew_visible_unvouched",
  reason: "legacy_same_chat_visibility",
  visibilityMode: "legacy_ambient",
  admissionEvidence: {
    kind: "legacy_policy_evidence",
    policyRowId: "row-2",
    policyContentDigest: `sha256:${"0123456789abcdef".repeat(4)}`,
    decisionId: "decision-1",
    policyVersion: "1",
  },
};
/**
 * Builds an invalidation of the policy row in which only the effective time varies. At early it
 * precedes its own recording and is refused, at sameInstant the policy no longer covers the
 * verdict, and at late the policy still does. The sequence 8 comes after that of the policy row;
 * the row that lowers it to 2 is refused as out of order.
 */
const invalidationAt = (effectiveAt: string) => ({
  kind: "invalidation_ledger_coordinate",
  rowId: "row-8",
  eventId: "event-8",
  appendSequence: 8,
  recordedAt: sameInstant,
  contentDigest: digest,
  authorityRef: "authority-1",
  targetRowId: "row-2",
  effectiveAt,
  reason: "revoke",
});

// Each row gives a title, the changes to the sample and the refusals expected from them, where an
// empty list means that the verdict is accepted. The first two rows fix the cut as inclusive:
// evidence from the very instant counts, but a cut one millisecond earlier makes the proposal, the
// policy, the confirmation and both supports too late.
test.each<[string, Record<string, unknown>, string[]]>([
  ["evaluated at the very cut", { evaluatedAt: sameInstant }, []],
  [
    "evaluated after the cut",
    { "server.resolvedAt": early },
    [
      "proposal: ledger evidence postdates the resolver cut",
      "policy: ledger evidence postdates the resolver cut",
      "admissionEvidence.confirmation: ledger evidence postdates the resolver cut",
      "admissionEvidence.supports.0: ledger evidence postdates the resolver cut",
      "admissionEvidence.supports.1: ledger evidence postdates the resolver cut",
      "evaluatedAt: verdict uses evidence outside its evaluation cut",
    ],
  ],
  [
    "about another note",
    { "subject.noteId": "mem-2" },
    [
      "proposal.subject: proposal must match subject",
      "admissionEvidence.confirmation.subject: confirmation must match subject",
      "admissionEvidence.supports: D12-C supports must match the subject and be active at evaluation",
    ],
  ],
  [
    "for another workspace",
    { "recipientScope.workspaceFingerprint": digest },
    ["recipientScope: recipient fence must match subject"],
  ],
  [
    "vouched by a person",
    { "admissionEvidence.confirmation.principal": { kind: "human", id: "me" } },
    [
      "admissionEvidence.confirmation.principal: D12-C corroboration requires an orchestrator confirmation",
      "admissionEvidence.confirmation.principal: confirmation principal does not match tier",
    ],
  ],
  [
    "with a support counted twice",
    { "admissionEvidence.supports.1.principal.jobId": "job-4" },
    [
      "admissionEvidence.supports: D12-C confirmation/support ledger coordinates and exact-job principals must be distinct",
    ],
  ],
  [
    "with a support not yet in force",
    { "admissionEvidence.supports.1.effectiveFrom": late },
    ["admissionEvidence.supports: D12-C supports must match the subject and be active at evaluation"],
  ],
  ["pending", pending, []],
  [
    "pending though a policy shows it",
    { ...pending, ...ambient },
    ["policy: pending cannot carry an active covering legacy policy"],
  ],
  ["pending for the operator", { ...pending, ...ambient, "recipientScope.kind": "operator" }, []],
  ["visible by policy", { ...visible, ...ambient }, []],
  ["visible without a policy", visible, ["policy: legacy visibility requires an active covering policy"]],
  [
    "visible by a policy that ends at this instant",
    { ...visible, ...ambient, "policy.invalidation": invalidationAt(sameInstant) },
    ["policy: legacy visibility requires an active covering policy"],
  ],
  ["visible by a policy that ends later", { ...visible, ...ambient, "policy.invalidation": invalidationAt(late) }, []],
  [
    "visible by another policy",
    { ...visible, ...ambient, "admissionEvidence.decisionId": "decision-9" },
    ["admissionEvidence: legacy evidence must match policy row/digest/decision/version"],
  ],
  [
    "on an invalidation from before it was recorded",
    { "policy.invalidation": invalidationAt(early) },
    ["policy.invalidation.effectiveAt: invalidation cannot become effective before it was recorded"],
  ],
  [
    "on an invalidation of another row, recorded out of order",
    { "policy.invalidation": { ...invalidationAt(late), targetRowId: "row-1", appendSequence: 2 } },
    [
      "policy.invalidation.targetRowId: invalidation must target its parent ledger row",
      "policy.invalidation.appendSequence: invalidation must follow its parent in ledger order",
    ],
  ],
  [
    "on a changed text",
    { "proposal.contentDigest": digest },
    ["proposal.contentDigest: proposal content digest must equal the subject claim identity"],
  ],
])("a verdict %s", (_, changes, refusals) => {
  // The whole list is compared in order, so an additional refusal or a changed order of the checks
  // fails the row too.
  expect(refusalsOf("AdmissionVerdict", changes)).toEqual(refusals);
});

const evidence = {
  version: 2,
  artifactId: "ing-1",
  noteTextDigest: "0".repeat(64),
  recipientScopeDigest: "0".repeat(64),
  policyVersion: "1",
};
/**
 * The same message answers two opposite mistakes: a V2 reason without evidence, and a legacy label
 * that brings evidence along.
 */
const needsEvidence = "V2 reasons require exact evidence; legacy labels carry none";
// The last row breaks two rules at once and expects both messages, so the label check must not
// stop at its first finding. The first row shows that a pending label does not even know the key
// visibilityMode.
test.each<[Record<string, unknown>, string[]]>([
  [
    { admissionTier: "pending", admissionReason: "no_admission_evidence", visibilityMode: "targeted" },
    ['Unrecognized key: "visibilityMode"'],
  ],
  [{ admissionTier: "crew_vouched", admissionReason: "independence_proven" }, [needsEvidence]],
  [{ admissionTier: "crew_vouched", admissionReason: "independence_proven", admissionEvidence: evidence }, []],
  [
    {
      admissionTier: "crew_visible_unvouched",
      admissionReason: "legacy_same_chat_visibility",
      visibilityMode: "targeted",
      admissionEvidence: evidence,
    },
    [needsEvidence, "Legacy visibility is legacy_ambient"],
  ],
])("admission label %j", (label, refusals) => {
  // A successful parse has no error, and the fallback turns that into the empty list that accepted
  // rows expect.
  expect(MemoryAdmissionLabel.safeParse(label).error?.issues.map((issue) => issue.message) ?? []).toEqual(refusals);
});

test("a note without a tier has no label, and may not carry a part of one", () => {
  // A tier that is present but undefined counts as absent, so the result is undefined and not an
  // error.
  expect(parseOptionalMemoryAdmissionLabel({ admissionTier: undefined })).toBeUndefined();
  // A reason without a tier is refused with an exception; returning undefined here would silently
  // drop half a label.
  expect(() => parseOptionalMemoryAdmissionLabel({ admissionReason: "floor_passed" })).toThrow(z.ZodError);
});

/**
 * With maxDepth 2 at the root, a child may also have 2, which the first row accepts, but not 3.
 */
const root = { principalId: "a", depth: 0, maxDepth: 2 };
// The unknown parent x yields a single refusal even with depth 3 and maxDepth 3, because there is
// no parent to compare them with. In the last row b at depth 2 fits its parent c at depth 1, but c
// would need depth 3 under b. That gives one depth refusal, then one cycle refusal each for b and
// c.
test.each([
  [[root, { principalId: "b", parentId: "a", depth: 1, maxDepth: 2 }], []],
  [
    [root, { principalId: "a", depth: 0, maxDepth: 0 }],
    ["duplicate principalId", "a capability manifest requires exactly one root principal"],
  ],
  [[root, { principalId: "b", parentId: "x", depth: 3, maxDepth: 3 }], ["parentId is not in this manifest"]],
  [
    [root, { principalId: "b", parentId: "a", depth: 2, maxDepth: 3 }],
    ["child depth must equal parent depth + 1", "child maxDepth cannot exceed parent maxDepth"],
  ],
  [
    [
      root,
      { principalId: "b", parentId: "c", depth: 2, maxDepth: 2 },
      { principalId: "c", parentId: "b", depth: 1, maxDepth: 2 },
    ],
    [
      "child depth must equal parent depth + 1",
      "principal lineage cannot contain a cycle",
      "principal lineage cannot contain a cycle",
    ],
  ],
])("a manifest of the principals %j", (principals, refusals) => {
  // A custom schema without a check accepts any value, so the issues come from the refinement
  // alone.
  const manifest = z.custom<Parameters<typeof refineCapabilityManifest>[0]>().superRefine(refineCapabilityManifest);
  const issues = manifest.safeParse({ principals, servers: [] }).error?.issues ?? [];
  expect(issues.map((issue) => issue.message)).toEqual(refusals);
});

// Both separators are allowed inside a path. Empty segments, a trailing or leading separator, a
// parent segment and a drive prefix are not. The doubled backslashes are string escapes for a
// single one.
test.each([
  ["lib/store.ts", true],
  ["lib\\store.ts", true],
  ["lib/", false],
  ["lib//store.ts", false],
  ["lib/../store.ts", false],
  ["C:store.ts", false],
  ["\\store.ts", false],
])("%s is a path of the repository: %s", (path, valid) => {
  expect(isRepositoryRelativePath(path)).toBe(valid);
});

test("an empty answer has one of seven reasons", () => {
  // The fixed count makes this test fail when a reason is added or removed, so that the change is
  // a deliberate one.
  expect(MemoryEmptyReason.options).toHaveLength(7);
  // Having no reason is expressed by leaving the field out, not by the word none. The next
  // expectation shows that, and also that an unknown key is tolerated here.
  expect(refusalsOf("MemorySurfacingDiagnostics", { emptyReason: "none" })).toEqual(["emptyReason: invalid_value"]);
  expect(refusalsOf("MemorySurfacingDiagnostics", { emptyReason: undefined, more: 1 })).toEqual([]);
});
