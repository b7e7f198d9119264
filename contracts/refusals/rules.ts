/*
 * Holds the catalogue of refusal codes, each with a title and the evidence labels that every
 * audience may see. The codes are grouped in tables of drafts, which are spread into one object,
 * completed and passed through frozen at the end. The lists and types of codes are derived from
 * those same tables, so a code is written down once and appears everywhere. The tables are
 * constants that are read while the module loads and therefore have to stand above the catalogue.
 */
import { frozen } from "../base/frozen.ts";

/** Who reads a refusal: a crew agent, the desktop's operator, or a peer outside the crew. */
export type RefusalAudience = "agent" | "operator" | "external";

type Labels = readonly string[];

/**
 * As a table writes it: external may be left out here, while the finished RefusalRule always has a
 * list for it.
 */
interface RefusalRuleDraft {
  title: string;
  disclose: { agent: Labels; operator: Labels; external?: Labels };
}

export interface RefusalRule {
  title: string;
  /** The evidence that each audience may see, in the order in which it is shown. */
  disclose: Readonly<Record<RefusalAudience, Labels>>;
}

/**
 * A rule with a title alone discloses nothing to anyone. The lists go by position, so one meant
 * for the operator needs an agent list before it, even an empty one: rule("…", [], ["reason"])
 * shows the reason to the operator only.
 */
function rule(title: string, agent: Labels = [], operator: Labels = [], external?: Labels): RefusalRuleDraft {
  // Leaves the external key out when no list was given. An empty array is truthy and would be
  // kept; after completion both come to the same empty list.
  return { title, disclose: external ? { agent, operator, external } : { agent, operator } };
}

/** Rules that say nothing of outside peers disclose nothing to them. */
export function defineRefusalRules<Code extends string>(
  drafts: Readonly<Record<Code, RefusalRuleDraft>>,
): Readonly<Record<Code, RefusalRule>> {
  // Fills in the empty external list, so that readers can index disclose by any audience without a
  // test. Object.fromEntries gets plain arrays here and yields any, so the compiler does not
  // compare these objects with RefusalRule; a member added to that type must be added here by
  // hand.
  const rules = Object.entries<RefusalRuleDraft>(drafts).map(([code, { title, disclose }]) => [
    code,
    { title, disclose: { agent: disclose.agent, operator: disclose.operator, external: disclose.external ?? [] } },
  ]);
  return frozen(Object.fromEntries(rules));
}

/**
 * Deliberately without a type annotation, as are the other tables: the exact keys stay known to
 * the compiler, and the code types are taken from them. Annotated as a record of strings, they
 * would widen to string. Only the admission rule discloses anything, and it shows the agent and
 * the operator the same two labels.
 */
export const dispatchRefusalRules = {
  "dispatch.admission_rejected": rule(
    "Dispatch admission rejected the request",
    ["status", "requestId"],
    ["status", "requestId"],
  ),
  "dispatch.authority_required": rule("Dispatch authority is required"),
  "dispatch.brief_invalid": rule("The dispatch brief is invalid"),
  "dispatch.request_invalid": rule("The dispatch request is invalid"),
  "dispatch.posture_incompatible": rule("The requested dispatch posture is incompatible"),
  "dispatch.posture_denied": rule("Dispatch was denied by the caller's posture"),
  "dispatch.posture_unknown_version": rule("The requested posture version is unknown"),
  "dispatch.posture_binding_mismatch": rule("Dispatch posture binding differs"),
  "dispatch.posture_enforcement_unavailable": rule("Dispatch posture evidence is unavailable"),
  "dispatch.quota_exhausted": rule("The lane quota is exhausted"),
  "dispatch.task_unavailable": rule("The dispatch task is unavailable or unready"),
  "dispatch.lease_required": rule("The runner's active launch lease is required"),
  "dispatch.budget_exhausted": rule("The dispatch exceeds its budget"),
  "dispatch.lineage_invalid": rule("Dispatch lineage could not be established"),
};

/**
 * Titles only, so none of these shows evidence to any audience, whatever a refusal carries. To
 * open a label it has to be named here for the audience concerned.
 */
const allocationRefusalRules = {
  "context.allocation_replay_mismatch": rule("Context allocation replay differs"),
  "context.allocation_version_unknown": rule("Context allocator version is unavailable"),
  "context.allocation_policy_unknown": rule("Context allocation policy differs"),
  "context.allocation_mode_forbidden": rule("Context allocator mode changed"),
  "context.allocation_admission_violation": rule("Context allocation is outside authorized context"),
  "context.allocation_content_mismatch": rule("Context frame does not match its allocation"),
  "context.allocation_budget_exceeded": rule("Context frame exceeds its budget"),
  "context.allocation_request_reused": rule("Context allocation request id was reused"),
  "context.allocation_promotion_unproven": rule("Context allocator promotion lacks evidence"),
};

