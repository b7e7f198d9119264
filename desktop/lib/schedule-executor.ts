/*
 * Polls the brain on a timer, claims at most one due occurrence per poll, has it executed and
 * writes the end back. `timer` says whether the executor is started, and `isPolling` keeps polls
 * from overlapping while a turn runs. Failures are logged and don't leave `poll`, so the next tick
 * tries again.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import type { ScheduleClaim } from "@zova/contracts/schedules/schedule";
import { safeLine } from "./debug-mode.ts";

const POLL_EVERY_MS = 15_000;
const ERROR_LENGTH = 4000;

export interface ScheduleOutcome {
  chatId: string;
  rootJobId?: string;
  error?: string;
}

export interface ScheduleExecutor {
  poll(): Promise<void>;
  start(periodMs?: number): void;
  stop(): void;
}

/** Runs what the brain's schedules let fall due, one occurrence at a time, and tells the brain how each ended. */
export function createGovernedScheduleExecutor(options: {
  client(): ZovaApiClient;
  canClaim(): Promise<boolean>;
  execute(claim: ScheduleClaim): Promise<ScheduleOutcome>;
}): ScheduleExecutor {
  const { client, canClaim, execute } = options;
  let timer: NodeJS.Timeout | undefined;
  let isPolling = false;

  async function run(claim: ScheduleClaim): Promise<void> {
    const occurrence = { scheduleId: claim.schedule.id, occurrenceId: claim.occurrence.id };
    let chatId: string | undefined;
    try {
      const { error, ...outcome } = await execute(claim);
      chatId = outcome.chatId;
      const end = error
        ? { status: "failed" as const, error: error.slice(0, ERROR_LENGTH) }
        : { status: "done" as const };
      // A refused write lands in the catch too, so a turn that ended well can be recorded as
      // failed, with its chat.
      await client().updateScheduleOccurrence({ ...occurrence, ...outcome, ...end });
    } catch (failure) {
      const error = ((failure as Error).message || "scheduled turn failed").slice(0, ERROR_LENGTH);
      await client()
        .updateScheduleOccurrence({ ...occurrence, status: "failed", ...(chatId && { chatId }), error })
        .catch((refusal: Error) => log(`terminal write failed for '${occurrence.occurrenceId}': ${refusal.message}`));
      log(`'${occurrence.scheduleId}' failed: ${error}`);
    }
  }

  async function poll(): Promise<void> {
    // Ticks during a long turn are dropped, not queued.
    if (!timer || isPolling) return;
    isPolling = true;
    try {
      const claim = (await canClaim()) && (await client().claimDueSchedule());
      if (claim) await run(claim);
    } catch (error) {
      log(`poll failed: ${(error as Error).message}`);
    } finally {
      isPolling = false;
    }
  }

  return {
    poll,
    start(periodMs = POLL_EVERY_MS) {
      if (timer) return;
      // A period under a second is raised to 1000 ms, and the timer doesn't keep the process
      // alive.
      timer = setInterval(poll, Math.max(1000, periodMs)).unref();
      void poll();
    },
    // Only prevents further polls: an occurrence already claimed runs on and still reports its
    // end.
    stop() {
      clearInterval(timer);
      timer = undefined;
    },
  };
}

function log(line: string): void {
  console.log(`[schedule] ${safeLine(line)}`);
}
