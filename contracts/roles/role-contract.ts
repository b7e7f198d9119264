/*
 * Defines the contract that says what a role may do, and the records around it: events, chat pins,
 * read results and whole documents. RoleContract checks the form alone; narrowingIssues then
 * compares a contract with the catalogue entry of its enforcementRole, and
 * CeilingBoundRoleContract joins the two so that parsing refuses a contract wider than its role.
 * Seeds go through that same schema, and so does each contract in a document. Code that parses
 * with plain RoleContract has to call narrowingIssues itself to learn about the ceilings.
 */
import { z } from "zod";
import { compareCodeUnits } from "../base/canonical-json.ts";
import {
  addIssue,
  BareDigest,
  hasAsciiControl,
  trimmedText,
  UtcTimestamp,
  uniqueBoundedArray,
  valuesAreUnique,
} from "../base/forms.ts";
import { PermissionMode, SandboxMode } from "../vendors/lane-profile.ts";
import { CrewRole, RoleAuthority, roleCatalog, writeToolNames } from "./crew-role.ts";
import { RuntimeCapability } from "./runtime-capability.ts";

export const McpServerPolicy = z.enum(["inherit", "governed-only"]);
export type McpServerPolicy = z.infer<typeof McpServerPolicy>;

export const EvidenceObligation = z.enum(["handoff_packet", "review_verdict", "citations_required"]);
export type EvidenceObligation = z.infer<typeof EvidenceObligation>;

export const CommunicationDuty = z.enum(["announce_claims", "answer_peer_questions"]);
export type CommunicationDuty = z.infer<typeof CommunicationDuty>;

/**
 * The most contracts that one document may carry: 128 parse, 129 are refused.
 */
export const ROLE_CONTRACT_LIST_LIMIT = 128;

/**
 * The first character must be a letter or a digit, so "-reviewer" fails while "reviewer-2" and
 * "team:qa.1" pass.
 */
const ContractId = trimmedText(128).regex(/^[A-Za-z0-9][A-Za-z0-9._:-]*$/);
const ContractVersion = z.int().min(1);

/**
 * Refuses names with ASCII control characters, on top of the trimming and the length.
 */
const DeniedTool = trimmedText(256).refine((name) => !hasAsciiControl(name));

/**
 * Both caps are optional but an empty object is refused, so a contract without caps leaves out
 * budgetHooks altogether. The refinement compares with undefined and not by truth: a maxUsdPerJob
 * of 0 is a declared cap and passes, while maxTokensPerJob starts at 1.
 */
const BudgetHooks = z
  .strictObject({ maxUsdPerJob: z.number().min(0).optional(), maxTokensPerJob: z.int().min(1).optional() })
  .refine(
    (hooks) => hooks.maxUsdPerJob !== undefined || hooks.maxTokensPerJob !== undefined,
    "budgetHooks must declare at least one cap",
  );

/** What an agent may do while it holds a role, and what it owes. */
export const RoleContract = z.strictObject({
  contractId: ContractId,
  version: ContractVersion,
  displayName: trimmedText(128),
  summary: trimmedText(512),
  safetyClass: RoleAuthority,
  /** The built-in role whose ceilings hold. */
  enforcementRole: CrewRole,
  maxSandbox: SandboxMode,
  maxPermissionMode: PermissionMode,
  allowsWriteTools: z.boolean(),
  requiredCapabilities: z
    .array(RuntimeCapability)
    .max(RuntimeCapability.options.length)
    .refine(valuesAreUnique, "requiredCapabilities must be unique"),
  additionalDeniedTools: z.array(DeniedTool).max(128).refine(valuesAreUnique, "additionalDeniedTools must be unique"),
  mcpServerPolicy: McpServerPolicy,
  delegation: z.strictObject({ maxChildSafetyClass: z.enum([...RoleAuthority.options, "none"]) }),
  evidenceObligations: uniqueBoundedArray(EvidenceObligation, 16),
  communicationDuties: uniqueBoundedArray(CommunicationDuty, 16),
  budgetHooks: BudgetHooks.optional(),
  defaultHarnessKey: trimmedText(128).optional(),
});
export type RoleContract = z.infer<typeof RoleContract>;

