import type { ZovaApiClient } from "@zova/client/api-client";
import { messageOf } from "@zova/client/message-of";
import { CHAT_LANE } from "@zova/contracts/chat/stream-chunk";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isBudgetExhausted, isUncertainTerminalOutcome } from "@zova/contracts/jobs/terminal-outcome";
import { fileJobTerminalGate, jobTerminalMilestone } from "./ended-workers.ts";
import { detectStuckPattern } from "./stuck-pattern.ts";

/** ZOVA goes on by itself this often; then the operator has the word. */
export const AUTO_CONTINUE_CAP = 3;

const STEPS_READ = 200;

type Later<Value> = Value | Promise<Value>;

/** The process that tells of ended workers: the runner while it lives, else the desktop. */
export interface ReconcileHost {
  client: Pick<ZovaApiClient, "claimStreamChunk" | "getDispatchJob" | "listStreamChunks" | "requestApproval">;
  /** False while the orchestrator speaks. */
  tryClaimTurnSlot(chatId: string): Later<boolean>;
  releaseTurnSlot?(chatId: string): void;
  autoContinueEnabled: boolean;
  /** Turns that ZOVA began since the operator's last word. */
  autoTurnsUsed: number;
  /** Others of the crew still work: the end of the last one goes on with the mission. */
  crewAtWork: boolean;
  runNudgeTurn(chatId: string, job: DispatchJob): Promise<void>;
  /** Lets the operator begin the next turn. */
  showAffordance?(chatId: string, jobId: string): void;
  onError(chatId: string, message: string): void;
}

/** Only a deferred job is to be offered again. */
type ReconcileOutcome = "deferred" | "already-reported" | "reported" | "gated" | "halted" | "offered" | "continued";

/** Tells the chat of a worker's end, once, and goes on with the mission as far as ZOVA may do so by itself. */
export async function reconcileTerminalJob(job: DispatchJob, host: ReconcileHost): Promise<ReconcileOutcome> {
  const { chatId } = job;
  if (chatId === null) return "already-reported";
  if (!(await host.tryClaimTurnSlot(chatId))) return "deferred";
  try {
    return await reconcile(job, chatId, host);
  } finally {
    host.releaseTurnSlot?.(chatId);
  }
}

async function reconcile(job: DispatchJob, chatId: string, host: ReconcileHost): Promise<ReconcileOutcome> {
  const { claimed } = await host.client.claimStreamChunk({
    taskId: chatId,
    laneId: CHAT_LANE,
    claimKey: `job-terminal:${job.id}`,
    kind: "milestone",
    content: jobTerminalMilestone(job),
  });
  if (!claimed) return "already-reported";
  const outcome = await goOn(job, chatId, host).catch((error: unknown) => {
    host.onError(chatId, messageOf(error));
    return "offered" as const;
  });
  if (outcome === "offered" || outcome === "halted") host.showAffordance?.(chatId, job.id);
  return outcome;
}

async function goOn(job: DispatchJob, chatId: string, host: ReconcileHost): Promise<ReconcileOutcome> {
  const { client, autoContinueEnabled, autoTurnsUsed, crewAtWork } = host;
  // Somebody wanted it to end, and knows what for.
  if (job.interruptRequested && !isBudgetExhausted(job.result)) return "offered";
  if (isUncertainTerminalOutcome(job)) {
    await fileJobTerminalGate(client, job);
    return "gated";
  }
  if (crewAtWork) return "reported";
  const stuckReason = detectStuckPattern(
    await client.listStreamChunks({ taskId: chatId, latest: true, limit: STEPS_READ }),
  );
  if (stuckReason !== null) {
    host.onError(chatId, `Halted: ${stuckReason}`);
    return "halted";
  }
  if (!autoContinueEnabled || autoTurnsUsed >= AUTO_CONTINUE_CAP) return "offered";
  await host.runNudgeTurn(chatId, job);
  return "continued";
}
