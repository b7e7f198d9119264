/*
 * Checks the operator's list reads against rows that are mostly inserted straight into the tables.
 * The tests share one brain, one chat and one running job from beforeAll, and what a test writes
 * stays for the next ones. Order therefore matters: the first test expects an exact list of all
 * jobs, and the last one archives the chat in which the others left open questions and a pending
 * approval.
 */
import { GRAPH_MIRROR_FAILED_EVENT_KIND } from "@zova/contracts/events/lane-event";
import { afterAll, beforeAll, expect, it } from "vitest";
import { recordEvent } from "./events/events.ts";
import type { SqlValue } from "./storage/store.ts";
import { seedJob } from "./testing/seed-job.ts";
import { startTestBrain, type TestBrain } from "./testing/test-brain.ts";

// What the desktop reads every two seconds, with a row of each kind in the database.

const at = "2027-01-01T12:00:00.000Z";
/**
 * Far enough ahead to count as unexpired, and to sort after every other date used here.
 */
const never = "9999-01-01T00:00:00.000Z";
let brain: TestBrain;
let chatId: string;
let jobId: string;

beforeAll(async () => {
  brain = await startTestBrain();
  chatId = (await brain.operator.createChat({ workspacePath: brain.workspace })).id;
  jobId = seedJob(brain.store, { chatId }).jobId;
});
afterAll(() => brain.stop());

/**
 * Inserts a row under a fresh id and returns that id for the expectations. Several of them rely on
 * later ids sorting after earlier ones, as when open questions are listed by descending id.
 */
function seed(table: string, row: Record<string, SqlValue>): string {
  const id = brain.store.newId();
  brain.store.insert(table, { id, ...row });
  return id;
}

it("lists jobs, the newest ones, cut short", async () => {
  const { operator, store } = brain;
  // Both texts are longer than a list shows. The result has 5 + 5000 + 4 = 5009 characters, with
  // different ends, so that the test can tell which parts survive the cut.
  store.run("UPDATE dispatch_jobs SET brief = ?, result = ? WHERE id = ?", [
    "b".repeat(3000),
    `first${"r".repeat(5000)}last`,
    jobId,
  ]);
  const done = seedJob(store, { chatId, status: "done", parentJobId: jobId }).jobId;
  const stopping = seedJob(store, { chatId, status: "queued" }).jobId;
  // The job is still queued but already asked to stop; the lists below must go on counting it as
  // active.
  store.run("UPDATE dispatch_jobs SET interrupt_requested = 1 WHERE id = ?", [stopping]);
  const ids = async (query: Parameters<typeof operator.listDispatchJobs>[0]) =>
    (await operator.listDispatchJobs(query)).map((job) => job.id);

  // Without latest the order is oldest first, and ended jobs are included.
  expect(await ids({})).toEqual([jobId, done, stopping]);
  // With latest, the limit keeps the newest two and the newest comes first, so the oldest job
  // drops out.
  expect(await ids({ latest: true, limit: 2 })).toEqual([stopping, done]);
  // Here the active jobs of a chat come oldest first although latest is set, unlike in the next
  // expectation. The finished job is left out.
  expect(await ids({ chatId, activeOnly: true, latest: true })).toEqual([jobId, stopping]);
  // The finished job fails this filter twice over: it has ended, and it has a parent.
  expect(await ids({ activeRootOnly: true, latest: true })).toEqual([stopping, jobId]);
  const [short] = await operator.listDispatchJobs({ limit: 200 });
  // The brief is cut to 2000 characters. The result comes to 2301, counting the ellipsis that
  // stands where its middle was.
  expect([short?.brief.length, short?.result?.length]).toEqual([2000, 2301]);
  expect(short?.result).toMatch(/^first.*…r.*last$/);
  // Reading a single job gives the result uncut.
  expect((await operator.getDispatchJob(jobId)).result).toHaveLength(5009);
});

it("lists what waits for the operator, then the newest decisions", async () => {
  const approval = { task_id: chatId, chat_id: chatId, job_id: jobId, requested_by: "codex", reason: "Run the tests" };
  const pending = seed("approvals", {
    ...approval,
    kind: "command",
    status: "pending",
    evidence: '{"a":1}',
    created_at: at,
  });
  // Both decisions share created_at, so only decided_at can put the newer one first.
  const decided = { ...approval, kind: "gate", status: "approved", created_at: at };
  const older = seed("approvals", { ...decided, decided_at: at });
  const newer = seed("approvals", { ...decided, decided_at: never });
  const inbox = await brain.operator.listPendingApprovals();
  // The pending approval leads although it was inserted first and has no decided_at: what waits
  // goes before what is decided.
  expect(inbox.map(({ id }) => id)).toEqual([pending, newer, older]);
  expect(inbox[0]?.evidence).toEqual({ a: 1 });
  expect((await brain.operator.getDispatchJob(jobId)).waitingApproval).toBe(true);

  const receipt = { approval_id: newer, task_id: chatId, job_id: jobId, payload_digest: "d" };
  const live = seed("approval_receipts", { ...receipt, expires_at: never });
  // The same moment in 2020, which has long passed, so activeOnly must drop this receipt while the
  // plain list still has both.
  seed("approval_receipts", { ...receipt, expires_at: at.replace("2027", "2020") });
  expect((await brain.operator.listReceipts({ activeOnly: true })).map(({ id }) => id)).toEqual([live]);
  expect(await brain.operator.listReceipts()).toHaveLength(2);
});

