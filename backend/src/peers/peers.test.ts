/*
 * Runs messages, claims, findings and the borders between chats through real clients against one
 * started test work. All tests share an orchestrator and two codex workers, and what one test
 * leaves behind is there in the next. Their order matters: the claims test ends worker one, so the
 * later tests act through worker two. The last table checks overlap alone and needs none of this.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import { afterAll, beforeAll, expect, it } from "vitest";
import { seedJob } from "../testing/seed-job.ts";
import { startTestWork, type TestWork } from "../testing/test-work.ts";
import { overlap } from "./claims.ts";

let work: TestWork;
let turnId: string;
let orchestrator: ZovaApiClient;
let one: { id: string; agent: ZovaApiClient };
let two: { id: string; agent: ZovaApiClient };
beforeAll(async () => {
  work = await startTestWork();
  ({ turnId, orchestrator } = await work.startTurn());
  await work.runner.reportJobProgress(turnId, { launched: true });
  await work.brain.operator.setFleet({ codex: 2 });
  // The workers start one after the other, so each claim gets the job just enqueued, and the first
  // becomes the "Codex 1" that the claims test expects.
  [one, two] = [await startWorker(), await startWorker()];
});
afterAll(() => work.brain.stop());

async function startWorker() {
  await orchestrator.enqueueDispatch({ vendor: "codex", brief: "GOAL: fix it", maxWallMs: 60_000 });
  const { job, token } = await work.claim();
  await work.runner.reportJobProgress(job.id, { launched: true });
  return { id: job.id, agent: work.brain.clientOf(token) };
}

const words = { subject: "Careful", body: "The parser changed." };
/**
 * Reads without peeking, so each call empties the inbox it looks at; a second call in a row gives
 * an empty list.
 */
const subjects = async (agent: ZovaApiClient) => (await agent.readPeerInbox()).messages.map(({ subject }) => subject);

it("brings each message to those it is for, once", async () => {
  // Not awaited yet: the wait has to be under way before the message is sent, so that the message
  // is what ends it.
  const waiting = two.agent.waitForPeer({ kind: "inbox_kind", messageKind: "blocked" }, { waitMs: 5000 });
  const sent = await one.agent.sendPeerMessage({ ...words, to: { kind: "job", jobId: two.id }, kind: "blocked" });
  expect(sent).toMatchObject({
    recipients: 1,
    message: { fromJobId: one.id, fromRole: "implementer", missionId: turnId },
  });
  expect(await waiting).toBe(true);
  // A peek marks nothing as read, so the message is still there for the next read and gone only
  // for the one after.
  expect(await two.agent.readPeerInbox({ peek: true })).toMatchObject({ unread: 1, peek: true });
  expect(await subjects(two.agent)).toEqual(["Careful"]);
  expect(await subjects(two.agent)).toEqual([]);
  expect(await subjects(orchestrator)).toEqual([]);
  expect(await two.agent.ackPeerMessage(sent.message.id, { outcome: "handled" })).toMatchObject({ duplicate: false });
  // A second acknowledgement changes nothing: it comes back as a duplicate with the outcome of the
  // first, though it names none itself.
  expect(await two.agent.ackPeerMessage(sent.message.id)).toMatchObject({
    duplicate: true,
    ack: { outcome: "handled" },
  });

  await two.agent.sendPeerMessage({ ...words, to: { kind: "role", role: "orchestrator" }, kind: "status" });
  await two.agent.sendPeerMessage({ ...words, subject: "All", to: { kind: "crew" }, kind: "constraint" });
  // The orchestrator gets both, the one for its role and the one for the crew. Worker one gets
  // only the latter, and worker two, who wrote them, is not among the readers of its own.
  expect([await subjects(orchestrator), await subjects(one.agent)]).toEqual([["Careful", "All"], ["All"]]);

  const toChannel = { ...words, to: { kind: "channel", channel: "api" }, kind: "status" } as const;
  // Nobody has opened the channel yet, so the address is refused.
  await expect(one.agent.sendPeerMessage(toChannel)).rejects.toMatchObject({ status: 404 });
  // "API" and "api" lead to the same channel, and opening it also makes each worker a member.
  const [channel, joined] = [await one.agent.openPeerChannel("API"), await two.agent.openPeerChannel("api")];
  expect(joined).toEqual(channel);
  // Both workers are members, but a sender never counts as its own recipient, which leaves 1.
  expect(await one.agent.sendPeerMessage(toChannel)).toMatchObject({ recipients: 1 });
  // The orchestrator never joined the channel, so it finds nothing, though the message is of its
  // own mission.
  expect([await subjects(orchestrator), await subjects(two.agent)]).toEqual([[], ["Careful"]]);
});

