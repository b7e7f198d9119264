import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isBudgetExhausted } from "@zova/contracts/jobs/terminal-outcome";

/** ZOVA goes on by itself this often; then the operator has the word. */
export const AUTO_CONTINUE_CAP = 3;

export interface TerminalEvent {
  job: DispatchJob;
  /** Nobody knows how far the worker got. */
  uncertain: boolean;
}

type Later<Value> = Value | Promise<Value>;

/** What the hosting process does about an ended worker. The desktop and the runner each bring their own. */
export interface ReconcileDeps {
  milestoneFor(job: DispatchJob): string;
  /** Writes the line into the chat unless somebody did before; answers whether it was written now. */
  claimMilestone(chatId: string, claimKey: string, content: string): Promise<boolean>;
  /** False while the orchestrator speaks. */
  tryClaimTurnSlot(chatId: string): Later<boolean>;
  releaseTurnSlot(chatId: string): void;
  autoContinueEnabled: boolean;
  /** Turns that ZOVA began since the operator's last word. */
  autoTurnsUsed: number;
  /** Others of the crew still work: the end of the last one goes on with the mission. */
  crewAtWork: boolean;
  stuckReason: string | null;
  onNudge(chatId: string): void;
  runNudgeTurn(chatId: string, job: DispatchJob): Promise<void>;
  fileGate(chatId: string, job: DispatchJob): Promise<void>;
  /** Lets the operator begin the next turn. */
  showAffordance(chatId: string, jobId: string): void;
  onError(chatId: string, message: string): void;
}

/** Only a deferred job is to be offered again. */
export type ReconcileOutcome =
  "deferred" | "already-reported" | "reported" | "gated" | "halted" | "offered" | "continued";

const inHand = new Set<string>();

/** Tells the chat of a worker's end, once, and goes on with the mission as far as ZOVA may do so by itself. */
export async function reconcileTerminalJob(event: TerminalEvent, deps: ReconcileDeps): Promise<ReconcileOutcome> {
  const { id, chatId } = event.job;
  if (chatId === null) return "already-reported";
  if (inHand.has(id)) return "deferred";
  inHand.add(id);
  try {
    if (!(await deps.tryClaimTurnSlot(chatId))) return "deferred";
    try {
      return await reconcile(event, chatId, deps);
    } finally {
      deps.releaseTurnSlot(chatId);
    }
  } finally {
    inHand.delete(id);
  }
}

async function reconcile(event: TerminalEvent, chatId: string, deps: ReconcileDeps): Promise<ReconcileOutcome> {
  const { job } = event;
  const isNews = await deps.claimMilestone(chatId, `job-terminal:${job.id}`, deps.milestoneFor(job));
  if (!isNews) return "already-reported";
  const outcome = await goOn(event, chatId, deps).catch((error: unknown) => {
    deps.onError(chatId, error instanceof Error ? error.message : String(error));
    return "offered" as const;
  });
  if (outcome === "offered" || outcome === "halted") deps.showAffordance(chatId, job.id);
  return outcome;
}

async function goOn({ job, uncertain }: TerminalEvent, chatId: string, deps: ReconcileDeps): Promise<ReconcileOutcome> {
  // Somebody wanted it to end, and knows what for.
  if (job.interruptRequested && !isBudgetExhausted(job.result)) return "offered";
  if (uncertain) {
    await deps.fileGate(chatId, job);
    return "gated";
  }
  if (deps.crewAtWork) return "reported";
  if (deps.stuckReason !== null) {
    deps.onError(chatId, `Halted: ${deps.stuckReason}`);
    return "halted";
  }
  if (!deps.autoContinueEnabled || deps.autoTurnsUsed >= AUTO_CONTINUE_CAP) return "offered";
  deps.onNudge(chatId);
  await deps.runNudgeTurn(chatId, job);
  return "continued";
}
