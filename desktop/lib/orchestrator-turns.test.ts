/*
 * Drives the orchestrator's turns against a stubbed client, from a sent message or an ended worker
 * through to what the window and the dispatch calls receive. openDesk builds a desk with real turn
 * and ownership state and keeps the registered handlers in a map, so a test can call them as a
 * window would. The monitor tests skip that desk: they call poll by hand and change the job list
 * between polls.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { RequestRegistry, ShellWindow } from "@zova/shell/shell";
import { describe, expect, test, vi } from "vitest";
import { channelOf } from "../shared/channels.ts";
import type { TurnResult } from "../shared/requests.ts";
import { createChatTurns } from "./chat-turns.ts";
import { createJobTerminalMonitor, handleTerminalJob } from "./job-terminal-monitor.ts";
import { registerOrchestratorTurns, relayStatusDetail } from "./orchestrator-turns.ts";
import { createRendererChatOwnership } from "./renderer-chat-scope.ts";
import { createRequestHandlers } from "./request-handlers.ts";
import { DEFAULT_SETTINGS } from "./settings.ts";

/**
 * An ended job whose parent "r" is the id that the stubbed enqueueDispatch returns, so it reads as
 * a worker of that turn's job.
 */
const worker = {
  id: "w",
  chatId: "c",
  taskId: "t",
  parentJobId: "r",
  vendor: "codex",
  status: "done",
  brief: "GOAL: help",
  endedAt: "2026-01-01T00:00:00.000Z",
} as DispatchJob;

/** A desktop whose orchestrator says "Hello." in each turn. */
function openDesk(more: Partial<Record<keyof ZovaApiClient, unknown>> = {}, end: Partial<DispatchJob> = {}) {
  const spoken = [{ seq: 1, kind: "output.message", content: "Hello." }] as StreamChunk[];
  const enqueueDispatch = vi.fn(async (_: { model?: string }) => ({ id: "r" }));
  const client = {
    getVendorReadiness: async () => [],
    getChat: async (id: string) => ({ id, status: "active" }),
    listDispatchJobs: async () => [],
    enqueueDispatch,
    // Honours afterSeq as a cursor: the single chunk has seq 1, so it is returned after 0 and not
    // again after 1. Without the filter the same words would come back at each read.
    listStreamChunks: async ({ afterSeq = 0 }) => spoken.filter(({ seq }) => seq > afterSeq),
    // Any id but "w" is a job that has already ended, with `end` laid over it; a test makes the
    // turn fail by passing a failed status there.
    getDispatchJob: async (id: string) =>
      id === "w" ? worker : { id, status: "done", endedAt: "2026-01-01T00:00:00.000Z", ...end },
    claimStreamChunk: vi.fn(async () => ({ claimed: true })),
    requestApproval: vi.fn(),
    ...more,
  };
  const window = { closed: false, push: vi.fn() };
  const desk = {
    client: client as unknown as ZovaApiClient,
    selection: { chatId: "c", version: 0 },
    ownedChats: createRendererChatOwnership(),
    turns: createChatTurns(),
    settings: { profile: DEFAULT_SETTINGS },
    gate: { locked: () => false },
    mainWindow: window as unknown as ShellWindow,
  };
  // Handlers are kept by channel name in place of a running shell, and `ask` looks them up with
  // the same channelOf mapping.
  const channels = new Map<string, Parameters<RequestRegistry["handle"]>[1]>();
  const handle: RequestRegistry["handle"] = (channel, handler) => channels.set(channel, handler);
  registerOrchestratorTurns(createRequestHandlers({ handle, on() {} }), desk);
  // The sender is the desk's own main window, so the pushes of both kinds of turn land in the one
  // `window` mock.
  const ask = (method: "sendMessage" | "continueOrchestration", sent: object) =>
    channels.get(channelOf(method))!({ sender: desk.mainWindow }, sent) as Promise<TurnResult>;
  return {
    desk,
    client,
    enqueueDispatch,
    window,
    send: (more = {}) => ask("sendMessage", { chatId: "c", message: "hi", ...more }),
    ask,
  };
}

describe("a message", () => {
  test("is answered in the window that sent it", async () => {
    const { send, window } = openDesk();
    expect(await send()).toEqual({ ok: true });
    expect(window.push.mock.calls).toEqual([["zova:assistant", { chatId: "c", text: "Hello.", mode: "message" }]]);
  });

  test("waits for the one before it", async () => {
    const { send } = openDesk();
    // Both are sent before either has ended, so the second finds the chat taken. The third send
    // succeeds because the first gave its turn back.
    const [first, second] = await Promise.all([send(), send()]);
    expect([first, second]).toEqual([{ ok: true }, { ok: false, error: "a turn is already running for this chat" }]);
    expect(await send()).toEqual({ ok: true });
  });

  // Each row holds a name, the arguments for openDesk, what the request changes, and the exact
  // sentence expected back.
  test.each<[string, Parameters<typeof openDesk>, object, string]>([
    ["another chat", [], { chatId: "d" }, "That action is outside the selected chat."],
    ["no words", [], { message: { not: "text" } }, "Write a message first."],
    ["an archived chat", [{ getChat: async () => ({ status: "archived" }) }], {}, "The selected chat is archived."],
    ["a model that is an option", [], { model: "-x" }, "model must not look like a flag"],
    [
      "a spent budget",
      [
        {
          // The budget is looked up only for a job with neither parent nor end, so the stub has to
          // offer one; 0 ms remaining already counts as exhausted.
          listDispatchJobs: async () => [{ id: "r", parentJobId: null, endedAt: null }],
          getDispatchBudget: async () => ({ remainingMs: 0 }),
        },
      ],
      {},
      "Mission pool exhausted — raise budget to send.",
    ],
    [
      "a missing sign-in",
      [
        {
          getVendorReadiness: async () => [
            {
              vendor: "claude-code",
              installed: true,
              authenticated: false,
              detail: "Signed out.",
              fixHint: "Sign in.",
            },
          ],
        },
      ],
      {},
      "Claude Code is not ready for Mission chat. Signed out. Sign in.",
    ],
    ["a failed turn", [{}, { status: "failed", result: " " }], {}, "the orchestrator turn ended with an error"],
  ])("is refused with a sentence: %s", async (why, desk, more, error) => {
    const { send, enqueueDispatch } = openDesk(...desk);
    expect(await send(more)).toEqual({ ok: false, error });
    // Only the failed turn gets as far as a dispatch. The other refusals have to come before it,
    // so that a refused message starts no work.
    expect(enqueueDispatch).toHaveBeenCalledTimes(why === "a failed turn" ? 1 : 0);
  });

  test("names the model of the turns that follow it", async () => {
    const { send, ask, enqueueDispatch } = openDesk();
    await send({ model: "opus" });
    await ask("continueOrchestration", { chatId: "c", jobId: "w" });
    await send();
    const models = enqueueDispatch.mock.calls.map(([turn]) => turn.model);
    // The continuation names no model and reuses "opus", the chat's last choice. The next message
    // names none either, which clears that choice, so its dispatch carries undefined.
    expect(models).toEqual(["opus", "opus", undefined]);
  });
});

