/*
 * Plays the model's side of the tool server: each test starts work through startTestWork, links an
 * MCP client to a server in memory, and checks what the tool calls answer. begin gives the
 * orchestrator's seat for a running turn; claimWorker takes a dispatched job and gives a worker's
 * seat whose brain client carries that job's token. A job must be dispatched before it can be
 * claimed, and finish then ends it with a report. Refusals come back as results marked isError,
 * which call turns into throws, so tests can match their sentences.
 */
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { InMemoryTransport } from "@modelcontextprotocol/sdk/inMemory.js";
import { startTestWork } from "@zova/backend/testing/test-work";
import { ZovaApiClient } from "@zova/client/api-client";
import { expect, onTestFinished, test } from "vitest";
import { createToolServer } from "./tool-server.ts";

async function begin() {
  const work = await startTestWork();
  const { brain, claim } = work;
  onTestFinished(brain.stop);
  // Two codex seats leave room for the tests that have two codex workers at once. Zero for kiro is
  // what makes the last test's dispatch fail.
  await brain.operator.setFleet({ "claude-code": 2, codex: 2, kiro: 0 });
  const { turnId, orchestrator } = await work.startTurn();
  return {
    ...work,
    turnId,
    /** The tools of a running job's agent. */
    orchestrator: await connect("orchestrator", { brain: orchestrator, jobId: turnId }),
    async claimWorker() {
      const { job, token } = await claim();
      // The client made from the claimed token makes the brain see this caller as the worker,
      // while jobId only tells the tools which job is their own.
      return { job, worker: await connect("worker", { brain: brain.clientOf(token), jobId: job.id }) };
    },
  };
}