it("lets one agent edit a place at a time", async () => {
  expect(await one.agent.claimCoordinates(["src/parser.ts"], "edit")).toMatchObject({
    granted: [{ coordinate: "src/parser.ts", coordinateKind: "path", jobId: one.id }],
    conflicts: [],
  });
  // A part of a file collides with a claim on the whole file. The other coordinate is granted all
  // the same: one conflict doesn't hold up the rest of the request.
  const wanted = await two.agent.claimCoordinates(["src/parser.ts#parse", "src/main.ts"], "edit");
  expect(wanted).toMatchObject({
    granted: [{ coordinate: "src/main.ts" }],
    conflicts: [{ heldByJobId: one.id, heldByName: "Codex 1", requestedCoordinate: "src/parser.ts#parse" }],
  });
  // Reviewing doesn't collide with the other worker's edit. This is the second claim of worker
  // two, which makes the claimedPaths of 2 below.
  expect((await two.agent.claimCoordinates(["src/parser.ts"], "review")).conflicts).toEqual([]);
  const snapshot = await work.brain.operator.getCoordination({ chatId: work.chatId, missionId: turnId });
  expect(snapshot.openConflicts).toMatchObject([{ heldByJobId: one.id }]);
  expect(snapshot.participants.find(({ jobId }) => jobId === two.id)).toMatchObject({
    claimedPaths: 2,
    role: "implementer",
  });

  const live = await work.brain.operator.getLiveAgents(work.chatId);
  expect(live.rows.find(({ jobId }) => jobId === two.id)).toMatchObject({
    presence: "active",
    blockers: [{ kind: "claim_conflict" }],
  });
  const waiting = two.agent.waitForPeer({ kind: "peer_state", jobId: one.id, states: ["done"] }, { waitMs: 5000 });
  // Ending worker one does two things here: it meets the wait for "done", and it frees the file,
  // so the part refused before is granted on the next try.
  await work.finish(one.id);
  expect(await waiting).toBe(true);
  expect((await two.agent.claimCoordinates(["src/parser.ts#parse"], "edit")).conflicts).toEqual([]);
  // The three are src/main.ts, the review of src/parser.ts and the edit of src/parser.ts#parse.
  expect(await two.agent.releaseCoordinates()).toBe(3);
});

it("keeps a finding for the crew and for later", async () => {
  const coordinates = ["src/parser.ts#parse"];
  const finding = { ...words, text: "Tokens are cached.", kind: "constraint" as const, coordinates };
  const { noteId, messageId } = await two.agent.publishFinding(finding);
  const { operator } = work.brain;
  const { taskId } = await operator.getDispatchJob(two.id);
  // The one coordinate given is found again both as a symbol and as its file, the module.
  expect(await operator.recallRelatedToTask(taskId)).toMatchObject([
    { id: noteId, createdBy: "codex", modules: ["src/parser.ts"], symbols: ["src/parser.ts#parse"] },
  ]);
  // The list is newest first, so the message about the finding, the last one sent, is at index 0.
  expect((await operator.listPeerMessages({ chatId: work.chatId, missionId: turnId }))[0]).toMatchObject({
    id: messageId,
    memoryNoteId: noteId,
  });
});

it("keeps agents from those of another chat", async () => {
  const { operator, store, workspace } = work.brain;
  const other = await operator.createChat({ workspacePath: workspace });
  // The job and the handoff are put straight into the store, so the other chat needs no turn of
  // its own.
  const { jobId, token } = seedJob(store, { chatId: other.id });
  const handoff = { id: "h1", task_id: other.id, job_id: jobId, title: "", body: "", packet: "{}", at: store.now() };
  store.insert("handoffs", handoff);
  // Kept as functions, so that each call starts only when the loop awaits it and no rejection is
  // left unhandled meanwhile.
  const reaches = [
    () => two.agent.sendPeerMessage({ ...words, to: { kind: "job", jobId }, kind: "status" }),
    () => two.agent.waitForPeer({ kind: "peer_state", jobId, states: ["working"] }),
    () => two.agent.readHandoff("h1"),
    () => orchestrator.enqueueDispatch({ vendor: "codex", brief: "GOAL: read it", citedHandoffId: "h1" }),
  ];
  for (const reach of reaches) {
    await expect(reach()).rejects.toMatchObject({ code: expect.stringMatching(/not_found|partition/) });
  }
  // The refused message must not have been stored either.
  expect(await subjects(work.brain.clientOf(token))).toEqual([]);
});

it.each([
  ["src", "src/a.ts", true],
  ["src/a.ts", "src/a.ts#x", true],
  ["src/a.ts#x", "src/a.ts#y", false],
  ["src/a", "src/ab", false],
  ["api:users", "api:users", true],
  ["api:users", "table:users", false],
])("sees whether %s and %s are the same place", (a, b, same) => {
  // Checked both ways round, since the answer mustn't depend on who claimed first. The pair
  // "src/a" and "src/ab" shows that a shared beginning isn't enough: the shorter path has to be a
  // whole folder or file of the longer.
  expect([overlap(a, b), overlap(b, a)]).toEqual([same, same]);
});