/**
 * Kept apart from the input rules below so that those codes can also be listed by themselves;
 * orderingRefusalCodes joins the two groups again.
 */
const orderingRefusalRules = {
  "context.order_receipt_required": rule("This job requires an ordered delivery receipt"),
  "context.order_producer_incompatible": rule("The runner discarded the ordering block"),
  "context.order_replay_mismatch": rule("Ordering receipt does not match the brain's re-derivation"),
  "context.order_source_drift": rule("Ordering projection sources changed"),
  "context.order_region_unsupported": rule("Required order crosses fixed prompt regions"),
  "context.order_projection_unavailable": rule("Ordering projection is unavailable"),
  "context.order_requires_applied_allocation": rule("Required ordering needs the applied allocator"),
};

/** What is wrong with the ordering input itself. */
const orderingInputRefusalRules = {
  "context.order_input_invalid": rule("Ordering input is invalid"),
  "context.order_duplicate_artifact": rule("Ordering input repeats an artifact"),
  "context.order_predecessor_unavailable": rule("A required predecessor is not included"),
  "context.order_cycle": rule("Ordering relations are cyclic"),
};

/**
 * The only table that names labels for outside peers. In five rules they see the same as the
 * operator while the agent sees nothing, as with the method in "a2a.method_unsupported". Where the
 * third list is absent, as in "a2a.gateway_disabled", the operator's labels do not reach the peer.
 * The rules of this family that are always withheld have no labels at all. The order of entries is
 * also the order of a2aRefusalCodes.
 */
const a2aRefusalRules = {
  "a2a.delivery_unavailable": rule("A2A reply recording is unavailable"),
  "a2a.request_invalid": rule("A2A request does not match the bounded gateway contract"),
  "a2a.task_not_cancelable": rule("A completed A2A task cannot be canceled"),
  "a2a.peer_credential_invalid": rule("A2A peer credential refused"),
  "a2a.method_unsupported": rule("A2A method refused — gateway is pull-only", [], ["method"], ["method"]),
  "a2a.part_unsupported": rule("A2A message part refused", [], ["partIndex", "member"], ["partIndex", "member"]),
  "a2a.kind_unsupported": rule("A2A message kind refused", [], ["kind", "allowedKinds"], ["kind", "allowedKinds"]),
  "a2a.citation_refused": rule("A2A note citation refused"),
  "a2a.replay_conflict": rule("A2A retry identity conflicted", [], ["messageId"], ["messageId"]),
  "a2a.task_not_found": rule("A2A task not found"),
  "a2a.rate_limited": rule(
    "A2A request rate limited",
    [],
    ["limit", "observed", "windowMs"],
    ["limit", "observed", "windowMs"],
  ),
  "a2a.reply_required": rule("A2A external address requires an inbound reply", ["peer"], ["peer"]),
  "a2a.external_address_unbound": rule("A2A external address is not bound to this chat"),
  "a2a.external_not_waitable": rule("An external mailbox has no waitable agent state"),
  "a2a.gateway_disabled": rule("A2A gateway is disabled", [], ["reason"]),
};

/**
 * In each of these the operator sees at least what the agent sees, and often more:
 * "budget.exhausted" adds budgetOwner for the operator. The operator's order may differ, as in
 * "ship.review_blind", where note comes first. Outside peers get nothing from this table.
 * "capability.job_mismatch" and "partition.mismatch" keep the agent's list empty, which fits their
 * place among the rules that are always withheld.
 */
