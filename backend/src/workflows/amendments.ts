/*
 * Lets further steps be proposed for a plan that is already applied, and adds them once they are
 * approved. A proposal is stored with a hash of its steps, and applying compares that hash, so
 * that what is added is what was shown.
 */
import type { WorkflowAmendment, WorkflowAmendmentStep } from "@zova/contracts/workflow/amendment";
import type { WorkflowRunState } from "@zova/contracts/workflow/steps";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { addSteps, getWorkflowRun, planHash } from "./workflow-runs.ts";

/**
 * A run that is still "proposed" isn't among them: its plan has to be applied before it can grow.
 */
const amendable: readonly WorkflowRunState[] = ["applied", "running", "paused"];

export function createAmendment(
  store: Store,
  runId: string,
  steps: WorkflowAmendmentStep[],
  proposedBy: string,
): WorkflowAmendment {
  const { status } = getWorkflowRun(store, runId);
  if (!amendable.includes(status))
    refuse(409, "workflow.not_amendable", `A workflow that is ${status} takes no more steps.`);
  const amendment = {
    id: store.newId(),
    workflowRunId: runId,
    stepsHash: planHash(steps),
    proposedBy,
    proposedAt: store.now(),
    steps,
    status: "proposed" as const,
  };
  store.insert("workflow_amendments", {
    id: amendment.id,
    run_id: runId,
    status: "proposed",
    steps: JSON.stringify(steps),
    steps_hash: amendment.stepsHash,
    proposed_by: proposedBy,
    proposed_at: amendment.proposedAt,
  });
  return amendment;
}

interface AmendmentGate {
  runId: string;
  amendmentId: string;
  stepsHash?: string;
}

/** Adds the steps that were approved at the plan's end. Answers false when the run or the steps are no longer what was shown. */
export function applyAmendment(store: Store, { runId, amendmentId, stepsHash }: AmendmentGate): boolean {
  const run = getWorkflowRun(store, runId);
  // A missing stepsHash becomes null, and coalesce then compares the column with itself, which
  // matches. Asking for status 'proposed' makes a second call answer false instead of adding the
  // steps twice.
  const amendment = store.get<{ steps: string }>(
    `SELECT steps FROM workflow_amendments
     WHERE id = @amendmentId AND run_id = @runId AND status = 'proposed' AND steps_hash = coalesce(@stepsHash, steps_hash)`,
    { amendmentId, runId, stepsHash: stepsHash ?? null },
  );
  if (!amendment || !amendable.includes(run.status)) return false;
  const steps: WorkflowAmendmentStep[] = JSON.parse(amendment.steps);
  const all = [...run.proposal.steps, ...steps];
  store.run("UPDATE workflow_runs SET proposal = ? WHERE id = ?", [
    JSON.stringify({ ...run.proposal, steps: all }),
    runId,
  ]);
  store.run("UPDATE workflow_amendments SET status = 'applied', amended_at = ? WHERE id = ?", [
    store.now(),
    amendmentId,
  ]);
  // The run was read before the update, so its length is still the old one: after three steps with
  // ordinals 0 to 2, the first new one gets 3, its index in the stored proposal.
  addSteps(store, run, steps, run.proposal.steps.length);
  return true;
}
