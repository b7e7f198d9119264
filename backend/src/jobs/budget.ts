/*
 * Shares out the time and the number of agents that one mission, meaning a root job with all its
 * descendants, may use. The limits are a row for each root job; what is used is never stored as a
 * sum but worked out from the jobs' rows each time. shareForChild checks a new child against both
 * and returns its time, but writes nothing: the share counts only once the child's own row exists.
 */
import {
  DELEGATION_CHILD_WALL_MAX_MS,
  DELEGATION_CHILD_WALL_UNIT_MS,
  DELEGATION_MAX_CHILDREN_PER_PARENT,
  DELEGATION_MAX_DEPTH,
  DELEGATION_MAX_TOTAL_DESCENDANTS,
  DELEGATION_TREE_CHILD_SLOTS,
} from "@zova/contracts/delegation/limits";
import type { DispatchBudget } from "@zova/contracts/jobs/dispatch-budget";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";

/** The time that a root's descendants share unless its caller says otherwise. */
const USUAL_POOL_MS = DELEGATION_TREE_CHILD_SLOTS * DELEGATION_CHILD_WALL_UNIT_MS;
/** Less than this lets no agent do anything. */
const SHORTEST_SHARE_MS = 60_000;

interface BudgetLimits {
  poolMs: number;
  maxDescendants: number;
  maxChildren: number;
}

type BudgetWish = { [Name in keyof BudgetLimits]?: BudgetLimits[Name] | undefined };

/**
 * Must run once for a root before it can have children, since limitsOf reads a missing row as zero
 * for every limit.
 */
export function openBudget(store: Store, rootJobId: string, poolMs = USUAL_POOL_MS): void {
  store.insert("job_budgets", {
    root_job_id: rootJobId,
    pool_ms: poolMs,
    max_descendants: DELEGATION_MAX_TOTAL_DESCENDANTS,
    max_children: DELEGATION_MAX_CHILDREN_PER_PARENT,
  });
}

export function limitsOf(store: Store, rootJobId: string): BudgetLimits {
  const limits = store.get<BudgetLimits>(
    `SELECT pool_ms AS poolMs, max_descendants AS maxDescendants, max_children AS maxChildren
     FROM job_budgets WHERE root_job_id = ?`,
    [rootJobId],
  );
  // With zeros no child is let through: even a parent without children has reached a maximum of 0.
  return limits ?? { poolMs: 0, maxDescendants: 0, maxChildren: 0 };
}

/** A live descendant holds all the time that it may use; what it didn't use comes back at its end. */
export function getBudget(store: Store, rootJobId: string): DispatchBudget {
  // Ended children stay in the list with nothing reserved, because what they consumed still
  // counts. Depth 0, the root itself, takes nothing from the pool.
  const children = store.all<DispatchBudget["children"][number]>(
    `SELECT id AS jobId, vendor, status, depth,
            CASE WHEN status IN ('queued', 'running') THEN max_wall_ms ELSE 0 END AS reservedMs,
            coalesce(consumed_ms, 0) AS consumedMs
     FROM dispatch_jobs WHERE root_job_id = ? AND depth > 0 ORDER BY id`,
    [rootJobId],
  );
  const { poolMs } = limitsOf(store, rootJobId);
  const sum = (member: "reservedMs" | "consumedMs") => children.reduce((total, child) => total + child[member], 0);
  const [reservedMs, consumedMs] = [sum("reservedMs"), sum("consumedMs")];
  // With a pool of 600,000 ms, a running child that holds 120,000 and an ended one that used
  // 60,000, 420,000 remain. Use beyond the pool shows as 0, not as a negative rest.
  return { poolMs, reservedMs, consumedMs, remainingMs: Math.max(0, poolMs - reservedMs - consumedMs), children };
}

/** The time that a new child gets. Without a wish it is the usual most, or what is left of the mission's. */
export function shareForChild(store: Store, parent: DispatchJob, wishedMs?: number): number {
  const limits = limitsOf(store, parent.rootJobId);
  const { remainingMs, children } = getBudget(store, parent.rootJobId);
  // Counts only the direct children of this parent that are queued or running, whereas the list
  // from getBudget holds the whole mission's.
  const active = store.get<{ count: number }>(
    "SELECT count(*) AS count FROM dispatch_jobs WHERE parent_job_id = ? AND status IN ('queued', 'running')",
    [parent.id],
  );
  if (parent.delegationDepth >= DELEGATION_MAX_DEPTH) {
    refuse(409, "delegation.depth", "This agent is too deep in the mission to have agents of its own.");
  }
  if ((active?.count ?? 0) >= limits.maxChildren) {
    refuse(409, "delegation.children", `${limits.maxChildren} agents of this job are at work: wait until one ends.`);
  }
  // Ended agents count too, so unlike the limit on children, waiting doesn't help here.
  if (children.length >= limits.maxDescendants) {
    refuse(409, "delegation.descendants", `The mission has had all of its ${limits.maxDescendants} agents.`);
  }
  // Without a wish the share can't exceed either bound, so only the check for the shortest share
  // can still refuse it.
  const share = wishedMs ?? Math.min(DELEGATION_CHILD_WALL_MAX_MS, remainingMs);
  if (share > DELEGATION_CHILD_WALL_MAX_MS) {
    refuse(400, "request.invalid", `An agent's time is at most ${DELEGATION_CHILD_WALL_MAX_MS / 60_000} minutes.`);
  }
  // With 50,000 ms left even a wish for 10,000 is refused, since less than a minute remains. The
  // minute is asked of the rest, not of the wish.
  if (share > remainingMs || remainingMs < SHORTEST_SHARE_MS) {
    refuse(409, "budget.exhausted", "The mission's time for agents is spent: the operator can raise its budget.");
  }
  return share;
}

/**
 * Members without a wish keep their present value. One that is lower refuses the whole change, as
 * the row is written only after all three are checked.
 */
export function raiseBudget(store: Store, rootJobId: string, wished: BudgetWish): DispatchBudget {
  const present = limitsOf(store, rootJobId);
  const limits = { ...present };
  for (const name of ["poolMs", "maxDescendants", "maxChildren"] as const) {
    limits[name] = wished[name] ?? present[name];
    if (limits[name] < present[name]) refuse(409, "budget.lower", "A budget can be raised, but not lowered.");
  }
  store.run(
    "UPDATE job_budgets SET pool_ms = @poolMs, max_descendants = @maxDescendants, max_children = @maxChildren WHERE root_job_id = @rootJobId",
    { ...limits, rootJobId },
  );
  return getBudget(store, rootJobId);
}
