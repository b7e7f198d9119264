/*
 * Makes the facts for a session's header: the gate fact first, then a budget fact if the budget
 * has a known status. The header thus gets one or two entries.
 */
import { countOf } from "../count-of.ts";
import type { MissionBudget } from "./submit-blocker.ts";

/** A short truth about the session, shown in its header. */
export interface SessionEntryFact {
  id: "gate" | "budget";
  label: string;
  tone: "ready" | "warn" | "danger" | "neutral";
}

export function buildSessionEntryFacts(session: {
  approvals: readonly unknown[];
  missionBudget: MissionBudget | null;
}): SessionEntryFact[] {
  // Only the number of approvals counts. `budgetFact` answers a list, so that having nothing to
  // tell adds no entry.
  return [gateFact(session.approvals.length), ...budgetFact(session.missionBudget)];
}

function gateFact(waiting: number): SessionEntryFact {
  if (waiting === 0) return { id: "gate", label: "No pending gates", tone: "ready" };
  return { id: "gate", label: `${countOf(waiting, "gate")} waiting`, tone: "warn" };
}

function budgetFact(budget: MissionBudget | null): SessionEntryFact[] {
  // A null budget gives undefined here and falls to the default, as an unknown status does.
  switch (budget?.status) {
    case "ready":
      return [{ id: "budget", label: budget.summaryLabel, tone: "neutral" }];
    case "exhausted":
      // Only this status has words of its own to stand in for an empty summary label.
      return [{ id: "budget", label: budget.summaryLabel || "Budget exhausted", tone: "danger" }];
    case "poll-fail":
      return [{ id: "budget", label: "Budget unread", tone: "warn" }];
    default:
      return [];
  }
}
