/*
 * Runs approvals end to end: questions about tool calls, gates, merges, remembered answers,
 * consent and the masking of secrets. One started brain and one codex worker are shared, so the
 * tests run in order and each builds on the state the earlier ones left. A worker asks through the
 * runner, the operator decides, and the worker then consumes the permission. The `ask` helper ties
 * these steps together by keeping the approval's id and nonce. The test that ends the shared
 * worker has to come after those that use it.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestWork, type TestWork } from "../testing/test-work.ts";
import { withSecretsMasked } from "./permission-evidence.ts";

let work: TestWork;
let workerId: string;
let orchestrator: Awaited<ReturnType<TestWork["startTurn"]>>["orchestrator"];
beforeAll(async () => {
  work = await startTestWork();
  const turn = await work.startTurn();
  orchestrator = turn.orchestrator;
  await work.runner.reportJobProgress(turn.turnId, { launched: true });
  // Two codex workers run side by side in the test of remembered approvals, where `other` starts
  // while the shared worker is still unfinished.
  await work.brain.operator.setFleet({ codex: 2 });
  workerId = await startWorker();
});
afterAll(() => work.brain.stop());

/**
 * Queues a job, claims it as the runner would and reports it launched. The claim takes no id, so
 * it relies on no other job being queued at that moment.
 */
async function startWorker(): Promise<string> {
  await orchestrator.enqueueDispatch({ vendor: "codex", brief: "GOAL: fix it", maxWallMs: 60_000 });
  const { job } = await work.claim();
  await work.runner.reportJobProgress(job.id, { launched: true });
  return job.id;
}

const surface = "test";
const install = { toolName: "Bash", input: { command: "npm install left-pad" } };

/**
 * Gives undefined when the call was allowed without a question. Otherwise it gives the approval
 * with two functions bound to its id, so that a test can decide and consume in any order or at the
 * same time.
 */
async function ask(call: { toolName: string; input: Record<string, unknown> }, jobId = workerId) {
  const answer = await work.runner.requestPermission(jobId, call);
  if (answer.allowed) return undefined;
  const { id, requestNonce = "" } = answer.approval;
  // A wait of 0 answers at once, with `pending` if nobody has decided. Tests that need a blocked
  // agent pass 5000.
  const consume = (waitMs = 0) => work.runner.consumePermission(jobId, id, { requestNonce, waitMs });
  const decide = (status: "approved" | "rejected", more = {}) =>
    work.brain.operator.resolveApproval({ approvalId: id, status, surface, ...more });
  return { approval: answer.approval, consume, decide };
}

/**
 * Fails the test if the call was allowed silently, so a use of it also asserts that nothing
 * remembered or consented covered the call.
 */
async function mustAsk(...args: Parameters<typeof ask>) {
  const asked = await ask(...args);
  if (!asked) throw new Error("Nobody was asked.");
  return asked;
}

it("permits one tool call, once, after the operator saw it", async () => {
  const { approval, consume, decide } = await mustAsk(install);
  expect(approval).toMatchObject({
    kind: "command",
    requestedBy: "codex",
    evidence: { action: "Bash", scope: work.brain.workspace, details: install.input },
  });
  expect((await work.brain.operator.getDispatchJob(workerId)).waitingApproval).toBe(true);
  expect(await consume()).toEqual({ allowed: false, pending: true });

  // Both calls wait for the same approval before any decision is made. The decision wakes both,
  // but only one may use the permission.
  const waits = Promise.allSettled([consume(5000), consume(5000)]);
  const decisions = await Promise.allSettled([decide("approved"), decide("rejected"), decide("approved")]);
  // The first approval counts, the rejection after it is refused, and the repeated approval
  // succeeds without changing anything.
  expect(decisions.map(({ status }) => status)).toEqual(["fulfilled", "rejected", "fulfilled"]);
  expect((await waits).filter(({ status }) => status === "fulfilled")).toMatchObject([{ value: { allowed: true } }]);
  await expect(consume()).rejects.toMatchObject({ status: 409, code: "permission.already_consumed" });
  // The nonce is compared before the use is checked, so a wrong one is answered with a mismatch
  // even though this permission is already consumed.
  const guess = { requestNonce: "0".repeat(32) };
  await expect(work.runner.consumePermission(workerId, approval.id, guess)).rejects.toMatchObject({
    code: "permission.identity_mismatch",
  });
});

it("tells the agent why it may not", async () => {
  const { consume, decide } = await mustAsk(install);
  await decide("rejected", { decisionNotes: "Use what is there." });
  await expect(consume()).rejects.toMatchObject({
    code: "permission.not_approved",
    message: "The operator refused this. Use what is there.",
  });
});