const furtherRefusalRules = {
  "ship.review_blind": rule(
    "Merge blocked — review blind",
    ["blindFiles", "changedFiles", "verdict", "blindCause"],
    ["note", "blindFiles", "changedFiles", "verdict", "firstBlindFile", "indexAgeMinutes", "blindCause"],
  ),
  "worktree.advance_conflict": rule(
    "Worktree advance refused — conflict",
    ["kind", "files", "paths"],
    ["kind", "files", "paths"],
  ),
  "ship.review_unavailable": rule(
    "Merge blocked — review evidence unavailable",
    ["reason"],
    ["reason", "indexAgeMinutes"],
  ),
  "role.ceiling": rule(
    "Role refused — outside this lane's ceiling",
    ["vendor", "requestedRole", "allowedRoles"],
    ["vendor", "requestedRole", "allowedRoles"],
  ),
  "role.profile_exceeds": rule(
    "Launch refused — composed profile exceeds the role",
    ["role", "field", "requested", "ceiling"],
    ["role", "field", "requested", "ceiling", "vendor"],
  ),
  "capability.tier": rule(
    "Refused — this verb is operator-tier",
    ["heldTier", "requiredTier"],
    ["heldTier", "requiredTier", "verb"],
  ),
  "capability.job_mismatch": rule(
    "Refused — capability is bound to a different job",
    [],
    ["boundJobId", "requestedJobId"],
  ),
  "capability.expired": rule("Refused — capability lapsed", ["expiredAt"], ["expiredAt", "leaseKey"]),
  "partition.mismatch": rule("Refused — outside this workspace partition", [], ["callerPartition", "targetPartition"]),
  "mcp.tool_not_in_tier": rule("Tool refused — not in this tier", ["tool", "tier"], ["tool", "tier", "availableIn"]),
  "mcp.server_denied": rule("MCP server refused — deny-first", ["server"], ["server", "reason"]),
  "budget.exhausted": rule(
    "Refused — budget exhausted",
    ["remainingMs", "requestedMs"],
    ["remainingMs", "requestedMs", "budgetOwner"],
  ),
  "delegation.deadline": rule(
    "Delegation refused — mission window expired",
    ["deadlineAt", "remainingWindowMs", "remainingDescendantBudgetMs"],
    ["deadlineAt", "remainingWindowMs", "remainingDescendantBudgetMs", "rootJobId"],
  ),
  "delegation.depth": rule("Delegation refused — depth cap", ["depth", "cap"], ["depth", "cap", "rootJobId"]),
  "delegation.children": rule(
    "Delegation refused — per-parent child cap",
    ["children", "cap"],
    ["children", "cap", "parentJobId"],
  ),
  "delegation.refused": rule(
    "Delegation refused — standing delegation",
    ["refusal", "operation"],
    ["refusal", "operation", "grantId", "decisionId"],
  ),
  "delegation.descendants": rule(
    "Delegation refused — aggregate descendant cap",
    ["descendants", "cap"],
    ["descendants", "cap", "rootJobId"],
  ),
  "workflow.not_amendable": rule(
    "Amendment refused — this run's status cannot gain a step",
    ["status", "amendable"],
    ["status", "amendable", "runId"],
  ),
  "preedit.impact_high": rule(
    "Edit refused — blast radius",
    ["risk", "directCallers", "symbol"],
    ["risk", "directCallers", "symbol", "affectedProcesses"],
  ),
  "preedit.index_stale": rule(
    "Edit refused — code index is stale",
    ["indexCommit", "headCommit"],
    ["indexCommit", "headCommit", "indexAgeMinutes"],
  ),
  "protocol.version_skew": rule(
    "Refused — protocol version skew",
    ["surface", "expected", "received"],
    ["surface", "expected", "received"],
  ),
};

/**
 * Object.keys is typed as plain strings, and the cast restores the exact codes. It holds as long
 * as the object has no keys beyond its type, which is so for the literal tables here. The codes
 * come in the order in which the table lists them.
 */
const codesOf = <Rules extends object>(rules: Rules) => Object.keys(rules) as (keyof Rules & string)[];

/**
 * Grows and shrinks with the table, so removing a rule turns leftover uses of its code into type
 * errors.
 */
export type A2aRefusalCode = keyof typeof a2aRefusalRules;
export const a2aRefusalCodes = codesOf(a2aRefusalRules);
export const allocationRefusalCodes = codesOf(allocationRefusalRules);
export const orderingInputRefusalCodes = codesOf(orderingInputRefusalRules);
/**
 * The seven ordering codes come first and the four input codes after them, eleven in all. The line
 * above must run before this one, since its list is spread here.
 */
export const orderingRefusalCodes = [...codesOf(orderingRefusalRules), ...orderingInputRefusalCodes];

/** Every reason for which the product refuses, and what it tells whom about it. */
export const refusalRules = defineRefusalRules({
  ...dispatchRefusalRules,
  ...allocationRefusalRules,
  ...orderingRefusalRules,
  ...orderingInputRefusalRules,
  ...a2aRefusalRules,
  ...furtherRefusalRules,
});
/**
 * The union of the codes in all six tables. RefusalRecord takes any string as its rule, so this
 * type does not by itself keep unknown codes out of a refusal.
 */
export type RefusalCode = keyof typeof refusalRules;
