/*
 * Asks the desktop's chat requests as a page would, first with made-up clients and then with a
 * real brain process. `openDesk` registers the handlers on a small desktop and returns `ask`,
 * which calls one by its method name. The tests without a brain cover refusals: wrong input, and a
 * selection that moves while a request is under way. The tests with a brain play both sides, the
 * operator through `ask` and `client`, the agent through `runner`. They share one brain and its
 * queue of jobs, so each has to finish or cancel its jobs before the next one claims.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ZovaApiClient } from "@zova/client/api-client";
import { fetchWithLease } from "@zova/client/lease";
import { areBuilt, programs } from "@zova/client/testing/programs";
import type { Chat } from "@zova/contracts/chat/chat";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { RequestRegistry } from "@zova/shell/shell";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { BrainSupervisor } from "../lib/brain.ts";
import { createBrainRevision } from "../lib/brain-revision.ts";
import { createChatTurns } from "../lib/chat-turns.ts";
import { runFirstTask } from "../lib/first-task.ts";
import { createRendererChatOwnership } from "../lib/renderer-chat-scope.ts";
import { createRequestHandlers } from "../lib/request-handlers.ts";
import { DEFAULT_SETTINGS } from "../lib/settings.ts";
import { channelOf, type RequestMethod } from "../shared/channels.ts";
import type { Desktop } from "./context.ts";
import { chatFeatures } from "./register-requests.ts";

/** A desktop as far as requests about chats need it, asked as its windows do. */
function openDesk(client: ZovaApiClient, chatId: string | null = null) {
  // Stands in for the channels between page and main process: registering a handler puts it here,
  // and `ask` takes it out again.
  const channels = new Map<string, Parameters<RequestRegistry["handle"]>[1]>();
  const handlers = createRequestHandlers({ handle: (channel, handler) => channels.set(channel, handler), on() {} });
  // Holds just the parts that these requests touch. The cast below hides what is absent, so a
  // handler that begins to use another part fails here at run time, not in the type check.
  const desk = {
    client,
    selection: { chatId, version: 0 },
    ownedChats: createRendererChatOwnership(),
    turns: createChatTurns(),
    settings: { profile: DEFAULT_SETTINGS },
    readiness: { read: () => ({ report: null }) },
    shell: { notify: vi.fn(), openExternal: vi.fn(), showInFolder: vi.fn() },
    approvalsMonitor: { poll: vi.fn() },
    revision: createBrainRevision(() => client),
  };
  for (const register of chatFeatures) register(handlers, desk as unknown as Desktop);
  // A method that `chatFeatures` doesn't register has no entry in the map, and the call then
  // rejects with a TypeError.
  const ask = async <Answer = unknown>(method: RequestMethod, sent?: object) =>
    (await channels.get(channelOf(method))!({ sender: {} as never }, sent)) as Answer;
  // The desk is returned too, so that a test can read the selection and the notifications after a
  // request.
  return { desk, ask };
}

