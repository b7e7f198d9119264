import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { WorkflowProposalStep } from "@zova/contracts/workflow/steps";
import { z } from "zod";

const Plan = z.object({ steps: z.array(WorkflowProposalStep).min(1) });

/** The steps that a decision lets begin, with all that the agents will be told. */
export function PlanSteps({ steps }: z.output<typeof Plan>) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard.
    <ol className="plan-steps" aria-label="Steps" tabIndex={0}>
      {steps.map((step) => (
        <li key={step.stepKey}>
          <h3>{step.title}</h3>
          <small>{workerOf(step)}</small>
          <p>{step.brief}</p>
        </li>
      ))}
    </ol>
  );
}

export function planOf(evidence: unknown): z.output<typeof Plan> | null {
  return Plan.safeParse(evidence).data ?? null;
}

function workerOf({ role, laneKey, gate }: WorkflowProposalStep): string {
  if (role === "human") return "For you";
  return [laneKey && vendorLabel(laneKey), role, gate && "asks you before it begins"].filter(Boolean).join(" · ");
}
