import type { ZovaApiClient } from "@zova/client";
import { isRefusal, untilAnswered } from "@zova/client/until-answered";
import { CONTROL_WAIT_MAX_MS } from "@zova/contracts/control/wait";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isUncertainTerminalOutcome } from "@zova/contracts/jobs/terminal-outcome";
import { endedWorkerOf, isContinuation } from "@zova/orchestrator/continuation";
import { fileJobTerminalGate, isWatchedWorkerJob, jobTerminalMilestone } from "@zova/orchestrator/ended-workers";
import { queueTurn } from "@zova/orchestrator/queue-turn";
import { type ReconcileDeps, reconcileTerminalJob } from "@zova/orchestrator/reconcile-terminal-job";
import { detectStuckPattern } from "@zova/orchestrator/stuck-pattern";
import type { JobHost } from "./job-run.ts";

const CHAT_LANE = "zova-chat";
const STEPS = 100;

/** Tells each chat of its workers' ends and goes on with its mission. While a runner lives, the desktop leaves this to it. */
export async function followEndedWorkers(host: JobHost, stopped: AbortSignal): Promise<void> {
  const { client, output } = host;
  const ask = <Answer>(call: () => Promise<Answer>) => untilAnswered(call, stopped);
  const settled = new Set<string>();

  async function settle(job: DispatchJob): Promise<void> {
    const event = { job, uncertain: isUncertainTerminalOutcome(job) };
    try {
      const outcome = await reconcileTerminalJob(event, await depsFor(host, job));
      if (outcome !== "deferred") settled.add(job.id);
    } catch (error) {
      if (!isRefusal(error)) throw error;
      // An archived chat hears nothing more.
      settled.add(job.id);
      output(`the end of job ${job.id.slice(0, 8)} stays untold: ${error.message}`);
    }
  }

  for (let cursor: string | undefined; ; ) {
    const jobs = await ask(() => client.listDispatchJobs({ limit: 200 }));
    const ended = jobs.filter((job) => job.endedAt !== null && isWatchedWorkerJob(job) && !settled.has(job.id));
    for (const job of ended) await ask(() => settle(job));
    const query = { waitMs: CONTROL_WAIT_MAX_MS, ...(cursor !== undefined && { cursor }) };
    ({ cursor } = await ask(() => client.waitForControl(query)));
  }
}

async function depsFor({ client, env, output }: JobHost, { chatId }: DispatchJob): Promise<ReconcileDeps> {
  const jobs = await client.listDispatchJobs({ chatId: chatId ?? "", latest: true });
  const turns = jobs.filter(({ capabilityMode }) => capabilityMode === "orchestrator");
  const ownTurns = turns.findIndex((turn) => !isContinuation(turn));
  return {
    milestoneFor: jobTerminalMilestone,
    claimMilestone: async (taskId, claimKey, content) =>
      (await client.claimStreamChunk({ taskId, laneId: CHAT_LANE, claimKey, kind: "milestone", content })).claimed,
    tryClaimTurnSlot: () => turns.every(({ endedAt }) => endedAt !== null),
    releaseTurnSlot: () => {},
    autoContinueEnabled: env.ZOVA_AUTO_CONTINUE === "1",
    autoTurnsUsed: ownTurns === -1 ? turns.length : ownTurns,
    crewAtWork: jobs.some((job) => job.endedAt === null && isWatchedWorkerJob(job)),
    stuckReason: await stuckReasonOf(client, chatId ?? ""),
    onNudge: () => {},
    runNudgeTurn: (id, job) => continueMission(client, id, job, turns[0]),
    fileGate: (id, job) => fileJobTerminalGate(client, id, job),
    showAffordance: () => {},
    onError: (id, message) => output(`chat ${id}: ${message}`),
  };
}

async function stuckReasonOf(client: ZovaApiClient, taskId: string): Promise<string | null> {
  return detectStuckPattern(await client.listStreamChunks({ taskId, latest: true, limit: STEPS }));
}

/** With the agent that spoke in the chat last. */
async function continueMission(
  client: ZovaApiClient,
  chatId: string,
  job: DispatchJob,
  lastTurn: DispatchJob | undefined,
): Promise<void> {
  if (!lastTurn) return;
  const { vendor, model, effort } = lastTurn;
  const turn = { client, chat: { id: chatId }, message: "", event: endedWorkerOf(job), vendor };
  await queueTurn({ ...turn, model: model ?? undefined, effort: effort ?? undefined }, `continue:${job.id}`);
}
