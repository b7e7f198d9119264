import type { OrchestratorIssue } from "@zova/contracts/vendors/orchestrator-readiness";

/** Why a message can't be sent now. */
export interface ComposerSubmitBlocker {
  kind: "readiness" | "budget-exhausted";
  message: string;
  detail?: string;
}

/** What is left of the time that a mission's crew may use. */
export interface MissionBudget {
  status: "ready" | "exhausted" | "poll-fail" | "unknown";
  summaryLabel: string;
}

export interface SubmitFacts {
  running: boolean;
  readinessIssue: OrchestratorIssue | null;
  budget: MissionBudget | null;
}

/** A running turn blocks nothing: what is sent then waits in the queue. */
export function resolveComposerSubmitBlocker(facts: SubmitFacts): ComposerSubmitBlocker | null {
  if (facts.running) return null;
  return readinessSubmitBlocker(facts.readinessIssue) ?? budgetExhaustedSubmitBlocker(facts.budget);
}

function readinessSubmitBlocker(issue: OrchestratorIssue | null): ComposerSubmitBlocker | null {
  if (!issue?.blocking) return null;
  const message = issue.fixHint || `Set up ${issue.label || "the selected provider"} to send.`;
  return { kind: "readiness", message, detail: issue.detail };
}

function budgetExhaustedSubmitBlocker(budget: MissionBudget | null): ComposerSubmitBlocker | null {
  if (budget?.status !== "exhausted") return null;
  return {
    kind: "budget-exhausted",
    message: "Mission pool exhausted — raise budget to send.",
    detail: budget.summaryLabel,
  };
}
