/*
 * Gives an agent three tools for multi-step plans: put one to the operator, add steps to it, and
 * see how the plans stand. Both proposing tools share one steps schema and send each parsed step
 * through plannedStep, which turns the tool's wording into the fields that the brain takes. They
 * answer with ids as soon as the brain has replied, among them the approval's id.
 */
import { CrewRole, isDispatchableRole } from "@zova/contracts/roles/crew-role";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { z } from "zod";
import { tool } from "../tool.ts";

/**
 * Bounds one call, not a whole plan: this schema lets a run proposed with 8 steps be followed by
 * an amendment with 8 more.
 */
const MOST_STEPS = 8;

/**
 * Titles are trimmed before they are measured, so " ab " fails the minimum of 3. Unknown keys are
 * refused rather than dropped.
 */
const steps = z
  .array(
    z.strictObject({
      title: z.string().trim().min(3).max(200),
      brief: z.string().min(1).max(20_000).describe("As for dispatch: the worker knows nothing else."),
      role: z
        .enum([...CrewRole.options.filter(isDispatchableRole), "human"])
        .default("implementer")
        .describe('"human" for what the operator does themselves.'),
      vendor: VendorId.optional(),
      askFirst: z.boolean().default(false).describe("The operator decides before this step begins."),
    }),
  )
  .min(1)
  .max(MOST_STEPS);
const runId = z.string();

/** Plans that ZOVA works through by itself once the operator agreed. */
export const workflowTools = {
  propose_workflow: tool({
    description:
      "Puts a plan to the operator. Once approved, ZOVA works through it step by step, also after your turn. For long work with decisions in between; for everything else dispatch workers yourself.",
    input: z.strictObject({
      request: z.string().trim().min(1).max(4000).describe("The operator's wish, in their own words."),
      summary: z.string().trim().min(3).max(300),
      steps,
    }),
    async run({ brain }, { request, summary, steps }) {
      const proposal = { summary, steps: steps.map(plannedStep) };
      const { run, approvalId } = await brain.proposeWorkflow({ request, proposal });
      return { runId: run.id, approvalId };
    },
  }),
  propose_amendment: tool({
    description: "Puts further steps for the end of a running plan to the operator.",
    input: z.strictObject({ runId, steps }),
    async run({ brain }, { runId, steps }) {
      const { amendment, approvalId } = await brain.proposeAmendment(runId, { steps: steps.map(plannedStep) });
      return { amendmentId: amendment.id, approvalId };
    },
  }),
  workflow_status: tool({
    description: "The plans of this chat and how far they are.",
    input: z.strictObject({}),
    // Gives back titles only, so the briefs, up to 20,000 characters each, stay out of the answer.
    run: async ({ brain }) =>
      (await brain.listWorkflowRuns()).map(({ id, status, proposal }) => ({
        runId: id,
        status,
        summary: proposal.summary,
        steps: proposal.steps.map(({ title }) => title),
      })),
  }),
};

/**
 * Vendor and askFirst are taken out of the step and come back under other names, or not at all:
 * vendor "codex" with askFirst true gives laneKey "codex" and gate "gate", while the defaults give
 * neither key. The step key is random because an index would begin again with each amendment.
 */
function plannedStep({ vendor, askFirst, ...step }: z.output<typeof steps>[number]) {
  return {
    ...step,
    // Further steps join those that are there already.
    stepKey: `step-${crypto.randomUUID().slice(0, 8)}`,
    ...(vendor && { laneKey: vendor }),
    ...(askFirst && { gate: "gate" as const }),
  };
}