it("lists open questions, and only counts the sets that a caller can't show", async () => {
  // Shared by both rows. The job is running, which liveOnly demands of the job behind a question.
  const question = { task_id: chatId, chat_id: chatId, job_id: jobId, audience: "human", status: "open", asked_at: at };
  const text = { askedByVendor: "codex", subject: "Which port?", body: "4000 is taken." };
  const member = {
    id: "port",
    prompt: "Port?",
    options: [
      { id: "a", label: "A" },
      { id: "b", label: "B" },
    ],
    allowOther: true,
  };
  const set = {
    ...text,
    questions: [member],
    audienceBinding: { principal: "operator", installationId: "i" },
    audienceRevision: "1",
    answers: {},
  };
  // The record holds neither id nor version, since those are columns and are joined to it when the
  // question is read.
  const plain = seed("question_sets", { ...question, version: 1, record: JSON.stringify(text) });
  const structured = seed("question_sets", { ...question, version: 2, record: JSON.stringify(set) });
  const read = { audience: "human", liveOnly: true } as const;
  // The structured set was inserted last and so comes first. Its questionSetId isn't in the stored
  // record but is derived from the row's id.
  expect(await brain.operator.listOpenQuestions({ ...read, structured: true })).toMatchObject({
    questions: [
      { id: structured, questionSetId: structured, version: 2 },
      { id: plain, subject: "Which port?" },
    ],
    truncated: false,
    unsupportedPendingCount: 0,
  });
  // Without structured the version 2 set leaves the list but shows up in the count, so the caller
  // can tell that something is waiting.
  expect(await brain.operator.listOpenQuestions(read)).toMatchObject({
    questions: [{ id: plain }],
    unsupportedPendingCount: 1,
  });
});

it("lists workflows, loops and events", async () => {
  // Stored as JSON text below; the list must give it back as an object.
  const proposal = { summary: "Two steps", steps: [{ stepKey: "a", title: "Step A", brief: "Do A" }] };
  const workflow = {
    chat_id: chatId,
    request: "Plan it",
    proposal: JSON.stringify(proposal),
    proposal_hash: "h",
    created_at: at,
  };
  const run = seed("workflow_runs", { ...workflow, status: "proposed" });
  expect(await brain.operator.listWorkflowRuns({ chatId })).toMatchObject([
    { id: run, proposal: { summary: "Two steps" } },
  ]);
  expect((await brain.operator.getWorkflowRun(run)).run.status).toBe("proposed");

  const loop = {
    task_id: chatId,
    job_id: jobId,
    kind: "check_repair",
    status: "running",
    iterations: 1,
    started_at: at,
  };
  // The limit is written to the config column and read back as part of budget.
  seed("loop_runs", { ...loop, config: '{"maxIterations":3}' });
  expect(await brain.operator.listLoopRuns()).toMatchObject([{ dispatchJobId: jobId, budget: { maxIterations: 3 } }]);

  recordEvent(brain.store, { kind: GRAPH_MIRROR_FAILED_EVENT_KIND, laneId: "memory", message: "Links are behind." });
  recordEvent(brain.store, { kind: "task.started", laneId: "codex", message: "Started", chatId });
  const kinds = (await brain.operator.listRecentEvents({ limit: 2 })).map((event) => event.kind);
  // The newest event comes first, the reverse of the order in which they were recorded.
  expect(kinds).toEqual(["task.started", GRAPH_MIRROR_FAILED_EVENT_KIND]);
  // The matching event isn't the newest one, so this passes only if the kind is filtered before
  // the limit is applied.
  expect(await brain.operator.listRecentEvents({ kind: GRAPH_MIRROR_FAILED_EVENT_KIND, limit: 1 })).toHaveLength(1);
});

it("hands a due occurrence to one caller", async () => {
  const schedule = seed("schedules", {
    title: "Nightly",
    objective: "Update",
    workspace_path: "/",
    vendor: "codex",
    rule: "{}",
    status: "active",
    max_wall_ms: 1000,
    max_descendant_wall_ms: 1000,
    created_at: at,
  });
  const due = seed("schedule_occurrences", { schedule_id: schedule, due_at: at, status: "due", updated_at: at });
  // Eight claims are started together for one due occurrence. One must get it and the other seven
  // null, or the same work would be started more than once.
  const claims = await Promise.all(Array.from({ length: 8 }, () => brain.operator.claimDueSchedule()));
  expect(claims.filter((claim) => claim !== null)).toMatchObject([
    { schedule: { id: schedule }, occurrence: { id: due } },
  ]);
  // No WHERE is needed, as the table holds a single occurrence. The schedule's lastStatus must
  // follow it.
  brain.store.run("UPDATE schedule_occurrences SET status = 'failed'");
  expect(await brain.operator.listSchedules()).toMatchObject([{ title: "Nightly", lastStatus: "failed" }]);
});

it("archives a chat with what still waits in it", async () => {
  // Has to come last, since it closes what the earlier tests left waiting in the chat.
  await brain.operator.archiveChat(chatId);
  expect((await brain.operator.listOpenQuestions({ structured: true })).questions).toEqual([]);
  expect((await brain.operator.listPendingApprovals())[0]?.cancelledAt).not.toBeNull();
});
