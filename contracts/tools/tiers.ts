/*
 * Builds the list of tools offered to each seat out of smaller named lists. Owed-work tools are
 * derived from the verbs a role has, and the tiers then spread these lists together with the
 * shared, peer, coordinator and fleet tools. Spreading doesn't remove duplicates, so lists that
 * meet in one tier must have no name in common. A tool added to a shared list reaches each tier
 * that spreads it, and tiers.test.ts counts the results.
 */
import { frozen } from "../base/frozen.ts";

/** What each kind of principal may do with owed work. */
export const OwedWorkVerbsByRole = frozen({
  control: ["list", "read", "enqueue", "pickup", "renew", "release", "wait", "wake", "close", "readdress"],
  worker: ["list", "read", "enqueue", "pickup", "renew", "release", "wait", "wake", "close"],
  reviewer: ["read", "pickup", "wait", "release", "close"],
  observer: ["list", "read"],
  read: ["list", "read"],
});
/**
 * Taken from the control row, which therefore has to contain each verb that another role uses. A
 * verb added to the worker row alone would not fit owedWorkTools.
 */
export type OwedWorkVerb = (typeof OwedWorkVerbsByRole)["control"][number];

function owedWorkTools<Verb extends OwedWorkVerb>(verbs: readonly Verb[]) {
  // Turns "list" into "owed_work_list". The const assertion keeps the exact names in the type;
  // without it the result would be plain strings.
  return verbs.map((verb) => `owed_work_${verb}` as const);
}

/**
 * Kept apart from the owed-work tools because reviewers share these names but have fewer verbs.
 * Reviewers spread this list with their own verbs, while agents get it through AGENT_SHARED_TOOLS
 * with the worker's nine.
 */
const sharedToolsBesideOwedWork = frozen([
  "memory_search",
  "memory_recall",
  "memory_neighbors",
  "memory_clusters",
  "memory_explain",
  "memory_delete",
  "memory_clone",
  "memory_add",
  "memory_ground",
  "memory_preedit",
  "impact_memory",
  "preflight_edit",
  "task_context",
  "handoff_read",
  "code_query",
  "code_context",
  "code_impact",
  "repo_map",
  "review_diff",
  "data_boundaries",
  "flow_scope",
  "docs_query",
  "docs_context",
  "docs_impact",
  "capability_preflight",
  "whoami",
  "review_queue",
  "review_assignment",
  "review_submit",
]);

export const AGENT_SHARED_TOOLS = frozen([...sharedToolsBesideOwedWork, ...owedWorkTools(OwedWorkVerbsByRole.worker)]);
export const CREW_PEER_TOOLS = frozen([
  "publish_finding",
  "peer_message",
  "peer_inbox",
  "peer_wait",
  "peer_channel",
  "peer_ack",
  "claim_files",
  "release_files",
  "question_ask",
  "question_status",
  "question_withdraw",
  "crew_roles",
]);
export const REVIEWER_OWED_WORK_TOOLS = frozen(owedWorkTools(OwedWorkVerbsByRole.reviewer));
/**
 * Contains the reads and the direct changes along with the rest, so it isn't spread together with
 * FLEET_READ_TOOLS, which repeats six of its names. The readdress tool is written out by hand
 * because that verb is in the control row but not in the worker row behind AGENT_SHARED_TOOLS.
 */
export const COORDINATOR_TOOLS = frozen([
  "assign_roles",
  "fleet_status",
  "set_fleet",
  "create_task",
  "list_tasks",
  "dispatch",
  "read_stream",
  "dispatch_status",
  "budget_status",
  "raise_budget",
  "steer",
  "session_config",
  "interrupt",
  "agent_control",
  "propose_workflow",
  "apply_workflow",
  "propose_amendment",
  "workflow_status",
  "worktree_advance",
  "ship",
  "check_approval",
  "topology_evaluate",
  "propose_role_contract",
  "role_contracts",
  "topology_apply",
  "accept_blast_radius",
  "question_answer",
  "owed_work_readdress",
]);
export const FLEET_RESIZER_TOOLS = frozen(["fleet_resizer_status"]);
/**
 * Already includes fleet_resizer_status. A tier that spreads this list must leave out
 * FLEET_RESIZER_TOOLS, or that name would appear twice.
 */
export const FLEET_READ_TOOLS = frozen([
  "fleet_status",
  "fleet_resizer_status",
  "list_tasks",
  "dispatch_status",
  "read_stream",
  "budget_status",
  "workflow_status",
]);
/**
 * Names crew_roles singly, since observers get none of the other peer tools. It would collide with
 * CREW_PEER_TOOLS if both were spread into one tier.
 */
export const OBSERVER_READ_TOOLS = frozen([
  ...FLEET_READ_TOOLS,
  "crew_roles",
  "check_approval",
  ...owedWorkTools(OwedWorkVerbsByRole.observer),
]);
/**
 * A subset of the shared tools, without the memory and review ones. It is meant for a tier that
 * doesn't spread the shared list; together with that list, all 13 names would be duplicates.
 */
