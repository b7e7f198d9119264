/*
 * Defines the stored record of a task's checkout, the binding that ties a job to one generation of
 * it, and the results, reader's view and refusals built from them. Both records are first declared
 * as plain strict objects. The full schemas add rules across fields to them, while the view picks
 * fields from the plain records and so does not run those rules. In the view the two `id` fields
 * reappear as `checkoutId` and `bindingId`, which keeps them apart once the binding is nested.
 */
import { z } from "zod";
import { addIssue, BareDigest, OffsetTimestamp } from "../base/forms.ts";

const Id = z.string().min(1).max(1024);
const Path = z.string().min(1).max(4096);
/**
 * Generations start at 1, so 0 is refused and cannot stand for "no generation"; fields that allow
 * none use null.
 */
const Generation = z.int().min(1);
const Count = z.int().min(0);
const ErrorCode = z.string().min(1).max(128);

/**
 * The state decides which facts `TaskCheckout` demands. A state added here without a branch there
 * would pass with no check of its path and times.
 */
export const CheckoutState = z.enum(["reserved", "materialized", "retired"]);
export type CheckoutState = z.infer<typeof CheckoutState>;

export const CheckoutOutcome = z.enum(["created", "replayed", "adopted"]);
export type CheckoutOutcome = z.infer<typeof CheckoutOutcome>;

/**
 * Kept apart from `CheckoutState`, though both have a "retired": a record carries the two side by
 * side, and no rule here compares them.
 */
export const TeardownState = z.enum(["idle", "retiring", "failed", "removed_pending_retirement", "retired"]);
export type TeardownState = z.infer<typeof TeardownState>;

export const BindingTerminalStatus = z.enum(["done", "failed", "interrupted"]);
export type BindingTerminalStatus = z.infer<typeof BindingTerminalStatus>;

/** What a working tree holds that is not committed or not merged. */
export const WorkspaceDisclosure = z.strictObject({
  dirty: z.boolean(),
  untracked: z.boolean(),
  unmerged: z.boolean(),
  detached: z.boolean(),
});
export type WorkspaceDisclosure = z.infer<typeof WorkspaceDisclosure>;

/**
 * The materialization and retirement fields must be present, even if null. The teardown fields may
 * be left out, so a record without them still parses; `teardownStatus` may be absent but not null,
 * the other teardown fields may be either.
 */
const checkoutRecord = z.strictObject({
  id: Id,
  taskId: Id,
  currentBindingId: Id,
  governedTaskId: Id.nullable(),
  workspacePath: Path,
  generation: Generation,
  state: CheckoutState,
  materializedPath: Path.nullable(),
  materializedAt: OffsetTimestamp.nullable(),
  retiredAt: OffsetTimestamp.nullable(),
  teardownStatus: TeardownState.optional(),
  teardownAttemptId: Id.nullish(),
  teardownBindingId: Id.nullish(),
  teardownGeneration: Generation.nullish(),
  teardownLeaseExpiresAt: OffsetTimestamp.nullish(),
  teardownStartedAt: OffsetTimestamp.nullish(),
  teardownOccurredAt: OffsetTimestamp.nullish(),
  teardownCommandCount: Count.nullish(),
  teardownProblemCount: Count.nullish(),
  teardownErrorCode: ErrorCode.nullish(),
  createdAt: OffsetTimestamp,
  updatedAt: OffsetTimestamp,
});

/**
 * Problems are added to the context, not thrown, and each branch tests for its own state, so a
 * record is held only to the rules of the state it names.
 */
export const TaskCheckout = checkoutRecord.superRefine(
  ({ state, materializedPath, materializedAt, retiredAt }, context) => {
    // One missing fact is enough to fail: a materialized record with a path but a null time is
    // refused, because readers of this state count on both.
    if (state === "materialized" && (materializedPath === null || materializedAt === null)) {
      addIssue(context, ["state"], "a materialized checkout carries its canonical path and time");
    }
    // A single fact that is set breaks the rule. For example, a reserved record with null path and
    // time but a `retiredAt` is refused.
    if (state === "reserved" && [materializedPath, materializedAt, retiredAt].some((fact) => fact !== null)) {
      addIssue(context, ["state"], "a reserved checkout has no materialization or retirement fact");
    }
    // Only the retirement time is demanded. Path and materialization time may be null here, so a
    // checkout can be retired without ever having been materialized.
    if (state === "retired" && retiredAt === null) {
      addIssue(context, ["retiredAt"], "a retired checkout carries its retirement time");
    }
  },
);
export type TaskCheckout = z.infer<typeof TaskCheckout>;

/**
 * `runnerLeaseHash`, `terminalObservationDigest` and `recordDigest` stay out of the reader's view
 * because its pick names the fields it takes; a field added here stays out too until it is picked
 * there.
 */