export const ROLE_CONTRACT_FIELDS = RoleContract.keyof().options;
/**
 * A field is required when its own schema refuses undefined. Asking the schemas keeps this list in
 * step with RoleContract: of 17 fields, budgetHooks and defaultHarnessKey accept undefined, which
 * leaves 15.
 */
export const ROLE_CONTRACT_REQUIRED_FIELDS = ROLE_CONTRACT_FIELDS.filter(
  (field) => !RoleContract.shape[field].safeParse(undefined).success,
);

/**
 * RoleAuthority lists its options from wide to narrow, the reverse of what exceeds needs, hence
 * this list. A new authority must be placed here too: one that is missing has index -1 and would
 * never count as too wide.
 */
const authoritiesFromNarrow: readonly RoleAuthority[] = ["read-only", "write", "coordinate"];

/** Whether `value` is wider than `ceiling` in an enumeration that runs from narrow to wide. */
function exceeds<Value>(order: readonly Value[], value: Value, ceiling: Value): boolean {
  // Equal values don't exceed. With the authorities above, "write" under a "read-only" ceiling
  // gives 1 > 0, true, and "read-only" under "write" gives 0 > 1, false.
  return order.indexOf(value) > order.indexOf(ceiling);
}

/**
 * The path leads to the member at fault, one key per step, so a nested one reads ["delegation",
 * "maxChildSafetyClass"].
 */
export interface NarrowingIssue {
  path: string[];
  message: string;
}

/** Where a contract is wider than the built-in role that enforces it. */
export function narrowingIssues(contract: RoleContract): NarrowingIssue[] {
  const { enforcementRole, safetyClass, delegation } = contract;
  const ceiling = roleCatalog[enforcementRole];
  // Each check adds its own issue and none returns early, so a contract learns about all its
  // excesses at once, in the order of the checks. An empty list means that it stays within its
  // role.
  const issues: NarrowingIssue[] = [];
  // Must be equal, not merely no wider: an implementer contract that claims "read-only" is refused
  // as well.
  if (safetyClass !== ceiling.authority) {
    issues.push({
      path: ["safetyClass"],
      message: `safetyClass must equal enforcementRole '${enforcementRole}' authority '${ceiling.authority}'`,
    });
  }
  // Relies on SandboxMode listing its options from narrow to wide; reordering that enumeration
  // would change the verdicts here. The same holds for PermissionMode below.
  if (exceeds(SandboxMode.options, contract.maxSandbox, ceiling.maxSandbox)) {
    issues.push({
      path: ["maxSandbox"],
      message: `maxSandbox exceeds enforcementRole ceiling '${ceiling.maxSandbox}'`,
    });
  }
  if (exceeds(PermissionMode.options, contract.maxPermissionMode, ceiling.maxPermissionMode)) {
    issues.push({
      path: ["maxPermissionMode"],
      message: `maxPermissionMode exceeds enforcementRole ceiling '${ceiling.maxPermissionMode}'`,
    });
  }
  if (contract.allowsWriteTools && !ceiling.allowsWriteTools) {
    issues.push({ path: ["allowsWriteTools"], message: "allowsWriteTools exceeds enforcementRole ceiling" });
  }
  // Here the role sets a floor instead of a ceiling: a contract may ask for more capabilities but
  // may not drop one. A scout requires none, so an empty list suits it.
  if (!ceiling.requiredCapabilities.every((capability) => contract.requiredCapabilities.includes(capability))) {
    issues.push({
      path: ["requiredCapabilities"],
      message: "requiredCapabilities must include every enforcementRole requirement",
    });
  }
  // Measured against the contract's own safetyClass, not the catalogue. A "write" contract may
  // have children up to "write", and "none" is left out of the comparison because it has no place
  // in the order.
  const child = delegation.maxChildSafetyClass;
  if (child !== "none" && exceeds(authoritiesFromNarrow, child, safetyClass)) {
    issues.push({
      path: ["delegation", "maxChildSafetyClass"],
      message: "delegation.maxChildSafetyClass exceeds the contract safetyClass",
    });
  }
  return issues;
}