export const CONTEXT_READ_TOOLS = frozen([
  "whoami",
  "task_context",
  "handoff_read",
  "capability_preflight",
  "code_query",
  "code_context",
  "code_impact",
  "repo_map",
  "flow_scope",
  "data_boundaries",
  "docs_query",
  "docs_context",
  "docs_impact",
]);
/**
 * The 28 names of COORDINATOR_TOOLS less 11: the seven reads, which the gated tier adds
 * separately, and set_fleet, raise_budget, apply_workflow and topology_apply, which it must not
 * have. A new coordinator tool has to be added here as well if the gated seat should get it.
 */
export const COORDINATOR_WRITE_TOOLS = frozen([
  "create_task",
  "dispatch",
  "steer",
  "session_config",
  "interrupt",
  "agent_control",
  "worktree_advance",
  "ship",
  "assign_roles",
  "propose_workflow",
  "propose_amendment",
  "topology_evaluate",
  "propose_role_contract",
  "role_contracts",
  "accept_blast_radius",
  "question_answer",
  "owed_work_readdress",
]);
export const GATED_REQUEST_TOOLS = frozen(["request_fleet", "request_budget", "topology_request"]);
export const CONSENT_TOOLS = frozen(["consent_all", "consent_status"]);
export const ROLLOVER_TOOLS = frozen(["mission_rollover"]);
export const DELEGATED_OPERATION_TOOLS = frozen([
  "delegation_status",
  "consent_apply",
  "budget_allocate",
  "fleet_resize",
  "workflow_apply",
  "workflow_amend",
  "topology_enact",
  "review_assign",
  "gate_decide",
]);
/**
 * Joined to PROPAGATABLE_TOOLS and to none of the seat tiers below. That is why a delegation can
 * hand down 51 tools while an agent's own tier has 50.
 */
export const DELEGATE_TOOLS = frozen(["delegate"]);

// What each seat is offered. A tool outside its tier isn't listed to it at all.

export const AGENT_TOOL_TIER = frozen([...AGENT_SHARED_TOOLS, ...CREW_PEER_TOOLS]);

/**
 * Starts from the list without owed work, not from AGENT_SHARED_TOOLS, which would bring in the
 * worker's verbs such as list, enqueue and renew.
 */
export const REVIEWER_TOOL_TIER = frozen([
  ...sharedToolsBesideOwedWork,
  ...REVIEWER_OWED_WORK_TOOLS,
  ...CREW_PEER_TOOLS,
]);

export const ATTACHABLE_AGENT_TOOL_TIER = frozen([...AGENT_TOOL_TIER, "attach_zova"]);

export const OBSERVER_TOOL_TIER = frozen([...OBSERVER_READ_TOOLS, ...CONTEXT_READ_TOOLS]);

/**
 * Fleet reads come in through COORDINATOR_TOOLS, and fleet_resizer_status is added by its own
 * list. The sum is 38 shared, 12 peer, 28 coordinator and 1 resizer tool, 79 in all.
 */
export const DIRECT_COORDINATOR_TOOL_TIER = frozen([
  ...AGENT_SHARED_TOOLS,
  ...CREW_PEER_TOOLS,
  ...COORDINATOR_TOOLS,
  ...FLEET_RESIZER_TOOLS,
]);

/** Changes fleet, budget, workflows and topology by requests that the operator decides. */
export const GATED_COORDINATOR_TOOL_TIER = frozen([
  ...AGENT_SHARED_TOOLS,
  ...CREW_PEER_TOOLS,
  ...FLEET_READ_TOOLS,
  "check_approval",
  ...GATED_REQUEST_TOOLS,
  ...CONSENT_TOOLS,
  ...ROLLOVER_TOOLS,
  ...DELEGATED_OPERATION_TOOLS,
  ...COORDINATOR_WRITE_TOOLS,
  "cloud_workspace_list",
  "cloud_workspace_status",
  "graph_reindex",
  "graph_reindex_status",
  "approval_list",
  "approval_review",
  "cloud_workspace_sleep",
  "cloud_workspace_reset",
  "approval_resolve",
  "approval_file_again",
  "request_child_posture_grant",
  "child_posture_grant_status",
  "prepare_landing",
]);

/** What a delegation may hand down to a child. */
export const PROPAGATABLE_TOOLS = frozen([...AGENT_SHARED_TOOLS, ...CREW_PEER_TOOLS, ...DELEGATE_TOOLS]);

export type McpToolTier = readonly string[];

/** The seat in which a job runs, such as "orchestrator" or "delegate". */
export type CapabilityMode = string;

/** A coordinator seat held by a vendor session that the operator attached from outside the app. */
export const ATTACHED_COORDINATOR_MODE = "attached-coordinator";

/**
 * Compares the exact strings, without trimming or folding case. Null, an empty string and an
 * unknown mode give false. As CapabilityMode is a plain string, the compiler doesn't catch a
 * misspelt mode; it simply doesn't coordinate.
 */
export function isCoordinatorCapabilityMode(mode: CapabilityMode | null | undefined): boolean {
  return mode === "orchestrator" || mode === ATTACHED_COORDINATOR_MODE;
}
