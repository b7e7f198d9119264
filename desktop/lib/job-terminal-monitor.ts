import type { ZovaApiClient } from "@zova/client/api-client";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isWatchedWorkerJob } from "@zova/orchestrator/ended-workers";
import { reconcileTerminalJob } from "@zova/orchestrator/reconcile-terminal-job";
import type { GitHubGate } from "./github-gate.ts";
import { runEventTurn, type TurnDesk } from "./orchestrator-turns.ts";
import type { SettingsProfile } from "./settings.ts";

const JOBS_READ = 200;
/** By then a living runner has gone on with the mission, if it does. */
const RUNNER_GOES_ON_MS = 15_000;

export interface JobTerminalMonitor {
  poll(): Promise<void>;
  start(periodMs: number): void;
  stop(): void;
}

interface MonitorHooks {
  /** At each look, as long as the end isn't settled. */
  onTerminalObserved(job: DispatchJob): void;
  /** Answers whether the end is settled. Called only while no runner does this. */
  onTerminalJob(job: DispatchJob): Promise<boolean>;
  /** Once: a living runner told of the end, and nobody went on with the mission. */
  onLeftIdle(job: DispatchJob): void;
}

/** Looks for workers that ended after their orchestrator's turn. What had ended before its first look is no news. */
export function createJobTerminalMonitor(
  client: Pick<ZovaApiClient, "getRunner" | "listDispatchJobs">,
  hooks: MonitorHooks,
): JobTerminalMonitor {
  const settled = new Set<string>();
  const inHand = new Set<string>();
  const leftIdle = new Set<string>();
  let isFirst = true;
  let timer: NodeJS.Timeout | undefined;

  async function settle(job: DispatchJob): Promise<void> {
    inHand.add(job.id);
    try {
      if (await hooks.onTerminalJob(job)) settled.add(job.id);
    } finally {
      inHand.delete(job.id);
    }
  }

  async function look(): Promise<void> {
    const { live } = await client.getRunner().catch(() => ({ live: false }));
    const jobs = await client.listDispatchJobs({ latest: true, limit: JOBS_READ });
    const goesOn = ({ chatId }: DispatchJob, endedAt: string) =>
      jobs.some(
        (job) =>
          job.chatId === chatId && (job.endedAt === null || (job.parentJobId === null && job.createdAt > endedAt)),
      );
    for (const job of jobs) {
      if (job.endedAt === null || !isWatchedWorkerJob(job) || settled.has(job.id) || inHand.has(job.id)) continue;
      if (isFirst) {
        settled.add(job.id);
        continue;
      }
      hooks.onTerminalObserved(job);
      if (!live) {
        await settle(job);
      } else if (Date.now() - Date.parse(job.endedAt) > RUNNER_GOES_ON_MS && !goesOn(job, job.endedAt)) {
        if (!leftIdle.has(job.id)) hooks.onLeftIdle(job);
        leftIdle.add(job.id);
      }
    }
    isFirst = false;
  }

  // What one look can't do, the next one does.
  const poll = () => look().catch(() => {});
  return {
    poll,
    start(periodMs) {
      if (timer) return;
      void poll();
      timer = setInterval(poll, periodMs).unref();
    },
    stop() {
      clearInterval(timer);
      timer = undefined;
    },
  };
}

export interface MonitorDesk extends TurnDesk {
  readonly settings: { readonly profile: Pick<SettingsProfile, "crew" | "autoContinue"> };
  readonly gate: Pick<GitHubGate, "locked">;
}

/** Settles a worker's end in its chat. Answers false when it has to be offered again. */
export async function handleTerminalJob(desk: MonitorDesk, job: DispatchJob): Promise<boolean> {
  const { client, turns, settings, gate } = desk;
  const chat = job.chatId === null ? undefined : await client.getChat(job.chatId).catch(() => undefined);
  if (chat?.status !== "active") return true;
  const push = (channel: string, value: object) => desk.mainWindow?.push(channel, { chatId: chat.id, ...value });
  const outcome = await reconcileTerminalJob(job, {
    client,
    tryClaimTurnSlot: turns.take,
    releaseTurnSlot: turns.free,
    autoContinueEnabled: settings.profile.autoContinue && !gate.locked(),
    autoTurnsUsed: turns.nudgesOf(chat.id),
    crewAtWork: false,
    async runNudgeTurn(chatId) {
      turns.noteNudge(chatId);
      await runEventTurn(desk, chatId, job);
    },
    showAffordance: (_, jobId) => push("zova:job-idle-terminal", { jobId }),
    onError: (_, message) =>
      push("zova:status", { line: `✗ ${message.startsWith("Halted:") ? "" : "auto-continue failed: "}${message}` }),
  });
  return outcome !== "deferred";
}
