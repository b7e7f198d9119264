/*
 * Defines the steps that may be added to a workflow run under way, the request that proposes them
 * and the record that is kept of them. The request and the record share one step schema, so a
 * stored step meets the same rules as a proposed one. Defaults are filled in during parsing, so
 * the parsed steps can hold more members than the caller sent.
 */
import { z } from "zod";
import { carriesDangerous } from "../base/dangerous-text.ts";
import { LoopConfig } from "./loop.ts";
import { StepGate, StepPriority } from "./steps.ts";

/**
 * Applies to the request; the record's own list has a lower bound but no upper one.
 */
export const AMENDMENT_STEP_LIMIT = 8;
/**
 * Equals 30 minutes. A loop without maxWallMs counts as 0 in the comparison and passes, so this
 * bounds a stated budget and doesn't demand one.
 */
export const AMENDMENT_LOOP_BUDGET_MAX_MS = 1_800_000;

const Key = z.string().min(1);

/** A step appended to a run that is under way: stricter than a planned one, and the operator reads its title. */
export const WorkflowAmendmentStep = z.strictObject({
  stepKey: Key.max(120),
  title: z
    .string()
    .min(3)
    .max(200)
    .refine(
      (title) => !carriesDangerous(title),
      "title must be one line of plain text: no control, bidi, or invisible format characters",
    ),
  brief: z.string().min(1).max(20_000),
  role: Key.default("suggest"),
  laneKey: Key.optional(),
  priority: StepPriority.default("medium"),
  harnessKey: Key.optional(),
  loop: LoopConfig.refine(
    ({ maxWallMs = 0 }) => maxWallMs <= AMENDMENT_LOOP_BUDGET_MAX_MS,
    `an appended step's loop budget may not exceed ${AMENDMENT_LOOP_BUDGET_MAX_MS}ms`,
  ).optional(),
  gate: StepGate.optional(),
  handoffTo: Key.optional(),
  onFail: z.literal("escalate").default("escalate"),
});
export type WorkflowAmendmentStep = z.infer<typeof WorkflowAmendmentStep>;

export const WorkflowAmendmentRequest = z.strictObject({
  steps: z.array(WorkflowAmendmentStep).min(1).max(AMENDMENT_STEP_LIMIT),
});
export type WorkflowAmendmentRequest = z.infer<typeof WorkflowAmendmentRequest>;

export const WorkflowAmendmentStatus = z.enum(["proposed", "applied"]);
export type WorkflowAmendmentStatus = z.infer<typeof WorkflowAmendmentStatus>;

/**
 * The schema doesn't tie amendedBy and amendedAt to the status, so an applied record may parse
 * without them.
 */
export const WorkflowAmendment = z.strictObject({
  id: Key,
  workflowRunId: Key,
  /** Binds the approval to exactly these steps. */
  stepsHash: Key,
  proposedBy: Key,
  proposedAt: Key,
  steps: z.array(WorkflowAmendmentStep).min(1),
  status: WorkflowAmendmentStatus,
  amendedBy: Key.optional(),
  amendedAt: Key.optional(),
});
export type WorkflowAmendment = z.infer<typeof WorkflowAmendment>;