describe("while the operator turns to another chat", () => {
  // Job, task and selected chat all belong to "c", so a refusal below can't come from a job of
  // some other chat.
  const job = { id: "j", chatId: "c", taskId: "c", vendor: "codex", status: "running", kind: "oneshot" };
  const packetJson = JSON.stringify({
    taskGoal: "Go on",
    whatChanged: "All of it",
    whatFailed: "Nothing",
    nextLaneRequest: "Test it",
    ...{ commandsRun: [], checksStatus: [], openQuestions: [], provenance: { lane: "codex", createdAt: "now" } },
  });

  /** Each read of the chat takes so long that another one is selected meanwhile. Anything but a read is a fault. */
  function openMovingDesk() {
    // The client has to change the desk's selection, so the desk is made first and gets its real
    // client afterwards. This relies on handlers that look up `desk.client` at each request.
    const { desk, ask } = openDesk({} as ZovaApiClient, "c");
    const moves =
      <Answer>(answer: Answer) =>
      async () => {
        // The id stays "c" and only the version grows, from 0 to 1 at the first such read. A
        // handler that compared ids alone would notice nothing, just as when the operator leaves a
        // chat and comes back to it.
        desk.selection = { chatId: "c", version: desk.selection.version + 1 };
        return answer;
      };
    // No writing method is here. A handler that went on to write would fail with a TypeError,
    // whose message doesn't match the expected refusal.
    desk.client = {
      getChat: moves({ id: "c", taskId: "c", status: "active" }),
      // These reads leave the selection alone. The move comes with the read of the chat, or with
      // that of the crew roles.
      getDispatchJob: async () => job,
      getDispatchBudget: async () => ({}),
      getWorkflowRun: async () => ({ run: { id: "w", chatId: "c" } }),
      listApprovals: async () => [{ id: "a", taskId: "c", kind: "command" }],
      getTaskDetail: async () => ({ handoffs: [{ id: "h", packetJson }] }),
      getCrewRoles: moves({}),
    } as unknown as ZovaApiClient;
    return ask;
  }

  // Each row gives the method, what the page sends and the refusal. The wording differs by
  // request, so the text also shows which check stopped it.
  test.each<[RequestMethod, object, string]>([
    ["getDispatchBudget", { jobId: "j" }, "The selected chat changed while budget was loading."],
    ["raiseDispatchBudget", { jobId: "j" }, "The selected chat changed before the budget raise."],
    ["interruptDispatch", { jobId: "j" }, "The selected chat changed before interruption."],
    ["revokeDispatchGrants", { jobId: "j" }, "The selected chat changed before the revocation."],
    ["steerDispatch", { jobId: "j", message: "m" }, "The selected chat changed before steering."],
    ["agentControl", { jobId: "j", request: { verb: "cancel" } }, "The selected chat changed before the control verb."],
    ["resolveApproval", { approvalId: "a", status: "approved" }, "The selected chat changed before the decision."],
    [
      "shipTask",
      { taskId: "c", jobId: "j", kind: "merge", reason: "done", requestedBy: "codex" },
      "The selected chat changed before the gate was filed.",
    ],
    ["applyWorkflowProposal", { runId: "w" }, "The selected chat changed before workflow apply."],
    ["dismissWorkflowProposal", { runId: "w" }, "The selected chat changed before workflow dismissal."],
    ["taskHandoffs", { taskId: "c" }, "The selected chat changed before the handoff loaded."],
    [
      "continueOnLane",
      { taskId: "c", vendor: "codex" },
      "The selected mission changed before the continuation was filed.",
    ],
  ])("%s does nothing", async (method, sent, refusal) => {
    // Each row opens its own desk, so its version starts at 0 again.
    await expect(openMovingDesk()(method, sent)).rejects.toThrow(refusal);
  });

  // These two requests resolve with the reason instead of rejecting, so a page has to look at the
  // answer to learn of it.
  test("a fork and a read say it in their answer", async () => {
    expect(await openMovingDesk()("forkMission", { sourceJobId: "j", brief: "b", vendor: "codex" })).toEqual({
      ok: false,
      reason: "The selected mission changed before the fork was filed.",
    });
    expect(await openMovingDesk()("crewRoles", { chatId: "c" })).toEqual({
      status: "unavailable",
      reason: "The selected chat changed while roles were loading.",
    });
  });
});

// Several rows lie just outside a bound: 16 001 characters where 16k are allowed, 25 descendants
// where 24 are. Others carry an id with a space, a word that isn't in the list of choices, or a
// link that is a file or holds a user name and password.
test.each<[RequestMethod, object, string]>([
  ["steerDispatch", { message: "  " }, "Steer message is empty."],
  ["steerDispatch", { message: "m".repeat(16_001) }, "Steer message exceeds the 16k character bound."],
  ["raiseDispatchBudget", { maxTotalDescendants: 25 }, "Descendant cap must be an integer from 1 to 24."],
  ["agentControl", {}, "A control verb is required."],
  ["pauseAutonomyCommitment", { kind: "habit", id: "x" }, "Unknown commitment kind."],
  ["pauseAutonomyCommitment", { kind: "loop", id: "x y" }, "That commitment is not a shape ZOVA issues."],
  ["getPortfolio", { status: "done" }, "Choose a portfolio status: active or archived."],
  ["resolveApproval", { approvalId: "a" }, "Select a chat before deciding an approval."],
  ["shipTask", { kind: "merge" }, "Select a chat before landing a dispatch's work."],
  ["revokeApprovalGrant", { grantId: "a b" }, "That grant is not a shape ZOVA issues."],
  ["listVendorModels", { vendor: "nobody" }, "Unknown vendor for model catalogue."],
  ["updateChat", { chatId: "c" }, "That action is outside the selected chat."],
  [
    "terminal.openLink",
    { target: { kind: "url", url: "file:///etc/passwd" } },
    "Refusing to open an untrusted terminal link.",
  ],
  [
    "terminal.openLink",
    { target: { kind: "url", url: "https://me:pw@x.org" } },
    "Refusing to open an untrusted terminal link.",
  ],
])("%s with %o is refused before the brain is asked", async (method, sent, refusal) => {
  // The client is an empty object, so a handler that asked it anything would fail with a different
  // message. No chat is selected or owned either, which is what the rows about selecting a chat
  // and `updateChat` depend on.
  await expect(openDesk({} as ZovaApiClient).ask(method, sent)).rejects.toThrow(refusal);
});

