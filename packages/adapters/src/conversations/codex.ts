/*
 * Drives a Codex process through JSON lines: `readOutput` turns what it prints into tool events,
 * and `talk` writes the calls. `open` asks for a thread, and only the answer to that call gives
 * `threadId` and starts the first turn with the job's prompt. Later messages rest in `waiting`
 * until Codex answers for them. `turnId`, which Codex's own notifications set and clear, decides
 * whether a message is steered into the running turn or begins the next.
 */
import type { AgentJob, AgentPermissionAnswer } from "../agent-session.ts";
import type { Conversation, ToolEvent, ToolLink } from "../conversation.ts";
import { effortOf, isReadOnly, modelOf, sessionToResume } from "../launch.ts";
import { readJsonLine } from "../read-json-line.ts";
import { type CodexNotification, createCodexReader } from "../readers/codex.ts";

/** Names the call that begins a turn with a message. */
const TURN_OF = "turn:";

/**
 * The id is the string that `call` sent, so it tells what is answered: a key of `answers`, a
 * message id, or a message id behind `TURN_OF`.
 */
interface Answer {
  id: string;
  result?: { thread?: { id: string }; model?: string };
  error?: { message: string };
}

interface Question {
  id: number;
  method: string;
  params: CodexNotification["params"] & {
    reason?: string | null;
    command?: string | null;
    itemId: string;
    grantRoot?: string | null;
    permissions?: object;
  };
}