/** A contract that is no wider than its built-in role. */
export const CeilingBoundRoleContract = RoleContract.superRefine((contract, context) => {
  for (const { path, message } of narrowingIssues(contract)) addIssue(context, path, message);
});

/** The first contract of a built-in role. Stored copies are compared with it byte by byte. */
export function seedRoleContractDocument(role: CrewRole): RoleContract {
  const { authority, summary, requiredCapabilities, maxSandbox, maxPermissionMode, allowsWriteTools } =
    roleCatalog[role];
  // Parsing makes a catalogue entry that breaks the contract rules throw here instead of giving a
  // bad seed. The capabilities are copied, since sort works in place and the catalogue's list must
  // keep its order, and sorted so that this order doesn't show in the stored text: the
  // orchestrator's "canStreamEvents", "canInterrupt", "canBackground" come out reversed. Any
  // change to these values, the summary included, makes stored copies differ.
  return CeilingBoundRoleContract.parse({
    contractId: role,
    version: 1,
    displayName: role.charAt(0).toUpperCase() + role.slice(1),
    summary,
    safetyClass: authority,
    enforcementRole: role,
    maxSandbox,
    maxPermissionMode,
    allowsWriteTools,
    requiredCapabilities: [...requiredCapabilities].sort(compareCodeUnits),
    additionalDeniedTools: [],
    mcpServerPolicy: "inherit",
    delegation: { maxChildSafetyClass: authority },
    evidenceObligations: [],
    communicationDuties: [],
  });
}

/**
 * reason may be null but not left out, as the object is strict and the member isn't optional.
 */
export const RoleContractEvent = z.strictObject({
  contractId: ContractId,
  version: ContractVersion,
  kind: z.enum(["proposed", "activated", "retired"]),
  principal: trimmedText(256),
  reason: trimmedText(512).nullable(),
  occurredAt: UtcTimestamp,
});
export type RoleContractEvent = z.infer<typeof RoleContractEvent>;

export const RoleContractChatPin = z.strictObject({
  chatId: trimmedText(256),
  contractId: ContractId,
  version: ContractVersion,
});
export type RoleContractChatPin = z.infer<typeof RoleContractChatPin>;

/** "malformed" is found on reading, never stored. */
export const RoleContractState = z.enum(["proposed", "active", "superseded", "retired", "malformed"]);
export type RoleContractState = z.infer<typeof RoleContractState>;

/** A pinned version, as a chat's list of pins reports it. */
export const RoleContractPin = z.strictObject({
  contractId: ContractId,
  version: ContractVersion,
  state: RoleContractState,
  enforcementRole: trimmedText(64),
  contentDigest: BareDigest,
});
export type RoleContractPin = z.infer<typeof RoleContractPin>;

/**
 * The status decides which members may appear: "ok" stands alone, while "unavailable" must bring a
 * code and a reason, and may add how to recover.
 */
export const RoleContractsRead = z.discriminatedUnion("status", [
  z.strictObject({ status: z.literal("ok") }),
  z.strictObject({
    status: z.literal("unavailable"),
    code: z.enum(["store_unavailable", "stored_malformed", "pin_list_truncated"]),
    reason: trimmedText(512),
    recovery: trimmedText(512).optional(),
  }),
]);
export type RoleContractsRead = z.infer<typeof RoleContractsRead>;

/**
 * One contract wider than its role makes the whole document fail to parse. Here version is that of
 * the document's form, not of a contract.
 */
export const RoleContractDocument = z.strictObject({
  version: z.literal(1),
  contracts: z.array(CeilingBoundRoleContract).max(ROLE_CONTRACT_LIST_LIMIT),
  sourceDigest: BareDigest,
});
export type RoleContractDocument = z.infer<typeof RoleContractDocument>;

/** The vendors' own tools that a contract may deny by name. */
export const KNOWN_AGENT_TOOL_NAMES: readonly string[] = [
  ...writeToolNames,
  "Read",
  "Bash",
  "Shell",
  "Glob",
  "Grep",
  "LS",
  "Task",
  "Agent",
  "WebFetch",
  "WebSearch",
  "NotebookRead",
  "TodoWrite",
  "TodoRead",
  "Skill",
  "KillShell",
  "BashOutput",
  "ExitPlanMode",
];
