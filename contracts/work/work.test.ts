/*
 * Checks the work contracts by parsing samples and comparing what is refused or read. The first
 * table changes one valid sample at a time and lists the expected refusals. The later tests look
 * at defaults, at how old handoff packets are brought to the present form, and at the edges of the
 * readiness limit. The packet tests spread their changes over one shared bare packet.
 */
import { expect, test } from "vitest";
import { refusalsOf } from "../sample-refusals.ts";
import { HandoffPacket } from "./handoff.ts";
import { ReadinessRefresh } from "./objective.ts";
import { OwedWorkEnqueueRequest, OwedWorkReleaseRequest, owedWorkRequests } from "./owed-work.ts";

/**
 * 64 characters, the length of a SHA-256 digest in hex; the artifact rows below put "sha256:"
 * before it.
 */
const digest = "0".repeat(64);

// Each row gives a schema, the changes to its sample and the refusals expected, where an empty
// list means that the changed sample passes. A dotted key reaches into a nested member. The
// summary rows show that bytes are counted, not characters: 2000 times "x" is 2000 bytes and
// passes, while 700 times "語" takes 3 bytes each, 2100 in all, and is refused.
test.each<[string, Record<string, unknown>, string[]]>([
  ["OwedWorkWaitRequest", { reason: "x".repeat(2000) }, []],
  ["OwedWorkWaitRequest", { reason: "語".repeat(700) }, ["reason: summary must be at most 2000 bytes of UTF-8"]],
  ["OwedWorkWaitRequest", { expectedRevision: 0 }, ["expectedRevision: too_small"]],
  ["OwedWorkWaitRequest", { blocker: { kind: "condition", id: "capacity" } }, []],
  ["OwedWorkWaitRequest", { blocker: { kind: "condition", id: "mood" } }, ["blocker: invalid_union"]],
  ["OwedWorkWaitRequest", { blocker: { kind: "decision", id: "decision-1" } }, ["blocker: invalid_union"]],
  // The request of the tool is looser than the record of the closure.
  ["OwedWorkCloseRequest", { "disposition.target": { kind: "condition", id: "mood" } }, []],
  ["WorkClosureDisposition", { target: { kind: "condition", id: "mood" } }, ["target: invalid_union"]],
  ["WorkClosureDisposition", { evidenceRefs: undefined }, ["evidenceRefs: invalid_type"]],

  ["HandoffPacket", { taskGoal: "ab" }, ["taskGoal: too_small"]],
  ["HandoffPacket", { schemaVersion: "2" }, ["schemaVersion: invalid_type"]],
  ["HandoffPacket", { finalMessage: "x".repeat(8001) }, []],
  ["HandoffPacket", { finalMessage: "x".repeat(8002) }, ["finalMessage: too_big"]],
  ["HandoffPacket", { reviewReport: null }, ["reviewReport: invalid_type"]],
  [
    "PredecessorContextDocument",
    { "sections.predecessorPacket.0.treatAs": "instruction" },
    ["sections.predecessorPacket.0.treatAs: invalid_value"],
  ],

  [
    "CheckoutAcquireResult",
    { "checkout.materializedAt": null },
    ["checkout.state: a materialized checkout carries its canonical path and time"],
  ],
  [
    "CheckoutAcquireResult",
    { "checkout.state": "reserved" },
    ["checkout.state: a reserved checkout has no materialization or retirement fact"],
  ],
  [
    "CheckoutAcquireResult",
    { "checkout.state": "retired" },
    ["checkout.retiredAt: a retired checkout carries its retirement time"],
  ],
  [
    "CheckoutAcquireResult",
    { "binding.terminalStatus": "done" },
    ["binding.terminalStatus: terminal observation fields are written once as one fact"],
  ],
  ["CheckoutRefusal", { retryable: true }, ["retryable: only unfinished teardown is a retryable checkout refusal"]],
  ["CheckoutRefusal", { retryable: true, code: "checkout.teardown_in_progress" }, []],

  [
    "TaskFinalizationState",
    { "active.justificationDecisionId": "decision-1" },
    ["active.state: landed finalization carries merge evidence only"],
  ],
  [
    "TaskFinalizationState",
    { "active.state": "abandoned", "active.checkoutGeneration": null },
    [
      "active.checkoutId: checkout coordinates are both present or both absent",
      "active.state: abandoned finalization carries decision and disclosure only",
    ],
  ],
  [
    "TaskFinalizationState",
    { "active.supersededByBindingId": "binding-2" },
    ["active.supersededAt: supersession fields are one write-once fact"],
  ],

  ["TaskReadiness", { blockers: [] }, ["blockers: only not_ready results carry blockers"]],
  ["TaskReadiness", { objectiveId: null }, ["objectiveId: only legacy_unscoped results omit objectiveId"]],
  ["ObjectiveGraph", { truncated: true }, ["truncated: invalid_value"]],
  ["RoutineClassification", { "routine.recipe.maxWallMs": 1_800_001 }, ["routine.recipe.maxWallMs: too_big"]],
  ["RoutineClassification", { scope: undefined }, ["scope: invalid_value"]],

  ["LiveAgentsView", { "counts.byPresence": { asleep: 1 } }, ["counts.byPresence.asleep: invalid_value"]],
  ["LiveAgentsView", { "rows.0.rowDigest": "x".repeat(63) }, ["rows.0.rowDigest: too_small"]],
  ["PeerWaitRequest", { timeoutMs: 150_001 }, ["timeoutMs: too_big"]],
  ["PeerWaitRequest", { "condition.states": [] }, ["condition.states: too_small"]],
])("%s with %j", (name, changes, refusals) => {
  // The whole list is compared in order, so an additional refusal fails the row as much as a
  // missing one.
  expect(refusalsOf(name, changes)).toEqual(refusals);
});

