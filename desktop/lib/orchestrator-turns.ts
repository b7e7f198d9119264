/*
 * Runs the orchestrator's turns in a chat, started by the operator's message or by a worker's end.
 * Both requests check that the chat is the selected one, take its single turn through inTurn, and
 * meet in runTurn, which picks the vendor, model and effort and relays text and status to a
 * window. The steps refuse by throwing, and answer turns a throw into a TurnResult. runEventTurn
 * takes no turn itself, so the chat's turn has to be held around it.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import type { ToolCallDetail } from "@zova/contracts/chat/stream-chunk";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import {
  orchestratorReadinessError,
  verifyOrchestratorReadiness,
} from "@zova/contracts/vendors/orchestrator-readiness";
import { endedWorkerOf } from "@zova/orchestrator/continuation";
import { runChatTurn, type TurnListener } from "@zova/orchestrator/run-chat-turn";
import type { ShellWindow } from "@zova/shell/shell";
import type { TurnResult } from "../shared/requests.ts";
import type { ChatTurns } from "./chat-turns.ts";
import { requireRendererDispatchJob, requireSelectedRendererChat } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import type { ChatDesk } from "./selected-chat.ts";
import type { SettingsProfile } from "./settings.ts";

const ARGS_SHOWN = 2048;
const RESULT_SHOWN = 8192;
const JOBS_LOOKED_AT = 32;

export interface TurnDesk extends ChatDesk {
  readonly turns: ChatTurns;
  readonly settings: { readonly profile: Pick<SettingsProfile, "crew"> };
  mainWindow?: ShellWindow;
}

/** The operator's message to the orchestrator, and his word that it may go on after a worker's end. */
export function registerOrchestratorTurns({ handle }: RequestHandlers, desk: TurnDesk): void {
  handle("sendMessage", async ({ chatId, message, model }, { sender }) =>
    answer("turn failed", async () => {
      requireSelectedRendererChat(desk.selection.chatId, chatId);
      await inTurn(desk, chatId, async () => {
        // The choice is kept per chat, so a turn after a worker's end uses it too. A message
        // without a model passes undefined, which returns later turns to the model in the
        // settings.
        desk.turns.chooseModel(chatId, textOf(model));
        await requireOrchestratorReady(desk.client, desk.settings.profile.crew.orchestratorVendor);
        const { status } = await desk.client.getChat(chatId);
        if (status === "archived") throw new Error("The selected chat is archived.");
        await requireMissionBudget(desk.client, chatId);
        await runTurn(desk, chatId, { message: textOf(message) ?? "" }, sender);
      });
    }),
  );

  handle("continueOrchestration", async ({ chatId, jobId }) =>
    answer("continue failed", async () => {
      requireSelectedRendererChat(desk.selection.chatId, chatId);
      // The job is checked before the turn is taken, so a job from elsewhere is refused without
      // occupying the chat.
      const job = await requireRendererDispatchJob(desk.client, chatId, jobId);
      await inTurn(desk, chatId, () => runEventTurn(desk, chatId, job));
    }),
  );
}

/** The orchestrator's turn after a worker's end. Rejects with the reason when it fails. */
export async function runEventTurn(desk: TurnDesk, chatId: string, job: DispatchJob): Promise<void> {
  const { status } = await desk.client.getChat(chatId);
  // Returns quietly where sendMessage throws, so continuing an archived chat answers ok although
  // no turn ran.
  if (status === "archived") return;
  await requireOrchestratorReady(desk.client, desk.settings.profile.crew.orchestratorVendor);
  await runTurn(desk, chatId, { message: `job ${job.id} terminal`, event: endedWorkerOf(job) }, desk.mainWindow);
}

export async function requireOrchestratorReady(client: ZovaApiClient, vendor: string): Promise<void> {
  // A failed lookup becomes null and is left to the verifier to judge; an issue that isn't
  // blocking lets the turn go ahead.
  const issue = await verifyOrchestratorReadiness(vendor, (refresh) =>
    client.getVendorReadiness({ refresh }).catch(() => null),
  );
  if (issue?.blocking) throw new Error(orchestratorReadinessError(issue));
}

