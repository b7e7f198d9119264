/*
 * Decides which control verbs fit a job, from the contract's matrix and two tables of its own.
 * reasonAgainst gives the first obstacle it finds, or undefined if the verb may be used.
 * applicableVerbs asks it about each of the operator's verbs, so the list offered and the refusals
 * can't disagree. Nothing here reads or writes the store.
 */
import {
  type AgentControlMatrixRow,
  type AgentControlRecovery,
  type AgentControlState,
  type AgentControlVerb,
  agentControlMatrix,
  agentControlStatusClass,
  agentControlVerbsForAuthority,
} from "@zova/contracts/control/agent-control";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";

/** What can't be done to a dispatched job, and what does it instead. */
const detours: Partial<Record<AgentControlVerb, string>> = {
  create: "Dispatch a new job.",
  steer: "An agent takes its model and mode at the start: dispatch a new job with the other one.",
  reassign: "Cancel this job and dispatch its work to the other agent.",
  fork: "Fork the mission from its newest job.",
};

/** The states in which a verb changes anything; the others apply in each. */
const states: Partial<Record<AgentControlVerb, readonly AgentControlState[]>> = {
  pause: ["active"],
  resume: ["paused"],
  review: ["active", "reviewed"],
  archive: ["active", "reviewed"],
  retire: ["active", "reviewed", "archived"],
};

type Subject = Pick<DispatchJob, "status"> & { controlState: AgentControlState };

export function matrixRows(): AgentControlMatrixRow[] {
  // A verb is unsupported exactly when it has a detour, whose text then becomes the row's
  // recovery. Other rows get no recovery key at all.
  return agentControlMatrix.map(({ verb, capability, authority, executor }) => {
    const recovery = detours[verb];
    return { verb, capability, authority, executor, supported: !recovery, ...(recovery && { recovery }) };
  });
}

export function applicableVerbs(subject: Subject): AgentControlVerb[] {
  return agentControlVerbsForAuthority("operator").filter((verb) => !reasonAgainst(verb, subject));
}

export type ControlReason = Pick<AgentControlRecovery, "code" | "detail" | "recovery">;

/** Why the verb can't be used on the job now. */
export function reasonAgainst(verb: AgentControlVerb, { status, controlState }: Subject): ControlReason | undefined {
  // The order sets which reason is told: a verb that no job takes, then the job's status, then its
  // control state.
  const detour = detours[verb];
  if (detour) return { code: "verb_not_applicable", detail: `A job takes no ${verb}.`, recovery: detour };
  // The matrix lists classes of statuses, so the job's status is turned into its class before the
  // comparison.
  const statuses = agentControlMatrix.find((row) => row.verb === verb)?.statuses as readonly string[];
  if (!statuses.includes(agentControlStatusClass(status))) {
    const recovery = `It applies to ${statuses.join(" and ")} jobs.`;
    return { code: "status_not_applicable", detail: `The job is ${status}.`, recovery };
  }
  // A verb without an entry gives undefined, not false, and so passes in each state. A review of a
  // retired job gives false, as "retired" isn't among "active" and "reviewed", and is refused.
  if (states[verb]?.includes(controlState) === false) {
    const recovery = `It applies to jobs that are ${states[verb].join(" or ")}.`;
    return { code: "status_not_applicable", detail: `The job is ${controlState} already.`, recovery };
  }
  return undefined;
}
