import { randomUUID } from "node:crypto";
import { untilAnswered } from "@zova/client/until-answered";
import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { wasStopped, withoutBudgetMarker } from "@zova/contracts/jobs/terminal-outcome";
import { type ChatTurn, queueTurn } from "./queue-turn.ts";

const RUNNER_PATIENCE_MS = 120_000;
const WAIT_MS = 10_000;
const REASON_LENGTH = 2000;

export interface TurnListener {
  /** "message" begins a new message, "delta" goes on with it. */
  onAssistantText?(text: string, mode: "delta" | "message"): void;
  onStatus?(line: string, detail?: StreamChunk["detail"]): void;
}

export interface TurnResult {
  /** 0 for success. */
  exitCode: number;
  errorText?: string;
}

/**
 * One turn of the orchestrator, followed to its end. A runner carries it out: the turn lives on when this process ends,
 * and a brain that restarts meanwhile is waited for.
 */
export async function runChatTurn(turn: ChatTurn & TurnListener): Promise<TurnResult> {
  return resultOf(await followTurn(turn, await queueTurn(turn, randomUUID())));
}

/** Tells each chunk once. Only an empty read after the job's end proves that all of it was told. */
async function followTurn(turn: ChatTurn & TurnListener, runId: string): Promise<DispatchJob> {
  const { client, onStatus } = turn;
  const startedAt = performance.now();
  let afterSeq = 0;
  let ended: DispatchJob | undefined;
  let toldToWait = false;
  for (;;) {
    const waitMs = ended ? 0 : WAIT_MS;
    const chunks = await untilAnswered(() => client.listStreamChunks({ runId, afterSeq, waitMs }));
    for (const chunk of chunks) tell(turn, chunk);
    afterSeq = chunks.at(-1)?.seq ?? afterSeq;
    if (chunks.length > 0) continue;
    if (ended) return ended;

    const job = await untilAnswered(() => client.getDispatchJob(runId));
    if (job.endedAt) ended = job;
    if (job.status !== "queued") continue;
    if (!toldToWait) onStatus?.("Waiting for the runner…");
    toldToWait = true;
    if (performance.now() - startedAt < RUNNER_PATIENCE_MS || (await client.getRunner()).live) continue;
    await client.interruptDispatchJob(runId);
    throw new Error("ZOVA's runner isn't running, so nobody took up the message. Restart ZOVA and send it again.");
  }
}

function tell({ onAssistantText, onStatus }: TurnListener, { kind, content, detail }: StreamChunk): void {
  if (kind === "output.message") onAssistantText?.(content, "message");
  else if (kind === "output" || kind === "reasoning") onAssistantText?.(content, "delta");
  else if (kind === "activity" || kind === "milestone" || kind === "gate") onStatus?.(content, detail);
}

function resultOf(job: DispatchJob): TurnResult {
  const { status, exitCode, result } = job;
  if (status === "done") return { exitCode: 0 };
  const reason = withoutBudgetMarker(result ?? "").slice(-REASON_LENGTH);
  if (status === "failed") return { exitCode: exitCode || 1, errorText: reason };
  return { exitCode: 130, errorText: wasStopped(job) || !reason ? "The turn was stopped." : reason };
}