/** A page may send anything. */
function textOf(value: unknown): string | undefined {
  return typeof value === "string" ? value : undefined;
}

async function answer(failure: string, work: () => Promise<void>): Promise<TurnResult> {
  try {
    await work();
    return { ok: true };
  } catch (error) {
    return { ok: false, error: (error as Error).message || failure };
  }
}

async function inTurn({ turns }: TurnDesk, chatId: string, work: () => Promise<void>): Promise<void> {
  // The throw stands outside the try on purpose: inside it, the finally would free the turn that
  // somebody else is still running.
  if (!turns.take(chatId)) throw new Error("a turn is already running for this chat");
  turns.noteOperator(chatId);
  try {
    await work();
  } finally {
    turns.free(chatId);
  }
}

/**
 * Only a known, spent budget refuses. With no running root among the latest 32 jobs, or when
 * either lookup fails, the message goes through.
 */
async function requireMissionBudget(client: ZovaApiClient, chatId: string): Promise<void> {
  const jobs = await client.listDispatchJobs({ chatId, latest: true, limit: JOBS_LOOKED_AT }).catch(() => []);
  const root = jobs.find(({ parentJobId, endedAt }) => parentJobId === null && endedAt === null);
  const budget = root && (await client.getDispatchBudget(root.id).catch(() => undefined));
  if (budget && budget.remainingMs <= 0) throw new Error("Mission pool exhausted — raise budget to send.");
}

type TurnWords = Pick<Parameters<typeof runChatTurn>[0], "message" | "event">;

async function runTurn(
  { client, settings, turns }: TurnDesk,
  chatId: string,
  words: TurnWords,
  window: ShellWindow | undefined,
): Promise<void> {
  const { orchestratorVendor, orchestratorModel, orchestratorEffort } = settings.profile.crew;
  const ended = await runChatTurn({
    client,
    chat: { id: chatId },
    vendor: orchestratorVendor,
    model: turns.modelOf(chatId) ?? orchestratorModel,
    effort: orchestratorEffort,
    ...words,
    ...relayTo(window, chatId),
  });
  const failure = turnFailure(ended);
  if (failure) throw new Error(failure);
}

export function turnFailure(ended: Awaited<ReturnType<typeof runChatTurn>>): string | undefined {
  const { exitCode, errorText } = ended;
  // A blank error text counts as none: " " trims to "" and gives the fixed sentence, so a failed
  // turn has a reason to throw.
  return exitCode === 0 ? undefined : errorText?.trim() || "the orchestrator turn ended with an error";
}

/** A closed window misses nothing: the chat's stream has it all. */
function relayTo(window: ShellWindow | undefined, chatId: string): Required<TurnListener> {
  const push = (channel: string, value: object) => {
    // Checked at each push, because the window can close while the turn is still running.
    if (window && !window.closed) window.push(channel, { chatId, ...value });
  };
  return {
    onAssistantText: (text, mode) => push("zova:assistant", { text, mode }),
    onStatus(line, detail) {
      // When the detail has neither args nor result to show, the status goes out with its line
      // alone.
      const relayed = detail && relayStatusDetail(detail);
      push("zova:status", { line, ...(relayed && { detail: relayed }) });
    },
  };
}

/** As much of a tool call as a card shows. */
export function relayStatusDetail(detail: ToolCallDetail): ToolCallDetail | undefined {
  // Args keep their start and results their end: of a result of 9000 characters, the first 808 are
  // dropped and the last 8192 stay.
  const args = detail.args?.slice(0, ARGS_SHOWN);
  const result = detail.result?.slice(-RESULT_SHOWN);
  if (!args && !result) return undefined;
  // Comparing with the uncut text tells whether this cut removed something; a mark set earlier is
  // kept as well.
  const argsTruncated = detail.argsTruncated || args !== detail.args;
  const resultTruncated = detail.resultTruncated || result !== detail.result;
  return {
    ...(args && { args, ...(argsTruncated && { argsTruncated }) }),
    ...(result && { result, ...(resultTruncated && { resultTruncated }) }),
  };
}
