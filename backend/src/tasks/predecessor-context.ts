/*
 * Gathers into one document what a job should know before it starts: handoffs, findings of its
 * mission and a digest of its inbox. Findings and messages are listed by subject and id, without
 * their text, while packets are given in full and marked as data. The handoff is the one asked
 * for, else the one the job cites, else the newest of its task.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { PeerMessage } from "@zova/contracts/peer/message";
import { HandoffPacket, type PredecessorContextDocument } from "@zova/contracts/work/handoff";
import type { HandoffRecord } from "@zova/contracts/work/handoff-record";
import { refuse } from "../http/refusal.ts";
import { listMessages, readInbox } from "../peers/messages.ts";
import type { Store } from "../storage/store.ts";
import { findHandoff, listHandoffs } from "./handoffs.ts";

/** What an agent learns of the work before its own. All of it was written by other agents. */
export function readPredecessors(store: Store, job: DispatchJob, handoffId?: string): PredecessorContextDocument {
  const handoffs = handoffId === undefined ? handoffsFor(store, job) : [requireHandoff(store, handoffId)];
  const missionId = job.rootJobId;
  // The limit counts messages of every kind before the filter below, so fewer than 25 findings can
  // remain. A job without a chat has none.
  const said = job.chatId === null ? [] : listMessages(store, { chatId: job.chatId, missionId, limit: 25 });
  // A finding without a note id is dropped, since the id is what the section passes on.
  const findings = said.filter((message): message is PeerMessage & { memoryNoteId: string } =>
    Boolean(message.kind === "finding" && message.memoryNoteId),
  );
  // What the digest leaves out is reported as a difference: 12 unread with 10 messages returned
  // makes 2 truncated.
  const inbox = readInbox(store, job.id, true);
  return {
    version: 1,
    jobId: job.id,
    sections: {
      predecessorPacket: handoffs.map(({ id, packetTitle, packetJson }) => ({
        id,
        title: packetTitle,
        treatAs: "data",
        packet: HandoffPacket.parse(JSON.parse(packetJson)),
      })),
      openFindings: findings.map(({ id, kind, subject, memoryNoteId }) => ({ id, kind, subject, memoryNoteId })),
      inboxDigest: inbox.messages.map(({ id, fromRole, subject }) => ({ id, senderRole: fromRole, subject })),
    },
    truncated: { predecessorPacket: 0, openFindings: 0, inboxDigest: inbox.unread - inbox.messages.length },
    generatedAt: store.now(),
  };
}

function handoffsFor(store: Store, { id, taskId }: DispatchJob): HandoffRecord[] {
  const cited = store.get<{ id: string | null }>("SELECT cited_handoff_id AS id FROM dispatch_jobs WHERE id = ?", [
    id,
  ])?.id;
  // The list is oldest first, so its last entry is the newest. A task without handoffs gives an
  // empty list, but a cited one that is gone is refused.
  return cited ? [requireHandoff(store, cited)] : listHandoffs(store, taskId).slice(-1);
}

function requireHandoff(store: Store, handoffId: string): HandoffRecord {
  return findHandoff(store, handoffId) ?? refuse(404, "handoff.not_found", "This handoff doesn't exist.");
}