test("owed work is read with its defaults, and only a change names a revision", () => {
  // The two members that every change carries, and all that a pickup accepts.
  const change = { expectedRevision: 1, retryKey: "retry-1" };
  expect(OwedWorkReleaseRequest.parse({ ...change, token: "t", reason: "Busy" }).delayMs).toBe(0);
  // The same change with a token passes for a release above, but a pickup is strict and has no
  // such member.
  expect(owedWorkRequests.pickup.safeParse({ ...change, token: "t" }).success).toBe(false);
  // Leaves out memberId and evidenceRefs, the two members whose defaults are checked next.
  const item = {
    taskId: "task-1",
    receiver: { laneId: "codex-1", role: "qa" },
    kind: "repair",
    summary: "Mend it",
    dedupeKey: "d",
    retryKey: "r",
  };
  expect(OwedWorkEnqueueRequest.parse(item)).toMatchObject({ receiver: { memberId: null }, evidenceRefs: [] });
  // The item alone has just parsed, so the added revision is the sole cause of the refusal.
  expect(OwedWorkEnqueueRequest.safeParse({ ...item, expectedRevision: 1 }).success).toBe(false);
});

/**
 * Carries no schemaVersion, so it is read as version 1 unless a row sets another. Its createdAt is
 * "yesterday" and still parses, so code that reads a packet can't count on a real time there.
 */
const bare = {
  taskGoal: "Start faster",
  whatChanged: "The store",
  whatFailed: "Nothing",
  nextLaneRequest: "Review it",
  commandsRun: [],
  checksStatus: [],
  openQuestions: [],
  provenance: { lane: "codex-1", createdAt: "yesterday" },
};
/**
 * What normalizeLegacyReviewVerdict builds from a bare verdict of "concerns". The old member names
 * no artifact, hence the kind legacy-unscoped.
 */
