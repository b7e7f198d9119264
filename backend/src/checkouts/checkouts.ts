/*
 * Lends a task's working tree to one job at a time. Each takeover raises the checkout's generation
 * and adds a binding for the new job, and the binding with the checkout's own generation is the
 * current one. A job acquires the tree, reports where it lies and then discloses its condition;
 * the later steps work only while the job still holds the current binding. The end of a job leaves
 * that binding in place, but lets the next job of the task take over.
 */
import { canonicalJson } from "@zova/contracts/base/canonical-json";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type {
  CheckoutAcquireResult,
  CheckoutBinding,
  CheckoutMaterialization,
  CheckoutMaterializationResult,
  CheckoutRecovery,
  CheckoutRefusalCode,
  TaskCheckout,
  WorkspaceDisclosure,
} from "@zova/contracts/work/checkout";
import { digestOf } from "../digest-of.ts";
import { refuse } from "../http/refusal.ts";
import { onJobEnded } from "../jobs/end-job.ts";
import { getJob } from "../jobs/jobs.ts";
import { leaseHashOf } from "../runners/runner-hosts.ts";
import type { Store } from "../storage/store.ts";

/** Gives the task's working tree to the job. It takes over what an earlier job of the task left. */
export function acquireCheckout(store: Store, job: DispatchJob, host: string): CheckoutAcquireResult {
  if (job.workspacePath === null) {
    return refuseCheckout("task.not_ready", "satisfy_task_readiness", "This task has no folder to work in.");
  }
  const present = findCheckout(store, job.taskId);
  const holder = present && getBinding(store, present.currentBindingId);
  // Comes before the refusals below, so a job that repeats its request gets its own binding back
  // and never meets itself as the owner.
  if (present && holder?.jobId === job.id) return { outcome: "replayed", checkout: present, binding: holder };
  if (present?.state === "retired") {
    refuseCheckout("checkout.retired", "create_followup_task", "This task's working tree is gone: make a new task.");
  }
  if (present && present.workspacePath !== job.workspacePath) {
    refuseCheckout("checkout.workspace_mismatch", "use_governed_task_workspace", "This task works in another folder.");
  }
  // The job's own end decides, not the terminal status on the binding.
  if (holder && getJob(store, holder.jobId).endedAt === null) {
    refuseCheckout("checkout.owned", "wait_for_owner_terminal", "Another agent works in this task's tree.");
  }

  const id = present?.id ?? createCheckout(store, job.taskId, job.workspacePath);
  // A new checkout starts at 0 and becomes 1 here; one left at generation 1 becomes 2. State and
  // path stay as they were, so the next job finds the tree where it lies.
  const generation = (present?.generation ?? 0) + 1;
  // This update and the insert below belong together: between them no binding has the checkout's
  // generation, and findCheckout would find nothing.
  store.run("UPDATE task_checkouts SET generation = ?, updated_at = ? WHERE id = ?", [generation, store.now(), id]);
  store.insert("checkout_bindings", {
    id: store.newId(),
    checkout_id: id,
    generation,
    job_id: job.id,
    agent_id: job.agentId ?? job.vendor,
    lease_hash: leaseHashOf(store, host),
    adopted_from: holder?.id ?? null,
    bound_at: store.now(),
  });
  return { outcome: present ? "adopted" : "created", ...heldCheckout(store, job) };
}

export function materializeCheckout(
  store: Store,
  job: DispatchJob,
  { generation, materializedPath, disclosure }: CheckoutMaterialization,
): CheckoutMaterializationResult {
  const { checkout, binding } = heldCheckout(store, job);
  // Stops a report that was meant for an earlier holding of the tree: one for generation 1 is
  // refused once the checkout is at 2.
  if (checkout.generation !== generation) {
    refuseCheckout("checkout.generation_fenced", "refresh_checkout_binding", "The working tree was taken over since.");
  }
  // The path alone isn't enough: after a takeover it is already set by the earlier job, while the
  // new binding has no disclosure yet. So the first report of the new job is still written, and
  // only its repeat counts as replayed.
  const replayed = binding.disclosure !== null && checkout.materializedPath === materializedPath;
  if (!replayed) {
    store.run(
      "UPDATE task_checkouts SET state = 'materialized', materialized_path = @path, materialized_at = @now, updated_at = @now WHERE id = @id",
      { path: materializedPath, now: store.now(), id: checkout.id },
    );
    noteDisclosure(store, binding.id, disclosure);
  }
  return { ...heldCheckout(store, job), replayed };
}

