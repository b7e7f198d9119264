import { z } from "zod";

// The most that any manifest may hand on.

/** Deepest level below the root job. */
export const DELEGATION_MAX_DEPTH = 3;
export const DELEGATION_MAX_CHILDREN_PER_PARENT = 6;

/** How many full child budgets one tree may spend. */
export const DELEGATION_TREE_CHILD_SLOTS = 8;
export const DELEGATION_MAX_TOTAL_DESCENDANTS = DELEGATION_TREE_CHILD_SLOTS * 3;

export const DELEGATION_CHILD_WALL_MAX_MS = 30 * 60_000;
export const DELEGATION_MAX_DESCENDANT_WALL_MS = DELEGATION_TREE_CHILD_SLOTS * DELEGATION_CHILD_WALL_MAX_MS;
/** The child's share by which a routine's wall budget is counted. */
export const DELEGATION_CHILD_WALL_UNIT_MS = 20 * 60_000;

/** The shortest wait for a child's first output. */
export const DELEGATION_MIN_STARTUP_TIMEOUT_MS = 30_000;
export const DELEGATION_MIN_POST_OUTPUT_TIMEOUT_MS = 60_000;
export const DELEGATION_MAX_ITERATIONS = 10;

export const PEER_WAIT_MAX_MS = 150_000;

/** Why a parent may or may not start another child. */
export const DelegationAvailability = z.enum([
  "available",
  "root_terminal",
  "mission_deadline_expired",
  "mission_deadline_missing",
  "active_children_full",
  "descendant_cap_spent",
  "descendant_budget_spent",
]);
export type DelegationAvailability = z.infer<typeof DelegationAvailability>;