const bindingRecord = z.strictObject({
  id: Id,
  checkoutId: Id,
  jobId: Id,
  agentId: Id,
  generation: Generation,
  runnerLeaseHash: BareDigest,
  adoptedFromBindingId: Id.nullable(),
  boundAt: OffsetTimestamp,
  terminalStatus: BindingTerminalStatus.nullable(),
  terminalObservedAt: OffsetTimestamp.nullable(),
  terminalObservationDigest: BareDigest.nullable(),
  disclosure: WorkspaceDisclosure.nullable(),
  recordDigest: BareDigest,
});

/** One job's hold on one generation of a checkout. */
export const CheckoutBinding = bindingRecord.superRefine(
  ({ terminalStatus, terminalObservedAt, terminalObservationDigest }, context) => {
    // Counts how many of the three terminal facts are null. Only 0 (all written) and 3 (none
    // written) divide by 3; a binding with a status and a time but no digest gives 1, and 1 % 3 is
    // 1, so it is refused.
    const unset = [terminalStatus, terminalObservedAt, terminalObservationDigest].filter((fact) => fact === null);
    if (unset.length % 3 !== 0) {
      addIssue(context, ["terminalStatus"], "terminal observation fields are written once as one fact");
    }
  },
);
export type CheckoutBinding = z.infer<typeof CheckoutBinding>;

/**
 * Both parts are parsed with their full rules, so a binding with a half-written terminal
 * observation fails the whole result, not just that part.
 */
export const CheckoutAcquireResult = z.strictObject({
  outcome: CheckoutOutcome,
  checkout: TaskCheckout,
  binding: CheckoutBinding,
});
export type CheckoutAcquireResult = z.infer<typeof CheckoutAcquireResult>;

/** A runner's report that the checkout stands on disk. */
export const CheckoutMaterialization = z.strictObject({
  generation: Generation,
  materializedPath: Path,
  disclosure: WorkspaceDisclosure,
});
export type CheckoutMaterialization = z.infer<typeof CheckoutMaterialization>;

export const CheckoutMaterializationResult = z.strictObject({
  checkout: TaskCheckout,
  binding: CheckoutBinding,
  replayed: z.boolean(),
});
export type CheckoutMaterializationResult = z.infer<typeof CheckoutMaterializationResult>;

/** The checkout for readers: no digests, no lease hash, no details of teardown attempts. */
export const TaskCheckoutView = checkoutRecord
  .pick({
    taskId: true,
    governedTaskId: true,
    workspacePath: true,
    generation: true,
    state: true,
    materializedPath: true,
    materializedAt: true,
    teardownStatus: true,
    teardownOccurredAt: true,
    teardownErrorCode: true,
    updatedAt: true,
  })
  .extend({
    checkoutId: Id,
    binding: bindingRecord
      .pick({
        jobId: true,
        agentId: true,
        adoptedFromBindingId: true,
        boundAt: true,
        terminalStatus: true,
        terminalObservedAt: true,
        disclosure: true,
      })
      .extend({ bindingId: Id }),
  });
export type TaskCheckoutView = z.infer<typeof TaskCheckoutView>;

/**
 * Code and recovery are separate enums and nothing in the schema pairs them, so the code that
 * builds a refusal must choose a recovery that fits.
 */
export const CheckoutRefusalCode = z.enum([
  "task.not_ready",
  "checkout.owned",
  "checkout.owner_uncertain",
  "checkout.workspace_mismatch",
  "checkout.generation_fenced",
  "checkout.retired",
  "checkout.teardown_in_progress",
  "checkout.merge_pending",
]);
export type CheckoutRefusalCode = z.infer<typeof CheckoutRefusalCode>;

export const CheckoutRecovery = z.enum([
  "satisfy_task_readiness",
  "wait_for_owner_terminal",
  "recover_owner_and_resolve_gate",
  "use_governed_task_workspace",
  "refresh_checkout_binding",
  "create_followup_task",
  "retry_teardown",
  "wait_for_merge_finalization",
]);
export type CheckoutRecovery = z.infer<typeof CheckoutRecovery>;

/**
 * The rule runs one way. "checkout.owned" with `retryable` true fails, since neither side of the
 * test holds, while "checkout.teardown_in_progress" passes with true or false. A new retryable
 * code has to be added to this test, or its refusals will not parse.
 */
export const CheckoutRefusal = z
  .strictObject({
    code: CheckoutRefusalCode,
    retryable: z.boolean(),
    message: z.string().min(1).max(1024),
    recovery: CheckoutRecovery,
  })
  .refine(({ code, retryable }) => !retryable || code === "checkout.teardown_in_progress", {
    path: ["retryable"],
    error: "only unfinished teardown is a retryable checkout refusal",
  });
export type CheckoutRefusal = z.infer<typeof CheckoutRefusal>;