// Needs the built programs, and is skipped as a whole where they are absent.
describe.runIf(areBuilt)("with a brain", () => {
  // The real path, because the temporary folder can lie behind a symbolic link, as it does on
  // macOS, and paths that were resolved would then differ from this one.
  const dataDir = realpathSync(mkdtempSync(join(tmpdir(), "zova-requests-")));
  const workspacePath = join(dataDir, "workspace");
  const brain = new BrainSupervisor({ dataDir, appVersion: "0.1.0", onChange() {}, onLog() {} });
  // Filled in `beforeAll`: the body of `describe` runs while tests are collected, before there is
  // a brain.
  let base: string;
  let client: ZovaApiClient;
  let runner: ZovaApiClient;

  beforeAll(async () => {
    // The port file has to be written before the brain starts. Its number lies between 20 000 and
    // 29 999: process 34 567 gives 20 000 + 4 567 = 24 567, so test processes side by side seldom
    // meet on one port.
    mkdirSync(workspacePath);
    // Away from the usual port, which the brains of other tests count on.
    writeFileSync(join(dataDir, "brain.port"), String(20_000 + (process.pid % 10_000)));
    // Has to be set before `start`, so that the brain that comes up is the built one.
    vi.stubEnv("ZOVA_BRAIN_ENTRY", programs.brain);
    const coords = (await brain.start())!;
    base = coords.base;
    client = new ZovaApiClient(base, fetch, coords.token);
    const lease = "a".repeat(64);
    // The operator's client admits the lease first. The runner below then sends the same lease
    // with its requests, next to a token of its own.
    await client.authorizeRunnerLease({ host: "desk", lease });
    runner = new ZovaApiClient(base, fetchWithLease(fetch, lease), coords.agentToken);
  });
  afterAll(async () => {
    // The brain ends before its data folder is removed, or it could still be writing there.
    await brain.stop();
    rmSync(dataDir, { recursive: true, force: true });
  });

  /** The agent's side: its next job, started. */
  async function startNextJob() {
    // Takes whatever job is next in the shared queue, for either vendor. It doesn't ask for a
    // certain chat, so a job that an earlier test left queued would turn up here instead of the
    // expected one.
    const next = () => runner.claimDispatchJob({ vendors: ["claude-code", "codex"], running: [] });
    // Asks again until a claim brings a job, and fails the test after five seconds without one.
    const { job, token } = await vi.waitUntil(next, { timeout: 5000 });
    // Claiming alone isn't enough: this report tells the brain that the agent is really running.
    await runner.reportJobProgress(job.id, { launched: true });
    // The added client carries the token of this one job, so what it sends comes from that agent
    // and not from the runner.
    return { ...job, agent: new ZovaApiClient(base, fetch, token) };
  }

  // The steps build on each other: the approval needs a running job, the merge a finished one, and
  // the archive comes when nothing runs any more.
  test("a mission from its first turn to the archive", async () => {
    const { desk, ask } = openDesk(client);
    const chat = await ask<Chat>("createChat", { workspacePath });
    // Creating a chat also selects it. The requests below count on that selection.
    expect(desk.selection.chatId).toBe(chat.id);
    const opening = { kind: "user.message", content: "[you] hello" } as const;
    const turn = {
      vendor: "claude-code",
      capabilityMode: "orchestrator",
      chatId: chat.id,
      brief: "GOAL: hello",
    } as const;
    // Sent by the client directly, as this test is about what the requests show of a job and not
    // about how a turn is sent.
    await client.enqueueDispatch({ ...turn, opening });
    const { id: jobId } = await startNextJob();

    expect(await ask("streams", { taskId: chat.id })).toMatchObject([{ content: "[you] hello" }]);
    // A task that isn't in the selected chat gives an empty list, not an error.
    expect(await ask("streams", { taskId: "another" })).toEqual([]);
    expect(await ask("jobTerminal", { jobId })).toMatchObject({ status: "ok", jobStatus: "running" });
    // This job isn't a session, so asking again wouldn't help. The queued session in a later test
    // gets `retryable: true`.
    expect(await ask("managedSessionPreflight", { jobId })).toMatchObject({ status: "fallback", retryable: false });
    expect(await ask("getDispatchBudget", { jobId })).toMatchObject({ children: [] });
    // The raised limit of 12 000 000 ms, or 200 minutes, comes back as the pool that the
    // descendants share.
    expect(await ask("raiseDispatchBudget", { jobId, maxDescendantWallMs: 12_000_000 })).toMatchObject({
      poolMs: 12_000_000,
    });
    await ask("steerDispatch", { jobId, message: " Be brief. " });
    // The steering message sent just before is listed here as an intent with the verb "message".
    expect(await ask("agentControlInventory", { jobId })).toMatchObject({ jobId, intents: [{ verb: "message" }] });
    // A verb that doesn't fit a running job is answered with a code and a recovery, not with a
    // rejection.
    expect(await ask("agentControl", { jobId, request: { verb: "archive" } })).toMatchObject({
      ok: false,
      code: "agent_control.status_not_applicable",
      recovery: { verb: "archive" },
    });
    for (const [method, sent] of [
      ["crewRoles", { chatId: chat.id }],
      ["liveAgents", { chatId: chat.id }],
      ["coordination", { chatId: chat.id, missionId: jobId }],
    ] as const) {
      expect(await ask(method, sent)).toMatchObject({ status: "ok" });
    }

    const asked = await runner.requestPermission(jobId, { toolName: "Bash", input: { command: "npm test" } });
    // If the tool were allowed at once there would be no approval, and the empty id would make the
    // next request fail.
    const approvalId = asked.allowed ? "" : asked.approval.id;
    // "always" does two things: it approves this call and leaves a grant for the chat. The title
    // of the notification and the list of grants below each show the second part.
    expect(await ask("resolveApproval", { approvalId, status: "approved", grantDuration: "always" })).toEqual({});
    expect(desk.shell.notify.mock.lastCall?.[0].title).toBe("Approved — and remembered for this chat");
    const [grant] = await ask<{ id: string }[]>("listApprovalGrants", { activeOnly: true });
    // The grant is given back, and the list of active ones is then empty.
    await ask("revokeApprovalGrant", { grantId: grant?.id });
    expect(await ask("listApprovalGrants", { activeOnly: true })).toEqual([]);

    // Filed while the job still runs. The changed file named here comes back twice below, in the
    // handoff and as the module of the automatic context.
    await runner.fileHandoff(jobId, {
      taskGoal: "Say hello",
      whatChanged: "Greeted.",
      whatFailed: "Nothing",
      nextLaneRequest: "Say goodbye",
      ...{ commandsRun: [], checksStatus: [], openQuestions: [], changedFiles: ["src/hello.ts"] },
      provenance: { lane: "claude-code", createdAt: new Date().toISOString() },
    } as never);
    await runner.finishDispatchJob(jobId, { status: "done", exitCode: 0, result: "Hello." });
    // A finished job can't be interrupted, and the refusal names the state it is in.
    await expect(ask("interruptDispatch", { jobId })).rejects.toThrow(`Dispatch '${jobId}' is already done.`);
    expect(await ask("taskHandoffs", { taskId: chat.id })).toMatchObject({
      items: [{ contract: "typed", changedFiles: ["src/hello.ts"] }],
      omitted: 0,
    });
    expect(await ask("autoContext", { taskId: chat.id })).toMatchObject({ input: { module: "src/hello.ts" } });

    const gate = { taskId: chat.id, jobId, kind: "merge", reason: "It is done.", requestedBy: "claude-code" };
    const { approvalId: mergeId } = await ask<{ approvalId: string }>("shipTask", gate);
    // Not awaited here: the promise goes to `expect`, which waits for it to reject.
    const approve = ask("resolveApproval", { approvalId: mergeId, status: "approved" });
    await expect(approve).rejects.toThrow("Independent review is unavailable");
    // The failed approval left the gate undecided, so it can still be rejected.
    expect(await ask("resolveApproval", { approvalId: mergeId, status: "rejected" })).toEqual({});

    // Two jobs are queued now, this fork and the continuation after it. Cancelling the chat stops
    // one of them, and `stopAll` still finds the other: the fork doesn't belong to this chat.
    // Afterwards the queue is empty for the next test.
    const fork = { sourceJobId: jobId, brief: "Say it in French", vendor: "codex" };
    expect(await ask("forkMission", fork)).toMatchObject({ ok: true, vendor: "codex" });
    const next = { taskId: chat.id, vendor: "codex" };
    expect(await ask("continueOnLane", next)).toMatchObject({ ok: true, vendor: "codex" });
    expect(await ask("cancelChat", { chatId: chat.id })).toMatchObject({ summary: "Stopped 1 task." });
    expect(await ask("stopAll")).toEqual({ requested: 1, stopped: 1, failedJobIds: [] });

    expect(await ask("archiveChat", { chatId: chat.id })).toMatchObject({ status: "archived" });
    // Archiving the selected chat also clears the selection, and the chat can't be selected again.
    expect(desk.selection.chatId).toBeNull();
    await expect(ask("selectChat", { chatId: chat.id })).rejects.toThrow("Cannot select an archived chat.");
    const portfolio = await ask("getPortfolio", { status: "archived" });
    // The lengths of the lists have to match too, so this holds while no other test archives a
    // chat in the same brain.
    expect(portfolio).toMatchObject({ missions: [{ chatId: chat.id }] });
  });

  // The job is never claimed here: pausing and resuming work on one that still waits in the queue.
  test("a loop is paused with its job and resumed once", async () => {
    const { ask } = openDesk(client);
    const chat = await ask<Chat>("createChat", { workspacePath });
    const wish = { kind: "loop", vendor: "codex", chatId: chat.id, brief: "GOAL: green tests" } as const;
    const { id: jobId } = await client.enqueueDispatch({ ...wish, loop: { maxIterations: 5 } as never });
    // Queuing a job of the kind "loop" also made a loop run. That run has an id of its own, and
    // the pause asks for it, while the resume asks for the job.
    const [loop] = await client.listLoopRuns({ chatId: chat.id });
    await ask("pauseAutonomyCommitment", { kind: "loop", id: loop?.id });
    // Pausing the loop interrupts its job as well, so no agent can pick it up meanwhile.
    expect((await client.getDispatchJob(jobId)).status).toBe("interrupted");

    const resumed = await ask<{ jobId: string }>("resumeObjectiveLoop", { jobId });
    // The loop goes on under a new job and keeps its budget of 5 iterations.
    expect((await client.listLoopRuns({ chatId: chat.id }))[0]).toMatchObject({
      dispatchJobId: resumed.jobId,
      budget: { maxIterations: 5 },
    });
    // Asked with the old job's id. A second resume would put two jobs to work on one loop.
    await expect(ask("resumeObjectiveLoop", { jobId })).rejects.toThrow("already resumed once");
    // Otherwise the resumed job would stay queued, and the next test would claim it.
    await ask("cancelChat", { chatId: chat.id });
  });

  test("an agent gets its answers, and the operator what is wrong with them", async () => {
    const { ask } = openDesk(client);
    const chat = await ask<Chat>("createChat", { workspacePath });
    await client.enqueueDispatch({ vendor: "codex", chatId: chat.id, brief: "GOAL: paint it" });
    const { id: jobId, taskId, agent } = await startNextJob();
    const words = { subject: "Which blue?", body: "There are two." };

    // Asked with the job's own client, as a single question with a free answer.
    const { id: questionId } = await agent.askQuestion(words);
    const answer = { questionId, taskId, answer: "The dark one" };
    expect(await ask("answerQuestion", answer)).toEqual({ answered: true });
    // The same answer again is no error: `answered: false` says that it came too late to count.
    expect(await ask("answerQuestion", answer)).toEqual({ answered: false });

    const options = ["dark", "light"].map((id) => ({ id, label: id }));
    const questions = [{ id: "blue", prompt: "Which?", options }];
    // The second form is a set of questions with fixed options, here a set of one.
    const set = await agent.askQuestion({ ...words, version: 2, questions });
    // The type of the answer covers both forms. The cast picks the one with the ids of the set,
    // which the member below needs.
    const { questionSetId, audienceRevision } = set as Extract<typeof set, { version: 2 }>;
    const member = { taskId, questionSetId, audienceRevision, questionId: "blue" };
    const choose = (optionId: string) => ask("answerQuestionSet", { ...member, optionId });
    // A wrong option leaves the question open and the page's view of it right, hence no refresh.
    expect(await choose("green")).toMatchObject({ accepted: false, code: "question.unknown_option", refresh: false });
    // The only question of the set is answered, so the set is complete.
    expect(await choose("dark")).toMatchObject({ accepted: true, complete: true });
    // The option exists, but the question is already answered: the page shows an old state and is
    // told to refresh.
    expect(await choose("light")).toMatchObject({ accepted: false, refresh: true });
    expect(await choose("")).toMatchObject({ accepted: false, code: "answer_failed" });
    await runner.finishDispatchJob(jobId, { status: "done", result: "Painted." });
  });

  test("a supervised session is watched from a cursor", async () => {
    const { ask } = openDesk(client);
    const chat = await ask<Chat>("createChat", { workspacePath });
    const wish = { kind: "session", vendor: "codex", chatId: chat.id, brief: "GOAL: look around" } as const;
    const { id: jobId } = await client.enqueueDispatch(wish);
    // The session is still queued, so the page is told to try again later. Once the job has
    // started and has written something, the same request gives "supervised".
    expect(await ask("managedSessionPreflight", { jobId })).toMatchObject({ status: "fallback", retryable: true });
    await startNextJob();
    // Two chunks, so that a page of one record leaves a rest. The first has line breaks, which the
    // feed turns into one space: "One two".
    const said = ["One\n\ntwo", "Three"].map(
      (content) => ({ kind: "output.message", content, laneId: "codex" }) as const,
    );
    await runner.appendStreamChunks(jobId, { batch: 1, chunks: said });

    expect(await ask("managedSessionPreflight", { jobId })).toMatchObject({ status: "supervised", sessionId: jobId });
    // One record of two: `hasMore` is true, and the cursor marks where the next read goes on.
    const page = await ask<{ nextCursor: number }>("managedSessionFeed", { jobId, limit: 1 });
    expect(page).toMatchObject({ display: { label: "Not supervised" }, records: [{ text: "One two" }], hasMore: true });
    // Starts behind the cursor, so "One two" doesn't come again.
    const rest = await ask("managedSessionFeed", { jobId, afterCursor: page.nextCursor });
    expect(rest).toMatchObject({ records: [{ text: "Three" }], hasMore: false });
    // A limit above 200, a cursor that isn't whole and the id of another session are answered as
    // unavailable, not rejected.
    for (const wrong of [{ limit: 201 }, { afterCursor: 1.5 }, { sessionId: "another" }]) {
      expect(await ask("managedSessionFeed", { jobId, ...wrong })).toMatchObject({ status: "unavailable" });
    }
    await runner.finishDispatchJob(jobId, { status: "done", result: "Seen." });
  });

  test("the first task: an agent reads the folder, and its answer is remembered", async () => {
    const row = { vendor: "codex", installed: true, authenticated: true } as VendorReadiness;
    // A spread copies own properties and no methods from the prototype, so this needs a client
    // that holds its methods as fields of its own. Only the readiness is replaced: the result
    // doesn't depend on which vendors this machine has.
    const ready = { ...client, getVendorReadiness: async () => [row] };
    // Not awaited yet: it waits for the job to end, and this test ends the job. An `await` here
    // would never come back.
    const running = runFirstTask(ready, workspacePath);
    const job = await startNextJob();
    expect(job).toMatchObject({ vendor: "codex", role: "scout" });
    await runner.finishDispatchJob(job.id, { status: "done", result: "A parser." });
    const result = await running;
    expect(result).toMatchObject({ ok: true, jobId: job.id, vendor: "codex" });
    const answer = { kind: "output.message", content: "A parser." };
    // The agent's result also stands in the stream of the chat that the first task opened.
    expect(await client.listStreamChunks({ taskId: job.chatId! })).toMatchObject([answer]);
    const [note] = await client.recallRelatedToTask(job.taskId);
    // The remembered note joins a fixed sentence with the agent's result, and is marked with low
    // trust.
    expect(note).toMatchObject({ text: "ZOVA quickstart completed on Codex. A parser.", trust: "low" });

    // The same folder can be used again: a second run queues a job of its own.
    const failing = runFirstTask(ready, workspacePath);
    const second = await startNextJob();
    await runner.finishDispatchJob(second.id, { status: "failed", result: "Please sign in first." });
    // The agent's words about signing in become a message that names the vendor and keeps the
    // original text behind it.
    expect(await failing).toMatchObject({ reason: "error", message: "Codex is not signed in: Please sign in first." });

    // Without a folder, or without a vendor that is ready, it ends before a job is queued, so
    // these two need nobody to finish one.
    expect(await runFirstTask(ready, null)).toEqual({ ok: false, reason: "canceled" });
    expect(await runFirstTask({ ...client, getVendorReadiness: async () => [] }, workspacePath)).toEqual({
      ok: false,
      reason: "no-vendor-ready",
    });
  });
});
