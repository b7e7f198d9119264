/*
 * Defines the steps of a workflow, as a template and as a concrete proposal, and the rules that
 * hold between steps. Both kinds of step spread one common shape and differ in the brief and the
 * lane members. After the single steps have been parsed, both lists go through
 * validateParallelGroups; the template also checks that its keys are unique and its handoffs
 * resolve. Broken rules are gathered as issues on the refinement context, so one parse can report
 * several.
 */
import { z } from "zod";
import { addIssue } from "../base/forms.ts";
import { LoopConfig } from "./loop.ts";

const Key = z.string().min(1);

/**
 * Judges a path by its text, without touching the file system.
 */
function isRelativeWorkspacePath(text: string): boolean {
  // Turning backslashes into slashes first lets the tests below cover Windows forms too: "C:\x"
  // becomes "C:/x" and is caught by the drive pattern.
  const path = text.replaceAll("\\", "/");
  const segments = path.split("/");
  // Refuses paths such as "." or "./", whose segments are all empty or a dot and so name the
  // workspace itself.
  const namesSomething = segments.some((segment) => segment !== "" && segment !== ".");
  // ".." counts as a whole segment: "a/../b" is refused even though it stays inside, while
  // "..notes/a" passes.
  return namesSomething && !path.startsWith("/") && !/^[A-Za-z]:\//.test(path) && !segments.includes("..");
}

/** The check reads the text alone: before writing, resolve links and test again that the path lies in the workspace. */
export const OwnershipPath = z
  .string()
  .min(1)
  .max(240)
  .refine(isRelativeWorkspacePath, "ownership paths must be relative workspace paths");

/** Steps of one group run at once, each in paths of its own. */
export const ParallelGroup = z.object({
  group: z
    .string()
    .max(64)
    .regex(/^[A-Za-z0-9][A-Za-z0-9._-]*$/),
  independent: z.literal(true),
  paths: z.array(OwnershipPath).min(1).max(16),
});
export type ParallelGroup = z.infer<typeof ParallelGroup>;

export const StepGate = z.enum(["gate", "merge"]);
export const StepPriority = z.enum(["low", "medium", "high"]);

/**
 * Holds schemas, not a schema, so that each kind of step can spread it and add its own members.
 */
const stepShape = {
  stepKey: Key,
  title: z.string().min(3),
  role: Key.default("suggest"),
  harnessKey: Key.optional(),
  loop: LoopConfig.optional(),
  gate: StepGate.optional(),
  handoffTo: Key.optional(),
  onFail: Key.default("escalate"),
  parallel: ParallelGroup.optional(),
};

export const WorkflowTemplateStep = z.object({ ...stepShape, briefTemplate: z.string().min(1) });
export type WorkflowTemplateStep = z.infer<typeof WorkflowTemplateStep>;

export const WorkflowProposalStep = z.object({
  ...stepShape,
  brief: z.string().min(1),
  laneKey: Key.optional(),
  laneReason: z.string().optional(),
  priority: StepPriority.default("medium"),
});
export type WorkflowProposalStep = z.infer<typeof WorkflowProposalStep>;

/**
 * The members that the group rules read, which both kinds of step have, so one function serves
 * templates and proposals.
 */
type GroupableStep = Pick<WorkflowTemplateStep, "role" | "gate" | "handoffTo" | "parallel">;

/**
 * Works in two passes: the first collects the step indexes of each group and refuses members that
 * don't fit in one, the second judges size and position once the groups are complete.
 */
export function validateParallelGroups(steps: readonly GroupableStep[], context: z.RefinementCtx): void {
  const groups = new Map<string, number[]>();
  for (const [index, { role, gate, handoffTo, parallel }] of steps.entries()) {
    if (!parallel) continue;
    const members = groups.get(parallel.group);
    if (members) members.push(index);
    else groups.set(parallel.group, [index]);
    // Points at the parallel member of this very step. The three tests are independent, so a gated
    // human step gets two issues.
    const refuse = (message: string) => addIssue(context, ["steps", index, "parallel"], message);
    if (role === "human") refuse("parallel groups cannot contain human steps");
    if (gate) refuse("parallel steps use the group fan-out gate, not per-step gates");
    if (handoffTo) refuse("parallel steps cannot declare handoffs inside the group");
  }
  for (const [group, members] of groups) {
    if (members.length < 2 || members.length > 3) {
      addIssue(context, [], `parallel group '${group}' must contain 2-3 steps`);
    }
    // Indexes were added in step order, so the first is the lowest and the last the highest.
    // Members 1, 2 and 4 span 3 where a run of three spans 2, and are refused. A group is created
    // with its first index, so neither end is undefined.
    if (members.at(-1)! - members[0]! !== members.length - 1) {
      addIssue(context, [], `parallel group '${group}' steps must be contiguous`);
    }
  }
}

export const WorkflowTemplate = z
  .object({ steps: z.array(WorkflowTemplateStep).min(1) })
  .superRefine(({ steps }, context) => {
    // All keys are gathered before the handoffs are looked up, so a step may hand off to one that
    // comes later in the list.
    const stepKeys = new Set<string>();
    for (const { stepKey } of steps) {
      // Tested before the key is added, so each repeat is reported: a key used three times gives
      // two issues.
      if (stepKeys.has(stepKey)) addIssue(context, [], `duplicate stepKey '${stepKey}'`);
      stepKeys.add(stepKey);
    }
    for (const { handoffTo } of steps) {
      if (handoffTo && !stepKeys.has(handoffTo)) {
        addIssue(context, [], `handoffTo '${handoffTo}' does not match any stepKey`);
      }
    }
    validateParallelGroups(steps, context);
  });
export type WorkflowTemplate = z.infer<typeof WorkflowTemplate>;

/** A concrete plan for one run. */
export const WorkflowProposal = z
  .object({
    summary: z.string().min(3),
    templateKey: Key.optional(),
    steps: z.array(WorkflowProposalStep).min(1),
  })
  .superRefine(({ steps }, context) => validateParallelGroups(steps, context));
export type WorkflowProposal = z.infer<typeof WorkflowProposal>;

export const WorkflowRunState = z.enum(["proposed", "applied", "running", "paused", "done", "abandoned"]);
export type WorkflowRunState = z.infer<typeof WorkflowRunState>;
