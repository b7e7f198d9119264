/*
 * Checks the graph contracts and the rules for evidence before an edit, mainly through tables of
 * small changes to a valid record. The first table names a contract, the changes to its sample and
 * the refusals expected, in order. Partitions and the edit rules are parsed directly instead,
 * because their cases build their own input. An empty list of refusals means that the record must
 * be admitted, so each table pins both sides of a rule.
 */
import { expect, test } from "vitest";
import { z } from "zod";
import { refinePreflightEditEvidence } from "../review/preedit-rules.ts";
import { refusalsOf } from "../sample-refusals.ts";
import { CcgPartition, CoordinationGraphRequest } from "./coordination-graph.ts";

/**
 * A full-length hash. Put in as the path's indexed commit, it has to differ from the sample's
 * workspace head, or the mismatch case below would find nothing.
 */
const commit = "a".repeat(40);
/**
 * Turns the bound sample into evidence without a path. The path is set to undefined because that
 * variant has no such member, and the null commit makes "indexed_commit_unknown" the one
 * uncertainty that it must declare.
 */
const unavailable = {
  status: "pdg_unavailable",
  path: undefined,
  repository: "zova/desktop",
  indexedCommit: null,
  producer: null,
  layer: "unavailable",
  reason: "index_missing",
};

// The keys of the changes are dotted paths into the sample, with numbers for places in a list.
// Several cases sit right at a limit: a status of 65 characters is one over its 64, and maxNodes
// passes at 0 but not at 151.
test.each<[string, Record<string, unknown>, string[]]>([
  ["CoordinationGraphAnswer", { data: undefined }, []],
  ["CoordinationGraphAnswer", { "data.nodes.0.status": "x".repeat(65) }, ["data.nodes.0.status: too_big"]],
  [
    "CoordinationGraphAnswer",
    { "data.nodes.0.projectionVersion": 2 },
    ["data.nodes.0.projectionVersion: invalid_value"],
  ],
  [
    "CoordinationGraphAnswer",
    { frontier: [{ id: "x", hidden: [{ kind: "SENT_BY", count: 0 }] }] },
    ["frontier.0.hidden.0.count: too_small"],
  ],
  ["CoordinationGraphRequest", { maxNodes: 0 }, []],
  ["CoordinationGraphRequest", { maxNodes: 151 }, ["maxNodes: too_big"]],

  [
    "CodePathEvidence",
    { "path.indexedCommit": commit },
    ["uncertainty: missing derived uncertainty index_commit_mismatch"],
  ],
  ["CodePathEvidence", { "path.indexedCommit": null, uncertainty: ["indexed_commit_unknown"] }, []],
  [
    "CodePathEvidence",
    { "path.layer": "partial", uncertainty: ["hops_truncated"] },
    [
      "uncertainty: missing derived uncertainty layer_partial",
      "uncertainty: undeclared-by-observation uncertainty hops_truncated",
    ],
  ],
  [
    "CodePathEvidence",
    { "path.layer": "unavailable" },
    ["path.layer: a bound path needs an available or partial layer"],
  ],
  [
    "CodePathEvidence",
    unavailable,
    ['uncertainty: unavailable evidence must declare exactly ["indexed_commit_unknown"]'],
  ],
  ["CodePathEvidence", { ...unavailable, uncertainty: ["indexed_commit_unknown"] }, []],

  [
    "CoordinateProjectionEnvelope",
    { "projection.bounds.symbols": { total: 5, truncated: false } },
    ["projection.bounds.symbols.truncated: truncated must equal total > published length"],
  ],
  [
    "CoordinateProjectionEnvelope",
    { "projection.bounds.symbols": { total: 0, truncated: true } },
    [
      "projection.bounds.symbols.total: total cannot be smaller than the published list",
      "projection.bounds.symbols.truncated: truncated must equal total > published length",
    ],
  ],
  [
    "CoordinateProjectionEnvelope",
    { "projection.repository": "zova/other" },
    ["projection.edges.entries.0: an edge must touch the projection's own repository"],
  ],
  [
    "CoordinateProjectionEnvelope",
    { "projection.impact.0.risk": "UNKNOWN" },
    ["projection.impact.0.epistemic: an UNKNOWN risk cannot claim exact epistemics"],
  ],
  [
    "CoordinateProjectionEnvelope",
    { "projection.edges.complete": true },
    ["projection.edges.complete: complete requires a producer assertion"],
  ],
  [
    "CoordinateProjectionEnvelope",
    { "projection.symbols.0.filePath": "lib/cache.ts" },
    ["projection.symbols.0.filePath: filePath must equal the symbol id's module prefix (ADR-0012)"],
  ],
  [
    "CoordinateProjectionEnvelope",
    { "projection.impact.0.target": "lib/../x#y" },
    ["projection.impact.0.target: Invalid input"],
  ],
  [
    "CoordinateProjectionEnvelope",
    { "projection.freshness.state": "behind" },
    ["projection.freshness.state: behind requires the indexed commit to differ from the head"],
  ],
])("%s with %j", (name, changes, refusals) => {
  // Compares the whole list, so an additional refusal or another order fails the case too.
  expect(refusalsOf(name, changes)).toEqual(refusals);
});