export function discloseCheckout(store: Store, job: DispatchJob, disclosure: WorkspaceDisclosure): CheckoutBinding {
  // Only the holder may write, and a later disclosure replaces the one before it.
  noteDisclosure(store, heldCheckout(store, job).binding.id, disclosure);
  return heldCheckout(store, job).binding;
}

function noteDisclosure(store: Store, bindingId: string, disclosure: WorkspaceDisclosure): void {
  store.run("UPDATE checkout_bindings SET disclosure = ? WHERE id = ?", [JSON.stringify(disclosure), bindingId]);
}

/**
 * The guard for what a job does after acquiring. It reads the rows anew, so it also serves to
 * return them after a change.
 */
function heldCheckout(store: Store, job: DispatchJob): { checkout: TaskCheckout; binding: CheckoutBinding } {
  const checkout = findCheckout(store, job.taskId);
  const binding = checkout && getBinding(store, checkout.currentBindingId);
  if (binding?.jobId === job.id) return { checkout: checkout as TaskCheckout, binding };
  return refuseCheckout(
    "checkout.generation_fenced",
    "refresh_checkout_binding",
    "This job doesn't hold the working tree.",
  );
}

/**
 * The code stands in the detail as well, next to the recovery that tells the runner what to do
 * instead of trying again.
 */
function refuseCheckout(code: CheckoutRefusalCode, recovery: CheckoutRecovery, message: string): never {
  return refuse(409, code, message, { detail: { code, retryable: false, message, recovery } });
}

/**
 * At generation 0 the checkout has no binding, so it can't be found until acquireCheckout has
 * raised it and added the first one.
 */
function createCheckout(store: Store, taskId: string, workspacePath: string): string {
  const id = store.newId();
  const now = store.now();
  store.insert("task_checkouts", {
    id,
    task_id: taskId,
    workspace_path: workspacePath,
    generation: 0,
    state: "reserved",
    created_at: now,
    updated_at: now,
  });
  return id;
}

/**
 * The join picks the one binding of the present generation; those of earlier jobs stay in the
 * table as history.
 */
function findCheckout(store: Store, taskId: string): TaskCheckout | undefined {
  const row = store.get<Omit<TaskCheckout, "governedTaskId">>(
    `SELECT checkout.id, task_id AS taskId, binding.id AS currentBindingId, workspace_path AS workspacePath,
            checkout.generation, state, materialized_path AS materializedPath, materialized_at AS materializedAt,
            retired_at AS retiredAt, created_at AS createdAt, updated_at AS updatedAt
     FROM task_checkouts AS checkout
     JOIN checkout_bindings AS binding ON checkout_id = checkout.id AND binding.generation = checkout.generation
     WHERE task_id = ?`,
    [taskId],
  );
  return row && { ...row, governedTaskId: taskId };
}

type BindingRow = Omit<CheckoutBinding, "disclosure" | "terminalObservationDigest" | "recordDigest"> & {
  disclosure: string | null;
};

function getBinding(store: Store, bindingId: string): CheckoutBinding {
  // The cast holds because the callers pass an id that findCheckout has just read from a binding.
  const row = store.get<BindingRow>(
    `SELECT id, checkout_id AS checkoutId, job_id AS jobId, agent_id AS agentId, generation,
            lease_hash AS runnerLeaseHash, adopted_from AS adoptedFromBindingId, bound_at AS boundAt, disclosure,
            terminal_status AS terminalStatus, terminal_at AS terminalObservedAt
     FROM checkout_bindings WHERE id = ?`,
    [bindingId],
  ) as BindingRow;
  // The disclosure taken out here is still the stored text, so the terminal digest covers that
  // text and not the parsed object.
  const { terminalStatus, terminalObservedAt, disclosure } = row;
  const record = {
    ...row,
    disclosure: disclosure === null ? null : (JSON.parse(disclosure) as WorkspaceDisclosure),
    terminalObservationDigest:
      terminalStatus === null ? null : digestOf(canonicalJson({ terminalStatus, terminalObservedAt, disclosure })),
  };
  // Covers the record with its terminal digest, so it changes when a disclosure or the job's end
  // is noted. It is worked out at each reading and not stored.
  return { ...record, recordDigest: digestOf(canonicalJson(record)) };
}

// A job that never acquired a tree has no binding, and the update then changes nothing.
onJobEnded((store, job) => {
  store.run("UPDATE checkout_bindings SET terminal_status = ?, terminal_at = ? WHERE job_id = ?", [
    job.status,
    store.now(),
    job.id,
  ]);
});