async function connect(mode: string, caller: Parameters<typeof createToolServer>[1]) {
  const [here, there] = InMemoryTransport.createLinkedPair();
  // The server must be on its end first: client.connect waits for the server's part of the
  // handshake and would not return without it.
  await createToolServer(mode, caller).connect(there);
  const client = new Client({ name: "test", version: "1" });
  await client.connect(here);
  onTestFinished(() => client.close());
  return {
    client,
    /** The record that the model reads; a refusal throws its sentence. */
    async call(name: string, input: Record<string, unknown> = {}) {
      const { content, isError } = await client.callTool({ name, arguments: input });
      // The server answers each call with a single text item, for a refusal too.
      const [{ text }] = content as [{ text: string }];
      if (isError) throw new Error(text);
      // A text that opens with [ or { is read as JSON, so {"jobId":"a"} becomes a record, while
      // "Answered." comes back as it stands.
      return /^[[{]/.test(text) ? JSON.parse(text) : text;
    },
  };
}

test("each seat is offered its own tools, in a form that every vendor takes", async () => {
  const { orchestrator, claimWorker } = await begin();
  // claimWorker needs a waiting job, so one is dispatched before the worker's seat can exist.
  await orchestrator.call("dispatch", { brief: "GOAL: help" });
  const { worker } = await claimWorker();
  const [lead, helper] = await Promise.all(
    [orchestrator, worker].map(async ({ client }) => (await client.listTools()).tools),
  );
  const names = (list: typeof lead) => list?.map(({ name }) => name) ?? [];
  expect(names(lead)).toEqual(expect.arrayContaining(["dispatch", "steer", "claim_files"]));
  expect(names(helper)).toContain("claim_files");
  for (const name of ["dispatch", "steer", "interrupt", "raise_budget"]) expect(names(helper)).not.toContain(name);
  for (const { inputSchema } of lead ?? []) expect(inputSchema).toMatchObject({ type: "object" });
});

test("an orchestrator sends a worker, hears its question, and reads its report", async () => {
  const { orchestrator, claimWorker, finish } = await begin();
  const { jobId } = await orchestrator.call("dispatch", {
    brief: "GOAL: mend the build\nIt is red.",
    checks: ["npm test"],
  });
  const { job, worker } = await claimWorker();
  // The job is a loop because checks were given, and an implementer because dispatch falls back to
  // that role.
  expect(job).toMatchObject({ id: jobId, role: "implementer", kind: "loop" });

  const ask = { subject: "Which one?", body: "Old or new?", options: ["Old", "New"] };
  const { questionId } = await worker.call("question_ask", ask);
  // The question is addressed to the orchestrator by default, and an open one counts as news, so
  // this returns without waiting out the five seconds. The goal is the brief's first line without
  // its "GOAL: ".
  const status = await orchestrator.call("dispatch_status", { waitSeconds: 5 });
  expect(status).toMatchObject({ workers: [{ jobId, status: "running", goal: "mend the build" }] });
  expect(status.questions).toMatchObject([{ id: questionId, subject: "Which one?" }]);
  await orchestrator.call("question_answer", { questionId, answer: "New" });
  // "New" matches the second option's label, is stored as option-2, and is turned back into its
  // label here. The answer is a list because a question with options is kept as a set.
  expect(await worker.call("question_status", { questionId })).toEqual({ status: "answered", answer: ["New"] });

  await orchestrator.call("steer", { jobId, message: "Be quick." });
  // Left without await on purpose of order: the call waits while the job is still running, and the
  // finish below is what ends it.
  const ended = orchestrator.call("dispatch_status", { waitSeconds: 5 });
  await finish(jobId, { result: "It is green." });
  expect((await ended).workers).toMatchObject([{ status: "done", result: "It is green." }]);
});

test("each worker's report is told once, and again when it is asked for", async () => {
  const { orchestrator, claimWorker, finish } = await begin();
  const reports = async () => {
    const { workers } = await orchestrator.call("dispatch_status", { waitSeconds: 5 });
    // A report that was told before comes as null, and flatMap drops it, so only fresh reports are
    // left.
    return workers.flatMap(({ result }: { result?: string }) => result ?? []);
  };
  for (const goal of ["one", "two"]) await orchestrator.call("dispatch", { brief: `GOAL: ${goal}`, vendor: "codex" });
  // The list is evaluated from left to right, so the second claim starts after the first is
  // through.
  const [{ job: one }, { job: two }] = [await claimWorker(), await claimWorker()];
  const first = reports();
  await finish(one.id, { result: "One is done." });
  expect(await first).toEqual(["One is done."]);
  await finish(two.id, { result: "Two is done." });
  // The second call finds no report that is new, and returns at once because no worker is busy any
  // more.
  expect([await reports(), await reports()]).toEqual([["Two is done."], []]);
  // With a jobId the job is read directly, past the step that blanks reports told before.
  expect(await orchestrator.call("dispatch_status", { jobId: one.id })).toMatchObject({ result: "One is done." });
});

test("the brain decides, whatever a tool server offers", async () => {
  const { brain, orchestrator, claim } = await begin();
  const { jobId } = await orchestrator.call("dispatch", { brief: "GOAL: help" });
  const { token } = await claim();
  // The mode offers the orchestrator's tools, but the token is a worker's. Both calls therefore
  // reach the brain, and the refusals are its own.
  const pretender = await connect("orchestrator", { brain: brain.clientOf(token), jobId });
  await expect(pretender.call("dispatch", { brief: "GOAL: more" })).rejects.toThrow("may not start such a job");
  await expect(pretender.call("interrupt", { jobId })).rejects.toThrow("Agents can't do this");
});

test("agents write to each other, and hold places", async () => {
  const { orchestrator, claimWorker } = await begin();
  for (const goal of ["one", "two"]) await orchestrator.call("dispatch", { brief: `GOAL: ${goal}`, vendor: "codex" });
  const [{ worker: one, job }, { worker: two }] = [await claimWorker(), await claimWorker()];
  expect(await one.call("claim_files", { places: ["src/a.ts"] })).toEqual({ granted: ["src/a.ts"] });
  // The conflict names the first worker's job, which is also the address that the message below is
  // sent to.
  expect((await two.call("claim_files", { places: ["src/a.ts"] })).conflicts).toMatchObject([{ heldByJobId: job.id }]);
  await two.call("peer_message", { to: job.id, kind: "question", subject: "Soon?", body: "I need a.ts." });
  expect((await one.call("peer_inbox")).messages).toMatchObject([{ subject: "Soon?" }]);
});

test("a plan waits for the operator", async () => {
  const { brain, orchestrator } = await begin();
  const plan = { request: "All of it", summary: "Mend and tidy" };
  const steps = [
    { title: "Mend it", brief: "Mend the build." },
    { title: "Look at it", brief: "Read the change.", role: "human" },
  ];
  const { runId, approvalId } = await orchestrator.call("propose_workflow", { ...plan, steps });
  const status = { runId, status: "proposed", summary: "Mend and tidy", steps: ["Mend it", "Look at it"] };
  expect(await orchestrator.call("workflow_status")).toEqual([status]);
  expect(await orchestrator.call("check_approval", { approvalId })).toMatchObject({ status: "pending" });
  // The decision comes through the operator's client; the orchestrator can only look at it with
  // check_approval.
  await brain.operator.resolveApproval({ approvalId, status: "approved", surface: "desktop" });
  expect(await orchestrator.call("check_approval", { approvalId })).toMatchObject({ status: "approved" });
  expect(await orchestrator.call("propose_amendment", { runId, steps })).toMatchObject({
    approvalId: expect.anything(),
  });
});

test("what can't be done is told in a sentence", async () => {
  const { orchestrator } = await begin();
  await expect(orchestrator.call("dispatch", { brief: "GOAL: x", vendor: "kiro" })).rejects.toThrow("in the fleet");
  await expect(orchestrator.call("dispatch", { brief: "GOAL: x", model: "--yolo" })).rejects.toThrow("flag");
  await expect(orchestrator.call("read_stream", { jobId: "nobody" })).rejects.toThrow("deliberately withheld");

  const nowhere = new ZovaApiClient("http://127.0.0.1:1", fetch, "token");
  // Building the server and listing its tools needs no brain, so connecting works here and the
  // failure shows up in the first call.
  const lost = await connect("orchestrator", { brain: nowhere, jobId: "j" });
  await expect(lost.call("whoami")).rejects.toThrow("doesn't answer now");
});
