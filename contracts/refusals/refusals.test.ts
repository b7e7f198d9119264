/*
 * Checks the refusal catalogue as a whole, then the lines that different audiences read. The first
 * test counts the rules and runs every disclosed label through the word filter. The table builds
 * refusals from one shared list of evidence, so differences between lines come from the rule, the
 * audience and the next action.
 */
import { expect, test } from "vitest";
import { buildRefusal, disclosedEvidence, isNeverDisclosed, type NextAction, renderRefusalLine } from "./record.ts";
import { a2aRefusalCodes, type RefusalAudience, refusalRules } from "./rules.ts";

test("the catalogue is whole, and every label in it may be shown", () => {
  // The part before the first dot is the family. The total also guards the merge of the tables: a
  // code used in two of them would be overwritten and lower the count.
  const families = Object.keys(refusalRules).map((code) => code.split(".")[0]);
  expect(families).toHaveLength(70);
  expect(["dispatch", "context", "a2a"].map((family) => families.filter((name) => name === family).length)).toEqual([
    14, 20, 15,
  ]);
  expect(a2aRefusalCodes[0]).toBe("a2a.delivery_unavailable");
  const labels = Object.values(refusalRules).flatMap(({ disclose }) => Object.values(disclose).flat());
  // A listed label that the filter catches would silently vanish from every line.
  expect(labels.filter(isNeverDisclosed)).toEqual([]);
  expect(["leaseToken", "myAPIKEYid", "tokenless"].map(isNeverDisclosed)).toEqual([true, true, true]);
});

/**
 * The target stands before the caller and the caller twice, so the expected line proves that the
 * rule sets the order and the first entry wins.
 */
const evidence = [
  { label: "targetPartition", value: "b" },
  { label: "callerPartition", value: "a" },
  { label: "callerPartition", value: "again" },
  { label: "reason", value: "index missing" },
  { label: "secretNote", value: "x" },
];

// "constructor" and "no.such_rule" are not in the catalogue: both still give a line, but without
// evidence.
test.each<[string, RefusalAudience, NextAction | undefined, string]>([
  [
    "partition.mismatch",
    "agent",
    { kind: "none", because: "it is another workspace" },
    "Refused. → no way forward: it is another workspace (details deliberately withheld)",
  ],
  ["partition.mismatch", "operator", undefined, "Refused. [callerPartition=a · targetPartition=b]"],
  [
    "ship.review_unavailable",
    "operator",
    { kind: "operator", action: "index the code" },
    "Refused. [reason=index missing] → an operator must index the code",
  ],
  ["ship.review_unavailable", "external", { kind: "retry", after: "a minute" }, "Refused. → retry a minute"],
  [
    "no.such_rule",
    "operator",
    { kind: "command", command: "zova doctor", action: "look for the cause" },
    "Refused. → look for the cause — `zova doctor`",
  ],
  ["constructor", "operator", undefined, "Refused."],
])("%s, read by the %s", (rule, audience, nextAction, line) => {
  // Asks for "full" each time, yet the agent's line for "partition.mismatch" must say that details
  // are withheld.
  const refusal = buildRefusal({
    rule,
    summary: "Refused.",
    surface: "test",
    evidence,
    disclosure: "full",
    ...(nextAction && { nextAction }),
  });
  expect(renderRefusalLine(refusal, audience)).toBe(line);
});

test("a refusal without evidence shows none", () => {
  // The rule names three labels for agents; with no evidence to match, none may appear, not even
  // as an empty value.
  expect(disclosedEvidence(buildRefusal({ rule: "role.ceiling", summary: "No.", surface: "test" }), "agent")).toEqual(
    [],
  );
});