it("lets an agent read its own folder without a question, and nothing else", async () => {
  const { workspace, dataDir } = work.brain;
  writeFileSync(join(workspace, "readme"), "");
  expect(await ask({ toolName: "Read", input: { file_path: "readme" } })).toBeUndefined();
  const outside = join(dataDir, "brain.lock.json");
  // One path is absolute and one climbs out with `..`; both have to lead to a question.
  for (const path of [outside, "../brain.lock.json"]) {
    const { approval, decide } = await mustAsk({ toolName: "Read", input: { file_path: path } });
    // The argument was called `file_path`, but the evidence shows path arguments under the one
    // label `path`.
    expect(approval.evidence).toMatchObject({ details: { path } });
    await decide("rejected");
  }
});

it("remembers exactly the same action for as long as the operator said", async () => {
  const { operator } = work.brain;
  const tests = { toolName: "Bash", input: { command: "npm test" } };
  // 900,000 ms keep the receipt for 15 minutes, enough for the same command to pass without a
  // question on the next line.
  await (await mustAsk(tests)).decide("approved", { receiptTtlMs: 900_000 });
  expect(await ask(tests)).toBeUndefined();
  const other = await startWorker();
  // The question comes up again here because a receipt holds for the job that asked, and `other`
  // is a different job. This time the answer is kept as a grant.
  const { grant } = await (await mustAsk(tests, other)).decide("approved", { grantDuration: "always" });
  expect(await ask(tests, other)).toBeUndefined();
  // The count is 1: the call that led to the grant was approved by hand, and only the repeated one
  // used the grant.
  expect(await operator.listApprovalGrants({ activeOnly: true })).toMatchObject([
    { id: grant?.id, resolvedTarget: "npm test", useCount: 1 },
  ]);
  const revoked = await operator.revokeApprovalGrant(grant?.id ?? "");
  // Revoking twice gives the same grant back, so a repeated request doesn't move the time of the
  // revocation.
  expect(await operator.revokeApprovalGrant(revoked.id)).toEqual(revoked);
  await (await mustAsk(tests, other)).decide("rejected");

  const search = { toolName: "WebSearch", input: { query: "x" } };
  // A web search is no command or work on files, so the approval itself holds but no receipt is
  // kept. The same search therefore has to ask again below.
  expect(await (await mustAsk(search)).decide("approved", { receiptTtlMs: 1000 })).toMatchObject({
    status: "approved",
    receiptSkipped: true,
  });
  await (await mustAsk(search)).decide("rejected");
  await work.finish(other);
});

it("lets the operator's consent decide for children, also for those that wait", async () => {
  const { operator } = work.brain;
  // Asked before consent is given, to show that consent also reaches questions that already wait.
  const waiting = await mustAsk(install);
  const online = await mustAsk({ toolName: "WebFetch", input: { url: "https://example.com" } });
  // An agent must not be able to give consent to itself or its children; only the operator's call
  // succeeds.
  await expect(orchestrator.setConsentAll(true, "desktop")).rejects.toMatchObject({ status: 403 });
  await operator.setConsentAll(true, "desktop");
  expect(await waiting.consume()).toEqual({ allowed: true });
  expect(await ask(install)).toBeUndefined();
  // Consent leaves web access to the operator, so this question still waits and is rejected by
  // hand at the end.
  expect(await online.consume()).toMatchObject({ pending: true });
  await operator.setConsentAll(false, "desktop");
  const consent = { vendors: ["codex" as const], scope: "machine" as const, grantedBy: "test", expiresAt: null };
  await operator.setStandingConsent(consent);
  expect(await ask(install)).toBeUndefined();
  await operator.clearStandingConsent();
  // The newest automatic approval comes from the call under standing consent, and its trail names
  // consent as the ground.
  expect((await operator.listRecentEvents({ kind: "approval.auto", limit: 1 }))[0]?.metadata).toEqual({
    by: "consent",
  });
  await online.decide("rejected");
});

it("carries out exactly what a gate shows, or nothing", async () => {
  const { operator } = work.brain;
  const decide = (approvalId: string) => operator.resolveApproval({ approvalId, status: "approved", surface });
  const first = await orchestrator.requestFleet({ counts: { kiro: 3 }, reason: "Many small jobs" });
  expect(first.gateTag).toBe("[gate:set_fleet kiro=3]");
  // Asking for the same fleet again returns the waiting approval, even with another reason, so the
  // inbox doesn't fill with copies.
  expect((await orchestrator.requestFleet({ counts: { kiro: 3 }, reason: "Again" })).id).toBe(first.id);
  expect((await operator.getFleet()).counts.kiro).toBe(1);
  // Two equal decisions at once resize the fleet a single time: the second finds the approval
  // already approved and returns it.
  await Promise.all([decide(first.id), decide(first.id)]);
  expect((await operator.getFleet()).counts.kiro).toBe(3);

  // This request remembers kiro at 3. The operator then sets 2, so approving it would overwrite a
  // newer choice and is refused, and the approval stays pending.
  const stale = await orchestrator.requestFleet({ counts: { kiro: 1 }, reason: "Too many" });
  await operator.setFleet({ kiro: 2 });
  await expect(decide(stale.id)).rejects.toMatchObject({ status: 409, code: "approval.moved" });
  expect(await orchestrator.getApproval(stale.id)).toMatchObject({ status: "pending" });

  const raise = { maxDescendantWallMs: 12_000_000, reason: "More to do" };
  const budget = await orchestrator.requestBudget(workerId, raise);
  await decide(budget.id);
  expect((await operator.getDispatchBudget(workerId)).poolMs).toBe(12_000_000);
  // A budget gate can only raise. A pool of 1 ms lies under the 12,000,000 ms just approved, so it
  // is refused when it is filed.
  await expect(orchestrator.requestBudget(workerId, { ...raise, maxDescendantWallMs: 1 })).rejects.toThrow("lowered");
});

