/*
 * Decides whether scheduled work may begin and runs one claimed occurrence as a chat turn. The run
 * checks the agent, makes the chat, reports it as running, takes the turn and then looks up the
 * root job. What throws on the way is left to the caller; a turn that ends badly comes back as
 * `error` in the outcome.
 */
import type { ScheduleClaim } from "@zova/contracts/schedules/schedule";
import { runChatTurn } from "@zova/orchestrator/run-chat-turn";
import type { GitHubGate } from "./github-gate.ts";
import { requireOrchestratorReady, type TurnDesk, turnFailure } from "./orchestrator-turns.ts";
import type { ScheduleOutcome } from "./schedule-executor.ts";
import type { StandingConsent } from "./standing-consent.ts";

const TITLE_LENGTH = 120;
const JOBS_LOOKED_AT = 16;

export interface ScheduleDesk extends TurnDesk {
  readonly gate: Pick<GitHubGate, "locked">;
  readonly consent: Pick<StandingConsent, "refresh">;
}

/** Nobody is there to answer a scheduled turn: it begins only when agents are approved beforehand and can work. */
export async function mayRunSchedules({ client, gate, consent }: ScheduleDesk): Promise<boolean> {
  if (gate.locked()) return false;
  // A runner that can't be asked counts as not live; a failed consent refresh rejects.
  const [status, runner] = await Promise.all([consent.refresh(), client.getRunner().catch(() => undefined)]);
  return status?.enabled === true && runner?.live === true;
}

/** Each occurrence is a chat of its own, with one turn of its orchestrator. */
export async function runScheduledTurn(
  desk: ScheduleDesk,
  { schedule, occurrence }: ScheduleClaim,
): Promise<ScheduleOutcome> {
  const { client, turns } = desk;
  const { workspacePath, objective, vendor, model, effort, maxWallMs, maxDescendantWallMs } = schedule;
  await requireOrchestratorReady(client, vendor);
  const title = `Scheduled · ${schedule.title}`.slice(0, TITLE_LENGTH);
  const chat = await client.createChat({ title, workspacePath });
  const started = { scheduleId: schedule.id, occurrenceId: occurrence.id, status: "running", chatId: chat.id } as const;
  // Ties the chat to the occurrence before the turn begins, so the brain knows it while the turn
  // still runs.
  await client.updateScheduleOccurrence(started);

  turns.take(chat.id);
  const turn = { client, chat, message: objective, vendor, model, effort, maxWallMs, maxDescendantWallMs };
  // The chat is freed also when the turn throws.
  const error = turnFailure(await runChatTurn(turn).finally(() => turns.free(chat.id)));
  const jobs = await client.listDispatchJobs({ chatId: chat.id, latest: true, limit: JOBS_LOOKED_AT });
  // With no root among the 16 jobs looked at, the outcome goes without a `rootJobId`.
  const root = jobs.find(({ parentJobId }) => parentJobId === null);
  return { chatId: chat.id, ...(root && { rootJobId: root.id }), ...(error && { error }) };
}
