import { randomUUID } from "node:crypto";
import { messageOf } from "@zova/client/message-of";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { AgentJob, AgentOutcome, AgentPermissionAnswer, AgentRecord, StartAgentSession } from "./agent-session.ts";
import type { ToolEvent, TurnFailure } from "./conversation.ts";
import { runAgentTool, type ToolRun } from "./run-agent-tool.ts";
import { howToSignIn } from "./sign-in.ts";
import { plainText, toolLine } from "./tool-call.ts";

const RESULT_MAX = 8192;
/** What a tool gets to end by itself, after its last word or when it was asked to. */
const PATIENCE_MS = 10_000;
const INTERRUPT_PATIENCE_MS = 2000;
/** It may still be trying what won't work. */
const FAILED_PATIENCE_MS = 500;
/** More than the brain lets wait for the operator: what is asked beyond is answered at once. */
const MOST_QUESTIONS = 24;

/** Starts an agent's tool and drives it to the end of its job, the same way for every vendor. */
export const startAgentSession: StartAgentSession = (job, handlers) => {
  /** Sent, but not yet taken by the agent. */
  const messages = new Map<string, { text: string; settle(wasTaken: boolean): void }>();
  const interruption = new AbortController();
  let sessionId = job.resumeSessionId;
  let lastMessage = "";
  let run: ToolRun | undefined;
  /** The run is done: what is sent now begins the next. */
  let isClosing = false;
  let isOver = false;

  function tell(record: AgentRecord): void | Promise<void> {
    return handlers.onRecord("content" in record ? { ...record, content: plainText(record.content) } : record);
  }

  /** A tool that can't be talked to gets what was sent meanwhile as its next turn. */
  async function runToEnd(): Promise<AgentOutcome> {
    let next = job;
    for (;;) {
      const outcome = await runOnce(next);
      if (outcome.status !== "done" || messages.size === 0 || !sessionId) return outcome;
      const waiting = [...messages.values()];
      messages.clear();
      next = { ...job, prompt: waiting.map(({ text }) => text).join("\n\n"), resumeSessionId: sessionId };
      for (const message of waiting) message.settle(true);
    }
  }

  async function runOnce(turnJob: AgentJob): Promise<AgentOutcome> {
    let turn: { failure?: TurnFailure } | undefined;
    let patience: NodeJS.Timeout | undefined;
    let questions = 0;
    const runEnded = new AbortController();
    const signal = AbortSignal.any([runEnded.signal, interruption.signal]);

    const current = runAgentTool(turnJob, (event) => {
      if (event.kind === "permission") {
        questions++;
        const answered = answer(event, current, signal).finally(() => questions--);
        return questions > MOST_QUESTIONS ? answered : undefined;
      }
      if (event.kind === "taken") {
        messages.get(event.messageId)?.settle(true);
        messages.delete(event.messageId);
        // It began another one.
        turn = undefined;
        return;
      }
      if (event.kind === "turn") {
        turn = event;
        // The tool goes on by itself with what it was told meanwhile.
        if (current.talk && messages.size > 0 && !event.failure) return;
        isClosing = true;
        current.close();
        const patienceMs = event.failure ? FAILED_PATIENCE_MS : current.endPatienceMs;
        patience ??= setTimeout(current.stop, patienceMs, patienceMs);
        return;
      }
      if (event.kind === "session") sessionId = event.sessionId;
      if (event.kind === "output.message") lastMessage = "";
      if (event.kind === "output.message" || event.kind === "output") {
        lastMessage += plainText(event.content);
        // Cut seldom: each cut copies the text.
        if (lastMessage.length > 10 * RESULT_MAX) lastMessage = lastMessage.slice(-RESULT_MAX);
      }
      return tell(event);
    });
    run = current;
    isClosing = false;

    const { exitCode, errorTail } = await current.ended;
    clearTimeout(patience);
    runEnded.abort();
    if (interruption.signal.aborted)
      return { status: "interrupted", exitCode: 130, text: lastMessage.slice(-RESULT_MAX) };
    if (turn && !turn.failure) return { status: "done", exitCode: 0, text: lastMessage.slice(-RESULT_MAX) };
    const { displayName } = VENDOR_REGISTRY[job.vendor];
    const reason =
      turn?.failure?.text || errorTail || `${displayName} ended before it was done (exit code ${exitCode}).`;
    const text = plainText(turn?.failure?.isSignedOut ? `${reason} ${howToSignIn(job.vendor)}` : reason);
    return { status: "failed", exitCode: exitCode || 1, text, quota: turn?.failure?.quota };
  }

  async function answer(
    { id, tool, request }: Extract<ToolEvent, { kind: "permission" }>,
    { talk }: ToolRun,
    signal: AbortSignal,
  ): Promise<void> {
    if (job.profile.permissionMode === "full-auto") return talk?.answer(id, { allow: true });
    const decided = await handlers.onPermission(request, signal).catch(refusedByError);
    if (signal.aborted) return;
    const reason = decided.allow ? "" : decided.message.replace(/\s+/g, " ");
    const told = tell(
      decided.allow ? toolLine(tool, "approved") : { kind: "activity", content: `ZOVA denied: ${reason}` },
    );
    talk?.answer(id, decided);
    await told;
  }

  const ended = runToEnd()
    .catch((error): AgentOutcome => ({ status: "failed", exitCode: 1, text: messageOf(error) }))
    .finally(() => {
      isOver = true;
      for (const message of messages.values()) message.settle(false);
    });

  return {
    get pid() {
      return run?.pid;
    },
    ended,
    send(text) {
      if (isOver || interruption.signal.aborted) return Promise.resolve(false);
      const id = randomUUID();
      return new Promise((settle) => {
        messages.set(id, { text, settle });
        if (!isClosing) run?.talk?.send(id, text);
      });
    },
    interrupt() {
      if (isOver || interruption.signal.aborted) return;
      interruption.abort();
      const stopping = run;
      if (!stopping?.talk) return void stopping?.stop(PATIENCE_MS);
      stopping.talk.interrupt();
      stopping.close();
      const patience = setTimeout(stopping.stop, INTERRUPT_PATIENCE_MS, PATIENCE_MS);
      stopping.ended.finally(() => clearTimeout(patience));
    },
  };
};

function refusedByError(error: unknown): AgentPermissionAnswer {
  return { allow: false, message: `The question couldn't be asked: ${messageOf(error)}` };
}
