import type { DispatchJob } from "./dispatch-job.ts";

/** Results of jobs whose vendor never started: nothing was done, so they can be run again without a question. */
export const preLaunchInterrupts = {
  beforeExecution: "runner authority was lost before vendor execution began",
  beforeLaunch: "runner authority was lost before vendor launch",
  deadline: "absolute delegation deadline elapsed before vendor launch",
} as const;

/** Stands at the very start of the result of a job whose time was spent. */
export const BudgetExhaustedMarker = "[zova:budget-exhausted]";

export function isPreLaunchInterrupt(result: unknown): boolean {
  return Object.values<unknown>(preLaunchInterrupts).includes(result);
}

export function isBudgetExhausted(result: unknown): result is string {
  return typeof result === "string" && result.startsWith(BudgetExhaustedMarker);
}

/** Somebody ended it on purpose; a spent budget asks for an interrupt too. */
export function wasStopped({
  status,
  interruptRequested,
  result,
}: Pick<DispatchJob, "status" | "interruptRequested" | "result">): boolean {
  return status === "interrupted" && interruptRequested && !isBudgetExhausted(result);
}

export function withoutBudgetMarker<Value>(result: Value): Value | string {
  return isBudgetExhausted(result) ? result.slice(BudgetExhaustedMarker.length).trimStart() : result;
}

/** Nobody knows how far such a job got. */
export function isUncertainTerminalOutcome({ status, result }: { status?: string; result?: unknown }): boolean {
  return status === "interrupted" || isBudgetExhausted(result);
}