/** Codex as a server on its own pipes: it streams its words, takes messages while it works, and asks for leave. */
export function talkToCodex(job: AgentJob, { write }: ToolLink): Conversation {
  const read = createCodexReader();
  // Kept until the operator answers, because the reply's shape depends on the method and on the
  // permissions that were asked for.
  const questions = new Map<string | number, Question>();
  /** Messages that the agent hasn't taken yet; those that Codex was told of wait for its answer. */
  const waiting = new Map<string, string>();
  // An id stays here after its message was taken, so each message needs an id of its own.
  const told = new Set<string>();
  const resume = sessionToResume(job);
  const model = modelOf(job);
  const effort = effortOf(job);
  let threadId = "";
  let turnId = "";

  const call = (id: string, method: string, params: object) => write({ id, method, params });
  const input = (text: string) => [{ type: "text", text, text_elements: [] }];
  const startTurn = (id: string, text: string) => call(id, "turn/start", { threadId, input: input(text), effort });

  /** Into the running turn; without one, the first message begins the next. */
  function tellWaiting(): void {
    for (const [id, text] of waiting) {
      if (told.has(id)) continue;
      told.add(id);
      if (!turnId) {
        startTurn(`${TURN_OF}${id}`, text);
        // One message alone may begin a turn. With `a` and `b` waiting, `a` goes out as `turn:a`;
        // `b` stays untold until `turn/started` sets `turnId` and this runs again.
        return;
      }
      call(id, "turn/steer", { threadId, expectedTurnId: turnId, input: input(text) });
    }
  }

  /** By the name of the call that it answers. */
  const answers: Record<string, (answer: Answer) => ToolEvent[]> = {
    thread({ result, error }) {
      if (!result?.thread) return [{ kind: "turn", failure: { text: error?.message ?? "Codex began no session." } }];
      threadId = result.thread.id;
      // Must follow the line above, since `startTurn` reads `threadId`.
      startTurn("turn", job.prompt);
      const events: ToolEvent[] = [{ kind: "session", sessionId: threadId }];
      return result.model ? [...events, { kind: "model", model: result.model }] : events;
    },
    turn: ({ error }) => (error ? [{ kind: "turn", failure: { text: error.message } }] : []),
  };

  function readAnswer(answer: Answer): ToolEvent[] {
    // Message ids come in here too; a plain lookup would take one such as `toString` for an
    // inherited handler.
    if (Object.hasOwn(answers, answer.id)) return answers[answer.id]!(answer);
    const beganTurn = answer.id.startsWith(TURN_OF);
    const messageId = beganTurn ? answer.id.slice(TURN_OF.length) : answer.id;
    // Answers to `initialize` and `interrupt` drop out here, as they belong to no message.
    if (!waiting.has(messageId)) return [];
    if (answer.error && !beganTurn) {
      // The turn ended meanwhile, or takes no messages: the next one will.
      told.delete(messageId);
      // While a turn runs, the message waits for `followTurn`. If the turn ended before the
      // refusal of `m1` came, `m1` goes out at once as `turn:m1`, still in its old place in the
      // order.
      if (!turnId) tellWaiting();
      return [];
    }
    // A refused `turn/start` also ends here: its message is given up and reported as a failure,
    // not tried again.
    waiting.delete(messageId);
    return answer.error ? [{ kind: "turn", failure: { text: answer.error.message } }] : [{ kind: "taken", messageId }];
  }

  function readQuestion(question: Question): ToolEvent[] {
    const { id, method, params } = question;
    const tool = askedTools[method];
    if (!tool) {
      // Codex gets an error for a request that isn't in `askedTools`, so that it isn't left
      // without a reply.
      write({ id, error: { code: -32601, message: "ZOVA doesn't answer this." } });
      return [];
    }
    questions.set(id, question);
    const { command, grantRoot, permissions, reason } = params;
    // Spreading null or undefined adds nothing: a command `ls` with a null `grantRoot` gives just
    // `{ command: "ls" }`.
    const asked = { ...(command && { command }), ...(grantRoot && { folder: grantRoot }), ...permissions };
    return [{ kind: "permission", id, tool, request: { toolName: tool, input: asked, reason: reason ?? undefined } }];
  }

  function followTurn({ method, params }: CodexNotification): void {
    if (method !== "turn/started" && method !== "turn/completed") return;
    // Cleared before `tellWaiting` runs, so that a waiting message begins a new turn instead of
    // steering the finished one.
    turnId = method === "turn/started" ? (params?.turn?.id ?? "") : "";
    // After a failure nothing follows.
    if (turnId || params?.turn?.status === "completed") tellWaiting();
  }

  return {
    readOutput(line) {
      const record = readJsonLine(line) as (Answer & Question & CodexNotification) | undefined;
      if (!record) return [];
      // An answer has no method, a question has a method and an id, and a notification has a
      // method alone; the order of these checks sorts them.
      if (record.method === undefined) return readAnswer(record);
      if (record.id !== undefined) return readQuestion(record);
      followTurn(record);
      return read(record);
    },
    // It would wait two seconds for MCP servers that are gone.
    endPatienceMs: 300,
    talk: {
      open() {
        call("initialize", "initialize", { clientInfo: { name: "zova", title: "ZOVA", version: "1" } });
        write({ method: "initialized" });
        call("thread", resume ? "thread/resume" : "thread/start", {
          ...(resume && { threadId: resume, excludeTurns: true }),
          cwd: job.cwd,
          model,
          approvalPolicy: approvalPolicyOf(job),
          developerInstructions: job.instructions,
        });
      },
      send(messageId, text) {
        // Outside a turn the message is only stored; `followTurn` sends it when a turn starts or
        // completes.
        waiting.set(messageId, text);
        if (turnId) tellWaiting();
      },
      answer(id, answer) {
        const question = questions.get(id);
        // Forgotten at the first answer, so a second one for the same id writes nothing.
        questions.delete(id);
        if (question) write({ id, result: replyTo(question, answer) });
      },
      interrupt: () => call("interrupt", "turn/interrupt", { threadId, turnId }),
    },
  };
}

/** What Codex asks leave for, and what the stream calls that tool. */
const askedTools: Record<string, string | undefined> = {
  "item/commandExecution/requestApproval": "Codex command",
  "item/fileChange/requestApproval": "Codex file change",
  "item/permissions/requestApproval": "Codex permissions",
};

/**
 * Leave for permissions is given by returning the very ones that were asked for, until the turn
 * ends; a refusal returns none.
 */
function replyTo({ method, params }: Question, { allow }: AgentPermissionAnswer): object {
  if (method !== "item/permissions/requestApproval") return { decision: allow ? "accept" : "decline" };
  return { permissions: allow ? params.permissions : {}, scope: "turn" };
}

function approvalPolicyOf(job: AgentJob): string {
  // Comes before the strict check: a coordinator gets `never`, so no questions, even with a strict
  // profile.
  if (isReadOnly(job) || job.profile.permissionMode === "full-auto") return "never";
  return job.profile.permissionMode === "strict" ? "untrusted" : "on-request";
}
