/*
 * Carries out what an approved gate asked for, after checking that the state still fits the
 * request. The tag is the only source of the arguments, since it is the text that the operator
 * saw. When something no longer fits, the refusal stops the surrounding decision. The budget
 * comparison is exported, so that one rule for raising can also serve elsewhere.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { type GateTag, parseGateTag, writeGateTag } from "@zova/contracts/gates/gate-tag";
import { getFleet, resizeFleet } from "../fleet/fleet.ts";
import { refuse } from "../http/refusal.ts";
import { limitsOf, raiseBudget } from "../jobs/budget.ts";
import type { Store } from "../storage/store.ts";
import { applyAmendment } from "../workflows/amendments.ts";
import { applyWorkflow } from "../workflows/workflow-runs.ts";

/** Does what the approval's tag says, with exactly its arguments. Runs inside the transaction of the decision. */
export function carryOutGate(store: Store, { gateTag, evidence }: ApprovalRecord): void {
  // Approvals of tool calls and plain gates carry no tag; approving them changes only their own
  // record.
  if (gateTag === null) return;
  const tag = parseGateTag(gateTag);
  // Writing the parsed tag again has to give the same text. For `[gate:set_fleet kiro=3]` this
  // proves that nothing in the shown text was dropped or read differently.
  if (!tag || tag.action === "other" || writeGateTag(tag) !== gateTag) refuseMoved();
  carryOut(store, tag, evidence);
}

function refuseMoved(): never {
  return refuse(
    409,
    "approval.moved",
    "The state moved since this was filed. Reject it so that the agent files a fresh request.",
  );
}

function carryOut(store: Store, tag: Exclude<GateTag, { action: "other" }>, evidence: unknown): void {
  switch (tag.action) {
    case "set_fleet": {
      const { before } = evidence as FleetChange;
      const { counts } = getFleet(store);
      // Only the vendors named in the tag are compared. If kiro was 3 at the request and is 2 now,
      // this refuses; a change to another vendor doesn't matter.
      if ([...tag.counts.keys()].some((vendor) => counts[vendor] !== before[vendor])) refuseMoved();
      resizeFleet(store, Object.fromEntries(tag.counts));
      return;
    }
    case "raise_budget": {
      const { jobId, poolMs, descendants, children } = tag;
      // Checked again at the decision, because the limits may have been raised further while the
      // request waited.
      if (wouldLower(store, tag)) refuseMoved();
      raiseBudget(store, jobId, { poolMs, maxDescendants: descendants, maxChildren: children });
      return;
    }
    case "apply_workflow":
      if (!applyWorkflow(store, tag, "operator")) refuseMoved();
      return;
    case "amend_workflow":
      if (!applyAmendment(store, tag)) refuseMoved();
      return;
    default:
      refuseMoved();
  }
}

/**
 * A limit that the request leaves out counts as unchanged, and equal values pass. With a present
 * pool of 12,000,000 ms, asking for 1 ms would lower it, whatever the other two say.
 */
export function wouldLower(store: Store, { jobId, poolMs, descendants, children }: BudgetGate): boolean {
  const present = limitsOf(store, jobId);
  return (
    poolMs < present.poolMs ||
    (descendants ?? present.maxDescendants) < present.maxDescendants ||
    (children ?? present.maxChildren) < present.maxChildren
  );
}
type BudgetGate = Extract<GateTag, { action: "raise_budget" }>;

/** The fleet as it was when an agent asked for another one. */
export interface FleetChange {
  /**
   * Read back from the stored evidence and compared when the gate is approved, so it has to hold a
   * count for every vendor that the tag names.
   */
  before: Record<string, number>;
  after: Record<string, number>;
}