const legacyReport = {
  verdict: "concerns",
  reviewedArtifact: { kind: "legacy-unscoped" },
  authority: "advisory",
};
/**
 * Used at two versions with opposite results: version 3 keeps these members, while version 2 loses
 * the reason and the item ids and has "reported" overwritten by "unavailable_legacy".
 */
const closure = { closureReason: "denied", owedWorkItemIds: ["item-1"], closureEvidence: "reported" };

// Each row gives a title, the members laid over the bare packet, and the members expected after
// reading. An expected undefined means that the member must be gone, as the old reviewVerdict is
// once its report exists. An unknown verdict such as "fine" doesn't fail the packet; it merely
// yields no report.
test.each<[string, Record<string, unknown>, Record<string, unknown>]>([
  ["bare", {}, { schemaVersion: 1, closureEvidence: "unavailable_legacy", degraded: { flag: false, reasons: [] } }],
  ["of version 3", { schemaVersion: 3 }, { closureEvidence: "missing", diffVerified: false, checks: [] }],
  [
    "of version 2 with closure members, which can't be relied on",
    { schemaVersion: 2, ...closure },
    { closureReason: undefined, owedWorkItemIds: [], closureEvidence: "unavailable_legacy" },
  ],
  [
    "with the old verdict",
    { schemaVersion: 3, ...closure, reviewVerdict: "concerns" },
    { ...closure, reviewReport: legacyReport, reviewVerdict: undefined },
  ],
  ["with an unknown old verdict", { reviewVerdict: "fine" }, { reviewReport: undefined }],
  [
    "with flaky checks, of which it keeps the outcome",
    { checks: [{ name: "unit", outcome: "passed", flakiness: { kind: "stable", runs: 1, failures: 0 } }] },
    { checks: [{ name: "unit", outcome: "passed", summary: "" }] },
  ],
  [
    "with artifacts and proposals",
    { artifacts: [{ path: "a", hash: `sha256:${digest}` }], memoryProposals: [{ text: "Lazy is fast" }] },
    {
      artifacts: [{ path: "a", hash: `sha256:${digest}`, kind: "file" }],
      memoryProposals: [{ text: "Lazy is fast", kind: "attempt" }],
    },
  ],
])("a handoff packet %s", (_, members, read) => {
  // The row's members come last, so they win over the bare ones. The cast permits the lookup by
  // arbitrary key below.
  const packet = HandoffPacket.parse({ ...bare, ...members }) as Record<string, unknown>;
  // Picks from the packet just the keys that the row names, so a row says nothing about the other
  // members. A failure in one of those would go unnoticed here.
  expect(Object.fromEntries(Object.keys(read).map((key) => [key, packet[key]]))).toEqual(read);
});

test("what is added to one bare packet's reasons stays out of the next", () => {
  // Changes the parsed result in place. If parses shared one default array, "cut" would turn up in
  // the next packet.
  HandoffPacket.parse(bare).degraded.reasons.push("cut");
  expect(HandoffPacket.parse(bare).degraded.reasons).toEqual([]);
});

// The rows stand on both sides of the limit of 2048. A count of 5 out of 6 isn't complete; 2049 of
// 2049 is equal but over the cap; a truncated refresh of 2048 tasks would have fitted, so 2049 is
// the first total that it may state.
test.each([
  [{ status: "complete", refreshedTaskCount: 5, totalTaskCount: 6 }, false],
  [{ status: "complete", refreshedTaskCount: 2049, totalTaskCount: 2049 }, false],
  [
    { status: "truncated", refreshedTaskCount: 0, totalTaskCount: 2048, reason: "objective_task_limit_exceeded" },
    false,
  ],
  [{ status: "truncated", refreshedTaskCount: 0, totalTaskCount: 2049, reason: "objective_task_limit_exceeded" }, true],
])("readiness refresh %j is valid: %s", (refresh, valid) => {
  expect(ReadinessRefresh.safeParse(refresh).success).toBe(valid);
});
