/*
 * Tests the role vocabulary, the contract rules and the role plan. The first table starts from a
 * seed, which is within its ceilings, and changes one member, so an expected message can come from
 * that change alone. Two further tables do the like by member path through refusalsOf. The rest
 * pins the exact text of a seed and the sizes of the lists, so a change to the catalogue or the
 * tool names has to be made here too.
 */
import { expect, test } from "vitest";
import { canonicalJson } from "../base/canonical-json.ts";
import { refusalsOf } from "../sample-refusals.ts";
import { CrewRole, isDispatchableRole, lowerCaseWriteToolNames, writeToolNames } from "./crew-role.ts";
import {
  KNOWN_AGENT_TOOL_NAMES,
  narrowingIssues,
  ROLE_CONTRACT_FIELDS,
  ROLE_CONTRACT_REQUIRED_FIELDS,
  type RoleContract,
  RoleContractDocument,
  seedRoleContractDocument,
} from "./role-contract.ts";

// Empty lists mark changes that stay allowed: a scout may ask for an extra capability, and "none"
// is narrower than any child authority.
test.each<[CrewRole, Partial<RoleContract>, string[]]>([
  ["reviewer", { safetyClass: "write" }, ["safetyClass must equal enforcementRole 'reviewer' authority 'read-only'"]],
  ["reviewer", { maxSandbox: "workspace-write" }, ["maxSandbox exceeds enforcementRole ceiling 'read-only'"]],
  ["scout", { maxPermissionMode: "default" }, ["maxPermissionMode exceeds enforcementRole ceiling 'strict'"]],
  ["reviewer", { allowsWriteTools: true }, ["allowsWriteTools exceeds enforcementRole ceiling"]],
  [
    "implementer",
    { requiredCapabilities: [] },
    ["requiredCapabilities must include every enforcementRole requirement"],
  ],
  ["scout", { requiredCapabilities: ["canInterrupt"] }, []],
  [
    "implementer",
    { delegation: { maxChildSafetyClass: "coordinate" } },
    ["delegation.maxChildSafetyClass exceeds the contract safetyClass"],
  ],
  ["scout", { delegation: { maxChildSafetyClass: "none" } }, []],
])("a contract for %s with %j", (role, change, messages) => {
  // Calls narrowingIssues directly, as parsing would have to accept the changed contract first.
  // The whole list is compared, so a second issue fails the row: a reviewer raised to "write"
  // still has "read-only" children and yields just the one message.
  const issues = narrowingIssues({ ...seedRoleContractDocument(role), ...change });
  expect(issues.map(({ message }) => message)).toEqual(messages);
});

// Each refusal is the path, a colon, then the rule's own message or zod's issue code. An unknown
// key is reported on the object itself, which leaves the path empty.
test.each<[string, unknown, string[]]>([
  ["budgetHooks", {}, ["budgetHooks: budgetHooks must declare at least one cap"]],
  ["budgetHooks", { maxUsdPerJob: 0 }, []],
  [
    "requiredCapabilities",
    ["canStreamEvents", "canStreamEvents"],
    ["requiredCapabilities: requiredCapabilities must be unique"],
  ],
  ["evidenceObligations", ["review_verdict", "review_verdict"], ["evidenceObligations: values must be unique"]],
  ["contractId", "-reviewer", ["contractId: invalid_format"]],
  ["owner", "me", [": unrecognized_keys"]],
])("a contract with %s %j", (member, value, refusals) => {
  expect(refusalsOf("RoleContract", { [member]: value })).toEqual(refusals);
});

test("the first contract of a role is the same text everywhere and for ever", () => {
  // Compares the text and not the object, because stored copies are compared byte by byte. The
  // capabilities stand in sorted order, not in that of the catalogue.
  expect(canonicalJson(seedRoleContractDocument("orchestrator"))).toBe(
    '{"additionalDeniedTools":[],"allowsWriteTools":true,"communicationDuties":[],"contractId":"orchestrator",' +
      '"delegation":{"maxChildSafetyClass":"coordinate"},"displayName":"Orchestrator","enforcementRole":"orchestrator",' +
      '"evidenceObligations":[],"maxPermissionMode":"default","maxSandbox":"workspace-write","mcpServerPolicy":"inherit",' +
      '"requiredCapabilities":["canBackground","canInterrupt","canStreamEvents"],"safetyClass":"coordinate",' +
      '"summary":"Plans the mission, assigns roles, dispatches and reconciles the crew.","version":1}',
  );
  // Seeding every role also proves that each catalogue entry passes its own ceilings, since a
  // failing parse would throw.
  const seeds = CrewRole.options.map(seedRoleContractDocument);
  expect(seeds.map(({ displayName }) => displayName)).toContain("Qa");
  const document = { version: 1, contracts: seeds, sourceDigest: "0".repeat(64) };
  expect(RoleContractDocument.safeParse(document).success).toBe(true);
  // One more than the limit of 128. The repeated seed is valid, so the length is what gets
  // refused.
  const tooMany = { ...document, contracts: Array(129).fill(seeds[0]) };
  expect(RoleContractDocument.safeParse(tooMany).success).toBe(false);
});

test("the vocabularies are complete", () => {
  expect(CrewRole.options.filter((role) => !isDispatchableRole(role))).toEqual(["orchestrator"]);
  // Equal sizes of 21 show that no two write tools fall together in lower case; the known names
  // are those 21 and 17 others.
  expect([lowerCaseWriteToolNames.size, writeToolNames.length, KNOWN_AGENT_TOOL_NAMES.length]).toEqual([21, 21, 38]);
  // The two fields that aren't required are budgetHooks and defaultHarnessKey.
  expect([ROLE_CONTRACT_FIELDS.length, ROLE_CONTRACT_REQUIRED_FIELDS.length]).toEqual([17, 15]);
});

// Each value lies just past its bound: a fit above 1, an empty reason, and nine unfilled roles
// where eight are allowed.
test.each<[string, unknown, string[]]>([
  ["bindings.0.fit", 1.2, ["bindings.0.fit: too_big"]],
  ["bindings.0.reason", "", ["bindings.0.reason: too_small"]],
  ["unfilled", Array(9).fill("docs"), ["unfilled: too_big"]],
])("a role plan with %s %j", (path, value, refusals) => {
  expect(refusalsOf("RolePlan", { [path]: value })).toEqual(refusals);
});
