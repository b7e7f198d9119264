/*
 * Hands the ends of watched worker jobs to reconcileTerminalJob, together with the state of their
 * chat, and queues the next turn when that asks for one. Each round lists the jobs first and only
 * then waits for news, so ends from before the start are found too. The loop has no exit of its
 * own: it ends when a call rejects.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import { isRefusal, untilAnswered } from "@zova/client/until-answered";
import { CONTROL_WAIT_MAX_MS } from "@zova/contracts/control/wait";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import { endedWorkerOf, isContinuation } from "@zova/orchestrator/continuation";
import { isWatchedWorkerJob } from "@zova/orchestrator/ended-workers";
import { queueTurn } from "@zova/orchestrator/queue-turn";
import { type ReconcileHost, reconcileTerminalJob } from "@zova/orchestrator/reconcile-terminal-job";
import type { JobHost } from "./job-run.ts";

/** Tells each chat of its workers' ends and goes on with its mission. While a runner lives, the desktop leaves this to it. */
export async function followEndedWorkers(host: JobHost, stopped: AbortSignal): Promise<void> {
  const { client, output } = host;
  const ask = <Answer>(call: () => Promise<Answer>) => untilAnswered(call, stopped);
  // Lives as long as this call; a new call goes through the listed ends again.
  const settled = new Set<string>();

  async function settle(job: DispatchJob): Promise<void> {
    try {
      const outcome = await reconcileTerminalJob(job, await hostFor(host, job));
      // A deferred job stays out of the set, so the next round that lists it tries again.
      if (outcome !== "deferred") settled.add(job.id);
    } catch (error) {
      // Other errors go to the ask around settle, and the job stays unsettled.
      if (!isRefusal(error)) throw error;
      // An archived chat hears nothing more.
      settled.add(job.id);
      output(`the end of job ${job.id.slice(0, 8)} stays untold: ${error.message}`);
    }
  }

  for (let cursor: string | undefined; ; ) {
    const jobs = await ask(() => client.listDispatchJobs({ limit: 200 }));
    const ended = jobs.filter((job) => job.endedAt !== null && isWatchedWorkerJob(job) && !settled.has(job.id));
    // One after another: hostFor lists the chat's jobs anew for each, so a turn queued for one end
    // can be seen at the next.
    for (const job of ended) await ask(() => settle(job));
    const query = { waitMs: CONTROL_WAIT_MAX_MS, ...(cursor !== undefined && { cursor }) };
    ({ cursor } = await ask(() => client.waitForControl(query)));
  }
}

async function hostFor({ client, env, output }: JobHost, { chatId }: DispatchJob): Promise<ReconcileHost> {
  const jobs = await client.listDispatchJobs({ chatId: chatId ?? "", latest: true });
  const turns = jobs.filter(({ capabilityMode }) => isCoordinatorCapabilityMode(capabilityMode));
  // The latest turn comes first, so the index counts the continuations since a turn that wasn't
  // one: two continuations before such a turn give 2, and with no such turn all of them count.
  const ownTurns = turns.findIndex((turn) => !isContinuation(turn));
  return {
    client,
    tryClaimTurnSlot: () => turns.every(({ endedAt }) => endedAt !== null),
    autoContinueEnabled: env.ZOVA_AUTO_CONTINUE === "1",
    autoTurnsUsed: ownTurns === -1 ? turns.length : ownTurns,
    crewAtWork: jobs.some((job) => job.endedAt === null && isWatchedWorkerJob(job)),
    runNudgeTurn: (id, job) => continueMission(client, id, job, turns[0]),
    onError: (id, message) => output(`chat ${id}: ${message}`),
  };
}

/** With the agent that spoke in the chat last. */
async function continueMission(
  client: ZovaApiClient,
  chatId: string,
  job: DispatchJob,
  lastTurn: DispatchJob | undefined,
): Promise<void> {
  // Without an earlier turn there is no vendor to go on with, so nothing is queued.
  if (!lastTurn) return;
  const { vendor, model, effort } = lastTurn;
  const turn = { client, chat: { id: chatId }, message: "", event: endedWorkerOf(job), vendor };
  // The last argument depends on the job alone, so a repeated try passes the same one.
  await queueTurn({ ...turn, model: model ?? undefined, effort: effort ?? undefined }, `continue:${job.id}`);
}
