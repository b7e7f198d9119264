/*
 * Moves applied plans forward, one pass per call. Each pass reads the steps of a run together with
 * their newest job and their approval, finds the first that isn't done, and then asks the
 * operator, dispatches a job, or waits. Nothing is remembered between passes: the database rows
 * decide, so a pass may be repeated at any time. A run ends as done when no step is open and
 * pauses when a step that is due was rejected.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { CrewRole } from "@zova/contracts/roles/crew-role";
import { isVendorId, type VendorId } from "@zova/contracts/vendors/vendor-id";
import type { WorkflowProposalStep } from "@zova/contracts/workflow/steps";
import type { WorkflowRun } from "@zova/contracts/workflow/workflow-run";
import { fileApproval } from "../approvals/file-approval.ts";
import { vendorsFor } from "../crew/role-plan.ts";
import { recordEvent } from "../events/events.ts";
import { listSeatedVendors } from "../fleet/fleet.ts";
import { Refusal } from "../http/refusal.ts";
import { enqueueJob } from "../jobs/enqueue-job.ts";
import { getJob } from "../jobs/jobs.ts";
import type { Store } from "../storage/store.ts";
import { getWorkflowRun, moveWorkflow } from "./workflow-runs.ts";

interface StepState {
  ordinal: number;
  taskId: string;
  /** The newest job that worked on it: whoever dispatches one again mends a failed step. */
  jobId: string | null;
  jobStatus: DispatchJob["status"] | null;
  approval: ApprovalRecord["status"] | null;
}
type Step = StepState & { plan: WorkflowProposalStep };

/** Begins what has become possible in each plan that was applied. */
export function advanceWorkflows(store: Store): void {
  const runs = store.all<{ id: string; proposerId: string }>(
    "SELECT id, proposed_by_job_id AS proposerId FROM workflow_runs WHERE status IN ('applied', 'running')",
  );
  for (const { id, proposerId } of runs) {
    try {
      // Each run has its own write and its own catch, so a Refusal in one plan doesn't keep the
      // next ones from advancing. Any other error ends the pass.
      store.write(() => advance(store, getWorkflowRun(store, id), getJob(store, proposerId)));
    } catch (error) {
      // No seat is free or the budget is spent: the next look may find it changed.
      if (!(error instanceof Refusal)) throw error;
    }
  }
}

function advance(store: Store, run: WorkflowRun, proposer: DispatchJob): void {
  const open = readSteps(store, run).filter((step) => !isDone(step));
  const [first] = open;
  // A plan made up of human steps gets here straight from "applied", as nothing was ever
  // dispatched for it.
  if (!first) return void moveWorkflow(store, run.id, "done");
  const group = first.plan.parallel?.group;
  // With A and B in one group and C after them, A and B are begun together. C waits for both,
  // because the first open step stays within the group until the last of them is done.
  const ready = group === undefined ? [first] : open.filter(({ plan }) => plan.parallel?.group === group);
  for (const step of ready) {
    if (step.approval === "rejected") return void moveWorkflow(store, run.id, "paused");
    // A pending approval matches neither branch, so the step waits. So does a step whose job
    // failed: it has a jobId, and a newer job for the same task has to finish it.
    if (needsApproval(step)) askOperator(store, run, step, proposer);
    else if (step.jobId === null && step.approval !== "pending") dispatchStep(store, run, step, proposer);
  }
}

function readSteps(store: Store, run: WorkflowRun): Step[] {
  // The left joins keep steps that have no approval or job yet. Taking max(id) as the newest job
  // relies on ids that sort by creation.
  const states = store.all<StepState>(
    `SELECT ordinal, step.task_id AS taskId, job.id AS jobId, job.status AS jobStatus, approvals.status AS approval
     FROM workflow_steps AS step LEFT JOIN approvals ON approvals.id = approval_id
     LEFT JOIN dispatch_jobs AS job ON job.id = (SELECT max(id) FROM dispatch_jobs WHERE task_id = step.task_id)
     WHERE run_id = ? ORDER BY ordinal`,
    [run.id],
  );
  // The ordinal is the index into the proposal's steps, so the two must grow together when steps
  // are added.
  return states.map((state) => ({ ...state, plan: run.proposal.steps[state.ordinal] as WorkflowProposalStep }));
}

