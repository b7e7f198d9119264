/*
 * Sorts texts into three outcomes: a tag that is read and written back unchanged, a tag that names
 * nothing approvable, and a text that is no tag. The last two must stay apart, "other" against
 * null.
 */
import { expect, it } from "vitest";
import { parseGateTag, writeGateTag } from "./gate-tag.ts";

/**
 * 64 lower-case hex digits, the only form a plan digest may have; the upper-case copy below is
 * refused.
 */
const digest = "ab".repeat(32);

it.each([
  [
    "[gate:set_fleet claude-code=2,codex=1]",
    {
      counts: new Map([
        ["claude-code", 2],
        ["codex", 1],
      ]),
    },
  ],
  [`[gate:apply_topology plan=${digest} counts=codex=2]`, { planDigest: digest, counts: new Map([["codex", 2]]) }],
  ["[gate:apply_workflow runId=r1]", { runId: "r1" }],
  ["[gate:apply_workflow runId=r1 proposal=p9]", { runId: "r1", proposalHash: "p9" }],
  ["[gate:amend_workflow runId=r1 amendment=a1 steps=s1]", { runId: "r1", amendmentId: "a1", stepsHash: "s1" }],
  ["[gate:dispatch_action vendor=codex action=exec]", { vendor: "codex", verb: "exec" }],
  ["[gate:mission_rollover jobId=j1 issued=42]", { jobId: "j1", issued: 42 }],
  ["[gate:raise_budget jobId=j1 pool=600000 children=2]", { jobId: "j1", poolMs: 600_000, children: 2 }],
])("reads and writes %s", (text, members) => {
  const tag = parseGateTag(text);
  expect(tag).toMatchObject(members);
  // The guard narrows the type for `writeGateTag`. If parsing fails, the comparison fails too,
  // because null or false is not the text.
  expect(tag && tag.action !== "other" && writeGateTag(tag)).toBe(text);
});

// Well-formed brackets around an unknown action or wrong arguments. The last case fails by order
// alone: descendants must come before children.
it.each([
  "[gate:merge now]",
  "[gate:Set_Fleet codex=1]",
  "[gate:toString x]",
  "[gate:apply_workflow runId=r1 extra]",
  `[gate:apply_topology plan=${digest.toUpperCase()} counts=codex=2]`,
  "[gate:mission_rollover jobId=j1 issued=1234567890]",
  "[gate:raise_budget jobId=j1 pool=1 children=2 descendants=3]",
])("finds nothing to approve in %s", (text) => {
  expect(parseGateTag(text)).toEqual({ action: "other" });
});

it.each([
  "",
  "[gate:set_fleet]",
  "[gate:set_fleet\tcodex=1]",
  "[gate:set_fleet codex=1] ",
  "[gate:set_fleet codex=1]\n",
])("takes %j for no tag", (text) => expect(parseGateTag(text)).toBeNull());