test("a card gets as much of a tool call as it shows", () => {
  // With 2049 characters the args are one over the limit and lose the last; the empty result is
  // dropped, not sent as "".
  expect(relayStatusDetail({ args: "a".repeat(2049), result: "" })).toEqual({
    args: "a".repeat(2048),
    argsTruncated: true,
  });
  // A short result that was already cut before it came here keeps its mark, though nothing more is
  // cut.
  expect(relayStatusDetail({ result: "ok", resultTruncated: true })).toEqual({ result: "ok", resultTruncated: true });
  expect(relayStatusDetail({})).toBeUndefined();
});

describe("an ended worker", () => {
  test("is told of in the chat, and the orchestrator goes on", async () => {
    const { desk, client, enqueueDispatch } = openDesk();
    expect(await handleTerminalJob(desk, worker)).toBe(true);
    // The claim key is built from the job's id, so the same ending maps to the same key however
    // often it is handled.
    expect(client.claimStreamChunk).toHaveBeenCalledWith(
      expect.objectContaining({ taskId: "c", claimKey: "job-terminal:w", content: "[task.completed] Codex: help" }),
    );
    expect(enqueueDispatch).toHaveBeenCalledTimes(1);
    expect(desk.turns.nudgesOf("c")).toBe(1);
  });

  test("waits for the end of a turn, and is left alone in an archived chat", async () => {
    const { desk } = openDesk();
    // The turn is taken and never freed, so the chat stays busy and the ending is reported as not
    // handled.
    desk.turns.take("c");
    expect(await handleTerminalJob(desk, worker)).toBe(false);
    const archived = openDesk({ getChat: async () => ({ status: "archived" }) });
    // An archived chat counts as handled, though nothing is written to its stream.
    expect(await handleTerminalJob(archived.desk, worker)).toBe(true);
    expect(archived.client.claimStreamChunk).not.toHaveBeenCalled();
  });

  test("is news once, unless it was over before; a living runner settles it", async () => {
    // "old" has ended before the first poll, so it belongs to the starting state and never shows
    // up in the calls.
    const jobs = [{ ...worker, id: "old" }];
    let live = true;
    const calls: string[] = [];
    const note =
      (what: string) =>
      ({ id }: DispatchJob) =>
        void calls.push(`${what} ${id}`);
    const monitor = createJobTerminalMonitor(
      { getRunner: async () => ({ live }) as never, listDispatchJobs: async () => jobs },
      {
        onTerminalObserved: note("seen"),
        onLeftIdle: note("idle"),
        onTerminalJob: async (job) => {
          note("settle")(job);
          return true;
        },
      },
    );
    await monitor.poll();
    jobs.push(worker);
    await monitor.poll();
    await monitor.poll();
    // The first poll reports nothing. The second sees "w" and finds its chat idle; the third sees
    // it again but does not repeat the idle call. Nothing is settled while the runner is live.
    expect(calls).toEqual(["seen w", "idle w", "seen w"]);
    live = false;
    await monitor.poll();
    await monitor.poll();
    // Once the runner is gone, the fourth poll settles "w". The callback returned true, so the
    // fifth poll has nothing left to report.
    expect(calls.slice(3)).toEqual(["seen w", "settle w"]);
  });

  // Either a sibling under the same parent has no end yet, or a root job was created in 2027,
  // after the worker's end in 2026.
  test.each([
    ["others still work", { ...worker, id: "other", endedAt: null }],
    [
      "the orchestrator spoke since",
      { ...worker, id: "root", parentJobId: null, createdAt: "2027-01-01T00:00:00.000Z" },
    ],
  ])("leaves nobody idle while %s", async (_, other) => {
    const jobs: DispatchJob[] = [];
    const onLeftIdle = vi.fn();
    const monitor = createJobTerminalMonitor(
      { getRunner: async () => ({ live: true }) as never, listDispatchJobs: async () => jobs },
      { onTerminalObserved() {}, onLeftIdle, onTerminalJob: async () => true },
    );
    await monitor.poll();
    jobs.push(worker, other);
    await monitor.poll();
    expect(onLeftIdle).not.toHaveBeenCalled();
    // Taking the other job away lets the idle call through on the next poll: it was held back, not
    // lost.
    jobs.pop();
    await monitor.poll();
    expect(onLeftIdle).toHaveBeenCalledTimes(1);
  });
});
