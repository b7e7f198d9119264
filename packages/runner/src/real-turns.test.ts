/*
 * Plays whole chat turns with the vendors' real tools against a scripted model and checks the
 * conversation that the chat shows. A helper starts brain and crew and opens a chat. A test then
 * says a line, which runs the turn within the test process, and steers, stops or disturbs the turn
 * before it awaits the result. What the chat shows is put together from the stream chunks of its
 * task, so turns that nobody asked for by a line, like the one after a worker's end, appear there
 * too.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type AgentTool, agentTool } from "@zova/adapters/testing/agent-tool";
import type { ModelTurn } from "@zova/adapters/testing/model-service";
import { startTestBrain } from "@zova/backend/testing/test-brain";
import { lockfileTokenRebase, ZovaApiClient } from "@zova/client";
import { areBuilt } from "@zova/client/testing/programs";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { runChatTurn } from "@zova/orchestrator/run-chat-turn";
import { afterAll, beforeAll, describe, type TestContext, test, vi } from "vitest";
import { startRealCrew } from "./testing/start-real-crew.ts";

// Whole turns of a chat: the operator's line, the vendor's own tool with ZOVA's tools, its workers and the answer.

const vendors: [VendorId, AgentTool][] = [
  ["claude-code", "claude"],
  ["codex", "codex"],
  ["opencode", "opencode"],
];

let worktrees: string;
beforeAll(() => {
  worktrees = mkdtempSync(join(tmpdir(), "zova-worktrees-"));
  vi.stubEnv("ZOVA_DATA_DIR", worktrees);
  vi.stubEnv("ZOVA_FAKE_VENDOR", "1");
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(worktrees, { recursive: true, force: true });
});

/**
 * The brain can be replaced during a test. The cleanup reads the variable when it runs, so it
 * stops the brain that is current then and not the first one.
 */
async function begin({ onTestFinished }: TestContext, [vendor, tool]: (typeof vendors)[number], script: ModelTurn[]) {
  let brain = await startTestBrain();
  const crew = await startRealCrew(brain, tool, script);
  onTestFinished(async () => {
    await crew.stop();
    await brain.stop();
  });
  const { baseUrl, dataDir, token, workspace } = brain;
  const rebase = lockfileTokenRebase({ dataDir, baseUrl, tokenField: "token" });
  // Address and token come from the first brain. This same client is still used after a restart,
  // with the rebase built on the data folder as its last argument.
  const operator = new ZovaApiClient(baseUrl, fetch, token, undefined, rebase);
  const chat = await operator.createChat({ workspacePath: workspace });
  /** What the chat shows, without the tool calls. A message may come in pieces. */
  const read = async () => {
    const messages: string[] = [];
    for (const { kind, content } of await operator.listStreamChunks({ taskId: chat.id })) {
      // An output chunk continues the entry before it, and other kinds begin a new one. A chunk
      // "Bon" followed by the output "jour." gives the single message "Bonjour.".
      if (kind === "output") messages.push((messages.pop() ?? "") + content);
      else if (kind !== "activity") messages.push(content);
    }
    // Trimmed only when the pieces are together, as a space at the edge of a piece may stand
    // between two words.
    return messages.map((message) => message.trim());
  };
  return {
    operator,
    service: crew.service,
    read,
    say: (message: string) => runChatTurn({ client: operator, chat, vendor, message }),
    // Looks for an entry equal to the text. A part of a message isn't enough, unlike a search in a
    // joined string.
    hear: (text: string) => vi.waitUntil(async () => (await read()).includes(text), { timeout: 30_000 }),
    /** The turn's job, once its agent is at work. */
    findTurn: () =>
      vi.waitUntil(
        async () => {
          const chunks = await operator.listStreamChunks({ taskId: chat.id });
          // Undefined until there is a first activity, which keeps the wait going. The scripts
          // that need this therefore begin with a tool call.
          return chunks.find(({ kind }) => kind === "activity")?.runId;
        },
        { timeout: 20_000 },
      ),
    async restartBrain() {
      brain = await brain.restart();
    },
  };
}

