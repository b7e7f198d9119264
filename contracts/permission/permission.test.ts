/*
 * Checks the permission schemas and the functions that decide on a request: its expiry, whether it
 * can still be acted on, whether it is bound to a call, and how a tool call is classed. The schema
 * rows change a named sample through refusalsOf and compare the refusals; the others call the
 * functions with plain values.
 */
import { expect, test } from "vitest";
import { refusalsOf } from "../sample-refusals.ts";
import { classifyToolAction } from "../tools/action.ts";
import {
  permissionRequestIsActionable,
  permissionRequestUsesV2Identity,
  readPermissionRequestExpiry,
  shortDigest,
} from "./request.ts";

// A radius may be absolute and padded, but a dot segment is refused even between backslashes. Only
// `kind` changes in the corroboration row, so "freshness" in its refusal is the sample's own
// property. The 129 sources are one over the limit of 128.
test.each<[string, Record<string, unknown>, string[]]>([
  ["ToolPostureProfile", { "postures.network": "allow" }, ["postures.network: invalid_value"]],
  ["ToolPostureProfile", { taskRadius: [" /srv/app "] }, []],
  [
    "ToolPostureProfile",
    { taskRadius: ["lib\\..\\x"] },
    ["taskRadius.0: task-radius prefixes must be canonical (no '.' or '..' segments)"],
  ],
  ["TaintEvidence", { property: "secret" }, ["property: grounding cannot satisfy secret"]],
  ["TaintEvidence", { kind: "corroboration" }, ["property: corroboration cannot satisfy freshness"]],
  ["TaintRecord", { "origin.sources": Array(129).fill("x") }, ["origin.sources: too_big"]],
  ["TaintRecord", { "tenant.binding": "a\0b" }, ["tenant.binding: Invalid input"]],
])("%s with %j", (name, changes, refusals) => {
  expect(refusalsOf(name, changes)).toEqual(refusals);
});

/**
 * A fixed clock makes the edge testable: an expiry equal to `now` is already expired, and one
 * millisecond later is live.
 */
const now = new Date("2027-01-01T00:00:00.000Z");
test.each([
  [null, "none", true],
  ["2027-01-01T00:00:00.000Z", "expired", false],
  ["2027-01-01T00:00:00.001Z", "live", true],
  [new Date(now.getTime() + 1), "live", true],
  ["soon", "malformed", false],
])("a request that expires at %s is %s", (expiresAt, expiry, actionable) => {
  expect(readPermissionRequestExpiry(expiresAt, now)).toBe(expiry);
  expect(permissionRequestIsActionable({ status: "pending", expiresAt }, now)).toBe(actionable);
  expect(permissionRequestIsActionable({ status: "approved", expiresAt }, now)).toBe(false);
  // Any truthy cancelledAt blocks the request, whatever its form, even while the expiry is live.
  expect(permissionRequestIsActionable({ status: "pending", expiresAt, cancelledAt: "x" }, now)).toBe(false);
});

test("a request is bound to its call when all four members are there", () => {
  // "n" and "d" don't have the form of a nonce or digest, yet they pass, because only types and an
  // empty nonce are looked at.
  const identity = { requestNonce: "n", sessionGeneration: 1, toolName: "Bash", requestPayloadDigest: "d" };
  expect(permissionRequestUsesV2Identity(identity)).toBe(true);
  expect(permissionRequestUsesV2Identity({ ...identity, requestNonce: "" })).toBe(false);
  expect(permissionRequestUsesV2Identity({ ...identity, sessionGeneration: "1" })).toBe(false);
  expect([shortDigest("0123456789ab"), shortDigest("0123456789a")]).toEqual(["0123456789ab…", "0123456789a"]);
});

// A path is returned with its padding, but a blank one gives null. A Bash command counts as a test
// only when, trimmed, it equals a listed check command; an empty command gives null even when the
// list holds an empty one.
test.each([
  [
    { toolName: "Read", path: "a" },
    { class: "read", path: "a" },
  ],
  [{ toolName: "Read", command: "ls" }, null],
  [
    { toolName: "Write", path: " a " },
    { class: "edit", path: " a " },
  ],
  [{ toolName: "Write", path: "  " }, null],
  [{ toolName: "WebFetch" }, { class: "network" }],
  [{ toolName: "Bash", command: " npm test ", checkCommands: ["npm test"] }, { class: "test" }],
  [{ toolName: "Bash", command: "", checkCommands: [""] }, null],
  [{ toolName: "Bash", command: "npm test" }, null],
])("tool call %j is classed %j", (call, action) => {
  expect(classifyToolAction(call)).toEqual(action);
});