function isDone({ plan, jobStatus, approval }: Step): boolean {
  if (plan.role === "human") return approval === "approved";
  // A step with gate "gate" needs no check of its approval here, as its job is dispatched after
  // the yes.
  return jobStatus === "done" && (plan.gate !== "merge" || approval === "approved");
}

/** A person's step and a gate are asked about before the work, a merge after it. */
function needsApproval({ plan, jobStatus, approval }: Step): boolean {
  // A pending or rejected approval counts as asked too, otherwise each pass would file another
  // one.
  if (approval !== null) return false;
  return plan.role === "human" || plan.gate === "gate" || (plan.gate === "merge" && jobStatus === "done");
}

function askOperator(store: Store, run: WorkflowRun, step: Step, proposer: DispatchJob): void {
  const { plan } = step;
  // A human step with a merge gate has no job to show, so it is asked about as "Your step" with
  // the proposer's job.
  const isMerge = plan.gate === "merge" && step.jobId !== null;
  const which = isMerge ? "Finished step" : plan.role === "human" ? "Your step" : "Next step";
  const { id } = fileApproval(store, {
    kind: isMerge ? "merge" : "gate",
    job: isMerge ? getJob(store, step.jobId as string) : proposer,
    reason: `${which} of the plan: ${plan.title}`.slice(0, 300),
    evidence: { steps: [plan] },
  });
  // This link is what readSteps joins on: without it the next pass would see no approval and ask
  // again.
  store.run("UPDATE workflow_steps SET approval_id = ? WHERE run_id = ? AND ordinal = ?", [id, run.id, step.ordinal]);
}

/** The step belongs to the orchestrator that planned it: it uses that mission's time and is reported there. */
function dispatchStep(store: Store, run: WorkflowRun, { plan, taskId }: Step, proposer: DispatchJob): void {
  // A role that CrewRole doesn't know becomes undefined. It is then left out of the job, and
  // vendorFor takes the first seated vendor.
  const role = CrewRole.safeParse(plan.role).data;
  const { id: jobId, rootJobId, chatId, workspacePath, capabilityMode: mode } = proposer;
  const job = enqueueJob(
    store,
    {
      kind: plan.loop ? "loop" : "oneshot",
      vendor: vendorFor(store, plan.laneKey, role),
      brief: `GOAL: ${plan.title}\n\n${plan.brief}`,
      taskId,
      dispatchedBy: "workflow",
      ...(role && { role }),
      ...(plan.harnessKey && { harnessKey: plan.harnessKey }),
      ...(plan.loop && { loop: plan.loop }),
    },
    { kind: "job", jobId, rootJobId, chatId, workspacePath, mode, role: proposer.role },
  );
  // In a parallel group the run object still says "applied" for the second step. The repeated move
  // does no harm, as moveWorkflow leaves a run alone that is running already.
  if (run.status === "applied") moveWorkflow(store, run.id, "running");
  recordEvent(store, {
    kind: "workflow.step.started",
    laneId: job.vendor,
    message: plan.title,
    taskId,
    chatId: run.chatId,
    jobId: job.id,
  });
}

/** The lane that the plan names, else the one of the fleet that suits the role best. */
function vendorFor(store: Store, laneKey: string | undefined, role: CrewRole | undefined): VendorId {
  // A named lane is taken without a look at the fleet's seats.
  if (isVendorId(laneKey)) return laneKey;
  const seated = listSeatedVendors(store);
  const [best] = role ? vendorsFor(role, seated) : seated;
  if (!best) throw new Refusal(409, "fleet.no_seat", "No agent of the fleet can do this step.");
  return best;
}
