/*
 * Stores workflow runs and guards how their status may change. A run begins as "proposed", and
 * applyWorkflow alone makes it "applied", creating a task and a step row for each step of the
 * plan. All later changes go through moveWorkflow, which checks them against a table of allowed
 * origins. Rows hold the proposal as JSON text, and runOf turns them into the shape of the
 * contract.
 */
import { canonicalJson } from "@zova/contracts/base/canonical-json";
import type { WorkflowProposal, WorkflowProposalStep, WorkflowRunState } from "@zova/contracts/workflow/steps";
import type { WorkflowRun } from "@zova/contracts/workflow/workflow-run";
import { digestOf } from "../digest-of.ts";
import { recordEvent } from "../events/events.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";
import { createTask } from "../tasks/tasks.ts";

type RunRow = Omit<WorkflowRun, "proposal" | "startedAt"> & { proposal: string; startedAt: string | null };

const columns = "id, chat_id AS chatId, status, request, proposal, created_at AS createdAt, started_at AS startedAt";

export function getWorkflowRun(store: Store, runId: string): WorkflowRun {
  const row = store.get<RunRow>(`SELECT ${columns} FROM workflow_runs WHERE id = ?`, [runId]);
  return row ? runOf(row) : refuse(404, "workflow.not_found", "This workflow doesn't exist.");
}

/** The newest 200, and every older one that still waits for a decision. */
export function listWorkflowRuns(store: Store, chatId?: string): WorkflowRun[] {
  const { condition, values } = where({ chat_id: chatId });
  // The inner select is wrapped because SQLite takes no ORDER BY or LIMIT directly in a part of a
  // UNION. UNION also drops duplicates, so a proposed run among the newest 200 is listed once.
  const rows = store.all<RunRow>(
    `SELECT * FROM (SELECT ${columns} FROM workflow_runs WHERE ${condition} ORDER BY id DESC LIMIT 200)
     UNION SELECT ${columns} FROM workflow_runs WHERE ${condition} AND status = 'proposed' ORDER BY id DESC`,
    values,
  );
  return rows.map(runOf);
}

function runOf({ proposal, startedAt, ...row }: RunRow): WorkflowRun {
  // A run that hasn't started has no startedAt at all, rather than a null.
  return { ...row, proposal: JSON.parse(proposal), ...(startedAt !== null && { startedAt }) };
}

interface NewRun {
  chatId: string;
  request: string;
  proposal: WorkflowProposal;
  proposedByJobId: string;
}

export function createWorkflowRun(store: Store, { chatId, request, proposal, proposedByJobId }: NewRun): WorkflowRun {
  const id = store.newId();
  store.insert("workflow_runs", {
    id,
    chat_id: chatId,
    status: "proposed",
    request,
    proposal: JSON.stringify(proposal),
    proposal_hash: planHash(proposal),
    proposed_by_job_id: proposedByJobId,
    created_at: store.now(),
  });
  return getWorkflowRun(store, id);
}

/** By which an approval is bound to exactly this plan. */
export function planHash(plan: unknown): string {
  // The canonical form makes the hash independent of the order of keys, so a plan read back from
  // the database hashes like the one that came in.
  return digestOf(canonicalJson(plan)).slice(0, 32);
}

/** From now on its steps are worked on, one after the other. Answers nothing when the plan isn't the one that was meant. */
export function applyWorkflow(
  store: Store,
  { runId, proposalHash }: { runId: string; proposalHash?: string },
  appliedBy: string,
): WorkflowRun | undefined {
  // Check and change are one statement: a second call, or one with another hash, matches no row
  // and stops before any step is added. Without a proposalHash the column is compared with itself.
  const applied = store.run(
    `UPDATE workflow_runs SET status = 'applied', applied_by = @appliedBy
     WHERE id = @runId AND status = 'proposed' AND proposal_hash = coalesce(@proposalHash, proposal_hash)`,
    { runId, appliedBy, proposalHash: proposalHash ?? null },
  );
  if (!applied) return undefined;
  const run = getWorkflowRun(store, runId);
  addSteps(store, run, run.proposal.steps, 0);
  recordEvent(store, {
    kind: "workflow.applied",
    laneId: appliedBy,
    message: run.proposal.summary,
    chatId: run.chatId,
    taskId: run.chatId,
  });
  return run;
}

/**
 * The caller must pass as from the number of steps the run already has. Two steps added from 3 get
 * the ordinals 3 and 4.
 */
export function addSteps(store: Store, run: WorkflowRun, steps: readonly WorkflowProposalStep[], from: number): void {
  steps.forEach((step, index) => {
    const task = createTask(store, { title: step.title.slice(0, 200), chatId: run.chatId, createdBy: "workflow" });
    store.insert("workflow_steps", { run_id: run.id, ordinal: from + index, task_id: task.id });
  });
}

/**
 * Each key is a target, its list the states it can be reached from. "done" and "abandoned" stand
 * in no list, so they are final. "proposed" and "applied" are no keys, so moveWorkflow refuses to
 * go to them.
 */
const origins: Partial<Record<WorkflowRunState, readonly WorkflowRunState[]>> = {
  abandoned: ["proposed", "applied", "running", "paused"],
  paused: ["applied", "running"],
  running: ["applied", "paused"],
  done: ["applied", "running"],
};

/** A run that is in the state already stays as it is. */
export function moveWorkflow(store: Store, runId: string, status: WorkflowRunState): WorkflowRun {
  const run = getWorkflowRun(store, runId);
  if (run.status === status) return run;
  if (!origins[status]?.includes(run.status)) {
    refuse(409, "workflow.status", `A workflow that is ${run.status} can't become ${status}.`);
  }
  const isEnd = status === "abandoned" || status === "done";
  // coalesce keeps the first start when a paused run goes on, and ended_at stays null until the
  // run is done or abandoned.
  store.run(
    `UPDATE workflow_runs SET status = @status, started_at = CASE WHEN @status = 'running' THEN coalesce(started_at, @now) ELSE started_at END,
       ended_at = @endedAt WHERE id = @runId`,
    { status, runId, now: store.now(), endedAt: isEnd ? store.now() : null },
  );
  return getWorkflowRun(store, runId);
}