it("files one merge gate for a job, which nobody can approve without a review", async () => {
  const { operator } = work.brain;
  const { taskId } = await operator.getDispatchJob(workerId);
  const merge = { kind: "merge" as const, taskId, jobId: workerId, requestedBy: "codex", reason: "It's done" };
  // The orchestrator and the operator file the same merge and get one gate, not two.
  const [gate, again] = [await orchestrator.requestApproval(merge), await operator.requestApproval(merge)];
  expect(again.id).toBe(gate.id);
  await expect(operator.requestApproval({ ...merge, requestedBy: "kiro" })).rejects.toMatchObject({ status: 409 });
  // The orchestrator may file a merge but not a plain gate; further down the runner files one with
  // the same fields.
  await expect(orchestrator.requestApproval({ ...merge, kind: "gate" })).rejects.toMatchObject({ status: 403 });
  const decision = { approvalId: gate.id, surface };
  await expect(operator.resolveApproval({ ...decision, status: "approved" })).rejects.toMatchObject({
    code: "review.unavailable",
  });
  expect(await operator.resolveApproval({ ...decision, status: "rejected" })).toMatchObject({ status: "rejected" });
  const uncertain = await work.runner.requestApproval({ ...merge, kind: "gate", reason: "Nobody knows how it ended" });
  // A plain gate needs no review, so it can be approved where the merge could not.
  expect(await operator.resolveApproval({ approvalId: uncertain.id, status: "approved", surface })).toMatchObject({
    status: "approved",
  });
});

it("shows a call whole, or refuses it", async () => {
  // The text has 4,019 characters: 5 for `true `, 4,000 letters and 14 for the rest. Split at
  // 2,000 it gives three parts, and the dangerous end stands in the last one, of 19 characters.
  // Joining the parts has to give the command back without a gap.
  const long = `true ${"a".repeat(4000)}; rm -rf build`;
  const { approval } = await mustAsk({ toolName: "Bash", input: { command: long } });
  const { details } = approval.evidence as { details: Record<string, string> };
  expect(Object.values(details).join("")).toBe(long);
  // In the first, the second part of the long command gets the label `command 2`, which the other
  // argument already has. In the second, both names become `path`. The third needs 25 parts of
  // 2,000 characters, one more than the limit of 24.
  const refused = [
    { command: long, "command 2": "true" },
    { path: "a", file_path: "b" },
    { command: "a".repeat(50_000) },
  ];
  for (const input of refused) {
    await expect(work.runner.requestPermission(workerId, { toolName: "Bash", input })).rejects.toMatchObject({
      code: expect.stringMatching(/^permission\.(ambiguous|too_long)$/),
    });
  }
});

it("withdraws a job's questions about tools with its end", async () => {
  const { consume, decide } = await mustAsk(install);
  // The wait starts before the job ends, so the end has to wake it with a refusal instead of
  // leaving it to run out its 5 seconds.
  const wait = consume(5000);
  await work.finish(workerId);
  await expect(wait).rejects.toMatchObject({ status: 409 });
  await expect(decide("approved")).rejects.toMatchObject({ code: "approval.cancelled" });
  // A withdrawn question can still be rejected, which is how it leaves the inbox.
  expect(await decide("rejected")).toMatchObject({ status: "rejected" });
});

it("hides secrets from what is shown, but nothing that could run", () => {
  expect(withSecretsMasked("curl -H 'Authorization: Bearer abcdef1234567890' x")).toContain("Bearer [redacted]' x");
  expect(withSecretsMasked("API_TOKEN=abcd1234efgh npm publish")).toBe("API_TOKEN=[redacted] npm publish");
  // The first two hold `$(` or a backtick where a secret would stand. Masking them would hide
  // something that the shell runs, so the text comes back unchanged.
  for (const text of ["password=$(reboot)", "x_token=`reboot` ls", "ls -l", "[redacted]"]) {
    expect(withSecretsMasked(text)).toBe(text);
  }
});
