/*
 * Changes single members of valid sample records and checks exactly which refusals follow. Each
 * refusal is a path and then either an issue code or a written message. The lists are compared
 * whole and in order, so these cases also fix the order in which the schemas report.
 */
import { expect, test } from "vitest";
import { sampleRecords } from "../sample-records.ts";
import { refusalsOf } from "../sample-refusals.ts";
import { AGENT_SHARED_TOOLS } from "../tools/tiers.ts";
import { DelegationManifest } from "./manifest.ts";

const outside = "workspacePath: child workspace must remain inside the root workspace";
const delegateTool = "propagatedTools: a manifest that cannot delegate must not propagate the delegate tool";

// "/repository" shares its first letters with "/repo" but is another directory, while "a..b" is an
// ordinary name. "/repo/../etc" is refused only for its dot segment, because as text it still
// begins with "/repo/". A depth of 4 breaks two rules at once: the fixed ceiling of 3 and the
// manifest's own maxDepth.
test.each<[Record<string, unknown>, string[]]>([
  [{ workspacePath: "/repo" }, []],
  [{ workspacePath: "/repo/a..b" }, []],
  [{ workspacePath: "/repository" }, [outside]],
  [{ workspacePath: "/repo/../etc" }, ["workspacePath: workspace paths must be canonical"]],
  [{ workspacePath: "/repo\\.\\x" }, ["workspacePath: workspace paths must be canonical", outside]],
  [{ depth: 3, maxDepth: 2 }, ["depth: delegation depth exceeds maxDepth"]],
  [{ depth: 4 }, ["depth: too_big", "depth: delegation depth exceeds maxDepth"]],
  [{ propagatedTools: AGENT_SHARED_TOOLS.slice(0, 5) }, ["propagatedTools: too_small"]],
  [{ propagatedTools: [...AGENT_SHARED_TOOLS, "delegate"] }, [delegateTool]],
  [{ propagatedTools: [...AGENT_SHARED_TOOLS, "delegate"], canDelegate: true }, []],
  [{ "budget.startupTimeoutMs": 29_999 }, ["budget.startupTimeoutMs: too_small"]],
  [
    { "budget.maxWallMs": 60_000, "budget.startupTimeoutMs": 60_001, "budget.postOutputTimeoutMs": 60_002 },
    [
      "budget.postOutputTimeoutMs: budget.postOutputTimeoutMs exceeds budget.maxWallMs",
      "budget.startupTimeoutMs: budget.startupTimeoutMs (60001 ms) exceeds budget.maxWallMs (60000 ms); the no-first-output window must fit inside the wall budget",
    ],
  ],
])("a child manifest with %j", (changes, refusals) => {
  expect(refusalsOf("DelegationChildManifest", changes)).toEqual(refusals);
});

// Version 1 has no maxDescendantWallMs, so it passes only when that member is set to undefined.
// The native child id is 258 characters long with its two spaces and still passes, as the limit of
// 256 applies to the trimmed text. A grant's depth may reach 4, so 5 is the first refused.
test.each<[string, Record<string, unknown>, string[]]>([
  ["OrchestratorDelegationManifest", { version: 1 }, [": unrecognized_keys"]],
  ["OrchestratorDelegationManifest", { version: 1, maxDescendantWallMs: undefined }, []],
  ["SeatManifest", { expiresAt: "2027-01-01T11:30:00+02:00" }, ["expiresAt: invalid_format"]],
  ["SeatManifest", { apiToken: "short" }, ["apiToken: too_small"]],
  ["NativeChildReport", { facts: [] }, ["facts: too_small"]],
  ["NativeChildReport", { "facts.0.nativeChildId": ` ${"c".repeat(256)} ` }, []],
  [
    "NativeChildReport",
    { "facts.0.signal": "session_ended" },
    ["facts.0.terminal: `terminal` must agree with the signal's own terminality"],
  ],
  ["GovernedDescendants", { "descendants.0.grant.depth": 5 }, ["descendants.0.grant.depth: too_big"]],
  [
    "GovernedDescendants",
    { "descendants.0.grant.canDelegate": true },
    ["descendants.0.grant.canDelegate: invalid_value"],
  ],
])("%s with %j", (name, changes, refusals) => {
  expect(refusalsOf(name, changes)).toEqual(refusals);
});

test("either kind of manifest is a delegation manifest", () => {
  for (const name of ["OrchestratorDelegationManifest", "DelegationChildManifest"]) {
    expect(DelegationManifest.safeParse(sampleRecords[name]!.record).error).toBeUndefined();
  }
});
