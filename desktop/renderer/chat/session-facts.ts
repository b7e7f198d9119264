import { countOf } from "../count-of.ts";
import type { MissionBudget } from "./submit-blocker.ts";

/** A short truth about the session, shown in its header. */
export interface SessionEntryFact {
  id: "gate" | "budget" | "finding";
  label: string;
  tone: "ready" | "warn" | "danger" | "neutral";
}

const FINDING_LENGTH = 72;

export function buildSessionEntryFacts(session: {
  approvals: readonly unknown[];
  missionBudget: MissionBudget | null;
  lastFinding?: string;
}): SessionEntryFact[] {
  const finding = session.lastFinding?.trim();
  return [
    gateFact(session.approvals.length),
    ...budgetFact(session.missionBudget),
    ...(finding ? [{ id: "finding", label: shorten(finding), tone: "neutral" } as const] : []),
  ];
}

function gateFact(waiting: number): SessionEntryFact {
  if (waiting === 0) return { id: "gate", label: "No pending gates", tone: "ready" };
  return { id: "gate", label: `${countOf(waiting, "gate")} waiting`, tone: "warn" };
}

function budgetFact(budget: MissionBudget | null): SessionEntryFact[] {
  switch (budget?.status) {
    case "ready":
      return [{ id: "budget", label: budget.summaryLabel, tone: "neutral" }];
    case "exhausted":
      return [{ id: "budget", label: budget.summaryLabel || "Budget exhausted", tone: "danger" }];
    case "poll-fail":
      return [{ id: "budget", label: "Budget unread", tone: "warn" }];
    default:
      return [];
  }
}

/** A long finding keeps its first 69 characters, so that the cut itself is worth it. */
function shorten(finding: string): string {
  return finding.length > FINDING_LENGTH ? `${finding.slice(0, FINDING_LENGTH - 3)}…` : finding;
}