test("an agent sees exact nodes and never the whole machine", () => {
  const lists = ["chatIds", "workspacePaths", "taskIds", "jobIds", "rootJobIds", "sessionIds"];
  // Has no exact fence and is machine-wide, which breaks both rules for an agent at once.
  const partition = {
    tier: "agent",
    scope: "machine",
    machineWide: true,
    ...Object.fromEntries(lists.map((list) => [list, []])),
  };
  // The order of the messages follows the order of the checks in the schema's refinement.
  expect(CcgPartition.safeParse(partition).error?.issues.map((issue) => issue.message)).toEqual([
    "an agent partition can never be machine-wide",
    "the agent tier carries the exact node-id fence; the operator tier fences by partition keys",
  ]);
  // Only the tier changes, which shows that the refusals above come from being an agent and not
  // from the other members.
  expect(CcgPartition.safeParse({ ...partition, tier: "operator" }).success).toBe(true);
  // The scope itself may be empty elsewhere; this view needs its chatId.
  expect(CoordinationGraphRequest.safeParse({ view: "roots", scope: {} }).success).toBe(false);
});

/**
 * Valid as it stands, as the first case shows. The other cases lay their members over it, so each
 * refusal comes from what the case adds.
 */
const unread = { filePath: "a.ts", coveredFiles: ["a.ts"], risk: "LOW" };
const needsAcceptance = "HIGH/CRITICAL coverage requires a coordinator blast-radius acceptance";
// The two baseBehindIndex cases differ by a single character. Seven characters of the head count
// as the same commit, so the base can't be behind it; six are too few to match, so the commits
// count as different and the evidence passes. The acceptance cases show that HIGH needs one, LOW
// may not have one, and its two members go together.
test.each<[Record<string, unknown>, string[]]>([
  [{}, []],
  [{ coverageKind: "file", fileEvidence: {} }, []],
  [
    { coverageKind: "file", fileEvidence: {}, coveredFiles: ["a.ts", "b.ts"] },
    ["File coverage requires file evidence for exactly the covered file"],
  ],
  [{ targetUid: "a" }, ["Exact symbol coverage requires a symbol UID"]],
  [
    { baseBehindIndex: true, graphCommit: commit.slice(0, 7), headCommit: commit },
    ["baseBehindIndex requires a headCommit that differs from graphCommit"],
  ],
  [{ baseBehindIndex: true, graphCommit: commit.slice(0, 6), headCommit: commit }, []],
  [{ risk: "HIGH" }, [needsAcceptance]],
  [{ risk: "HIGH", acceptedBy: "coordinator" }, ["acceptedBy and acceptanceId are recorded together or not at all"]],
  [
    { acceptedBy: "coordinator", acceptanceId: "1" },
    ["a blast-radius acceptance applies only to HIGH/CRITICAL/UNKNOWN coverage"],
  ],
  [{ risk: "UNKNOWN", acceptedBy: "coordinator", acceptanceId: "1" }, []],
])("evidence before an edit with %j", (members, refusals) => {
  // A custom schema without a check of its own admits any value, so every issue found here comes
  // from the refinement.
  const schema = z.custom<Parameters<typeof refinePreflightEditEvidence>[0]>().superRefine(refinePreflightEditEvidence);
  // A successful parse has no error, which becomes the empty list that the passing cases expect.
  const issues = schema.safeParse({ ...unread, ...members }).error?.issues ?? [];
  expect(issues.map((issue) => issue.message)).toEqual(refusals);
});