for (const one of vendors) {
  describe.runIf(agentTool(one[1]) && areBuilt)(one[0], { concurrent: true, timeout: 60_000 }, () => {
    test("a worker outlives the turn: the chat hears of its end once, and gets the answer", async (context) => {
      const { expect } = context;
      // The first two turns of the script belong to the operator's line, the third to the turn
      // that the worker's end sets off.
      const { service, say, hear, read } = await begin(context, one, [
        { mcp: "zova/dispatch", input: { brief: "wait 4", vendor: "fake" } },
        { text: "Somebody counts them." },
        { text: "There are two files." },
      ]);
      expect(await say("count the files")).toEqual({ exitCode: 0 });
      // The line's own turn is over by now, so this answer can only come from the continuation.
      await hear("There are two files.");
      // Compares the whole conversation, so a second notice of the same end would fail here.
      expect(await read()).toEqual([
        "[you] count the files",
        "Somebody counts them.",
        expect.stringMatching(/^\[task.completed\] Fake Vendor \(dev\/test\): wait 4\nIts files: \//),
        "[continuation] An agent ended (done). The orchestrator goes on.",
        "There are two files.",
      ]);
      expect(service.heard(/You are the orchestrator of ZOVA/)).toBe(true);
      expect(service.heard(/The fake agent is done/)).toBe(true);
    });

    test("a turn hears what the operator adds", async (context) => {
      const { expect } = context;
      const { operator, service, say, findTurn, read } = await begin(context, one, [
        { mcp: "zova/whoami" },
        { text: "Bonjour.", delayMs: 1500 },
      ]);
      // Not awaited yet, because the turn has to be running while the operator adds his word. The
      // delay in the script holds it open.
      const result = say("look around");
      await operator.steerDispatchJob(await findTurn(), "answer in French");
      expect(await result).toEqual({ exitCode: 0 });
      const added = (await read()).filter((line) => line === "[you] answer in French");
      expect(added).toHaveLength(1);
      expect(service.heard(/answer in French/)).toBe(true);
    });

    test("a turn ends when the operator stops it", async (context) => {
      const { expect } = context;
      // The delay is as long as the test's timeout, so the turn can't end in time by itself.
      const { operator, say, findTurn } = await begin(context, one, [
        { mcp: "zova/whoami" },
        { text: "Never said.", delayMs: 60_000 },
      ]);
      const result = say("think");
      await operator.interruptDispatchJob(await findTurn());
      expect(await result).toEqual({ exitCode: 130, errorText: "The turn was stopped." });
    });

    test("a model service that refuses is the answer", async (context) => {
      const { expect } = context;
      const { say } = await begin(context, one, [{ error: { status: 400, message: "out of credit" } }]);
      const { exitCode, errorText } = await say("hello");
      // Only said to be other than zero, as the same test runs for several vendors' tools.
      expect(exitCode).not.toBe(0);
      expect(errorText).toContain("out of credit");
    });

    test("a brain that restarts in the middle costs no word, and doubles none", async (context) => {
      const { expect } = context;
      const { say, findTurn, read, restartBrain } = await begin(context, one, [
        { mcp: "zova/whoami" },
        { text: "I am still here.", delayMs: 2000 },
      ]);
      const result = say("stay");
      // The run's id isn't needed. This only makes sure that the agent is at work before the brain
      // goes down, and the delayed answer then falls after that moment.
      await findTurn();
      await restartBrain();
      expect(await result).toEqual({ exitCode: 0 });
      // A lost chunk would shorten the answer and a repeated one would lengthen it, so equality
      // covers both.
      expect(await read()).toEqual(["[you] stay", "I am still here."]);
    });
  });
}

describe.runIf(agentTool("claude") && areBuilt)("a worker's change", { timeout: 60_000 }, () => {
  test("lies in its task's own copy, where the orchestrator reads it", async (context) => {
    const { expect } = context;
    const { service, operator, say, read } = await begin(context, ["claude-code", "claude"], [{ text: "Done." }]);
    // The helper made the only chat of this brain, so the first one is the right one.
    const chatId = (await operator.listChats())[0]?.id ?? "";
    const { id, taskId } = await operator.enqueueDispatch({ vendor: "fake", chatId, brief: "GOAL: write" });
    const worker = await operator.getDispatchJob(id, { waitMs: 20_000 });
    // The test writes the file itself once the worker has ended, in the place where the worker
    // ran.
    writeFileSync(join(worker.executionPath ?? "", "new.txt"), "a new line\n");
    // Set only now, because the script needs the task's id, which exists only after the dispatch.
    service.setScript([{ mcp: "zova/review_diff", input: { taskId } }, { text: "It wrote a line." }]);
    await say("what was changed?");
    // The plus sign is that of a diff's added line, so the model was given the change itself and
    // not just a file name.
    expect(service.heard(/\+a new line/)).toBe(true);
    expect((await read()).at(-1)).toBe("It wrote a line.");
  });
});
