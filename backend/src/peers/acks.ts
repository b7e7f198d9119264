/*
 * Records a crew member's answer to a message and returns the answer that is stored, with a flag
 * that tells whether this member had answered before.
 */
import type { PeerAck, PeerAckReply } from "@zova/contracts/peer/message";
import type { Store } from "../storage/store.ts";
import type { CrewMember } from "./crew-member.ts";

/** The first answer to a message stays. */
export function ackMessage(
  store: Store,
  member: CrewMember,
  messageId: string,
  outcome: PeerAck["outcome"],
): PeerAckReply {
  // Counts 0 when this member's answer is already there.
  const isNew = store.run("INSERT OR IGNORE INTO peer_acks VALUES (?, ?, ?, ?, ?)", [
    messageId,
    member.id,
    store.newId(),
    outcome,
    store.now(),
  ]);
  // Read back, because on a repeat the stored outcome may differ from the one just given.
  const ack = store.get<Pick<PeerAck, "id" | "outcome" | "ackedAt">>(
    "SELECT id, outcome, at AS ackedAt FROM peer_acks WHERE message_id = ? AND job_id = ?",
    [messageId, member.id],
  );
  return {
    ack: { version: 1, messageId, chatId: member.chatId, jobId: member.id, ...(ack as NonNullable<typeof ack>) },
    duplicate: isNew === 0,
  };
}
