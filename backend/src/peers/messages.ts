/*
 * Sends messages between the agents of a chat and works out who finds which in its inbox. A
 * message is stored once, as one row with its full JSON record, and not copied per reader. Who it
 * reaches is decided on reading, by one SQL condition that the inbox, the unread counts and the
 * recipient count share. What an agent has read is kept apart in peer_reads, so one reader never
 * uses up a message for another.
 */
import type { PeerInboxPage, PeerMessage, PeerMessageSend } from "@zova/contracts/peer/message";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { withoutSecrets } from "../storage/without-secrets.ts";
import { type CrewMember, nameOf, roleOf } from "./crew-member.ts";

const MOST_IN_A_MINUTE = 60;
const PAGE = 25;

/** Announced with every message of the chat's agents. */
export function peersTopic(chatId: string): string {
  return `peers of ${chatId}`;
}

export function sendMessage(
  store: Store,
  from: CrewMember,
  { ttlMs, ...send }: PeerMessageSend,
  memoryNoteId?: string,
): { message: PeerMessage; recipients: number } {
  // Both checks come before anything is built or stored, so a refused message leaves no row and
  // doesn't count towards the limit per minute.
  requireReachable(store, from, send.to);
  requireUnhurried(store, from);
  const fromName = nameOf(store, from);
  const message: PeerMessage = {
    version: 1,
    id: store.newId(),
    chatId: from.chatId,
    missionId: from.rootJobId,
    fromJobId: from.id,
    fromRole: roleOf(from),
    fromVendor: from.vendor,
    ...(fromName !== undefined && { fromName }),
    ...withoutSecrets(send),
    bodyTruncated: false,
    originClass: "crew",
    createdAt: store.now(),
    ...(ttlMs !== undefined && { expiresAt: store.now(ttlMs) }),
    ...(memoryNoteId !== undefined && { memoryNoteId }),
  };
  // The columns repeat the parts of the record that queries filter on. The record itself is what
  // readers get back, so the two have to agree.
  store.insert("peer_messages", {
    id: message.id,
    chat_id: from.chatId,
    mission_id: from.rootJobId,
    from_job_id: from.id,
    to_kind: send.to.kind,
    to_value: addressee(send.to),
    kind: send.kind,
    record: JSON.stringify(message),
    at: message.createdAt,
    expires_at: message.expiresAt ?? null,
  });
  // Announced only after the insert, so that a waiter that looks again finds the row.
  store.announce(peersTopic(from.chatId));
  return { message, recipients: countRecipients(store, message) };
}

/**
 * Gives null for the kinds that name nobody in particular, such as the whole crew; those are
 * matched by to_kind alone.
 */
function addressee(to: PeerMessageSend["to"]): string | null {
  if (to.kind === "job") return to.jobId;
  if (to.kind === "role") return to.role;
  return to.kind === "channel" ? to.channel : null;
}

/**
 * Only jobs and channels are looked up, and only within the member's own chat: a job of another
 * chat is refused just like one that doesn't exist. Roles and the crew pass even if nobody would
 * get the message now, which then shows as 0 recipients.
 */
export function requireReachable(store: Store, { chatId }: CrewMember, to: PeerMessageSend["to"]): void {
  if (to.kind === "external") refuse(409, "peer.external", "No agent from outside is connected to this chat.");
  const known =
    to.kind === "job"
      ? store.get("SELECT 1 FROM dispatch_jobs WHERE id = ? AND chat_id = ?", [to.jobId, chatId])
      : to.kind !== "channel" ||
        store.get("SELECT 1 FROM peer_channels WHERE name = ? AND chat_id = ?", [to.channel, chatId]);
  if (!known) refuse(404, "peer.not_found", "Nobody in this chat has that address.");
}

/**
 * Counts over a sliding minute, not a calendar one: with 60 messages in the last 60 seconds the
 * next is refused, until the oldest of them is a minute old.
 */
function requireUnhurried(store: Store, { id, chatId }: CrewMember): void {
  const sql = "SELECT count(*) AS count FROM peer_messages WHERE chat_id = ? AND from_job_id = ? AND at > ?";
  const sent = store.get<{ count: number }>(sql, [chatId, id, store.now(-60_000)]);
  if ((sent?.count ?? 0) >= MOST_IN_A_MINUTE) {
    refuse(429, "peer.too_many", "These are too many messages: wait a minute.", { retryable: true });
  }
}

/** Which messages of the chat an agent finds in its inbox: its own mission's, and what was written since it is there. */
const addressed = `message.chat_id = reader.chat_id AND message.from_job_id <> reader.id
  AND (message.expires_at IS NULL OR message.expires_at > @now)
  AND (message.to_value = reader.id OR (
    (message.mission_id = reader.root_job_id OR message.id > reader.id) AND (
      message.to_kind IN ('crew', 'broadcast')
      OR (message.to_kind = 'role' AND message.to_value = CASE
        WHEN reader.capability_mode IN ('orchestrator', 'attached-coordinator') THEN 'orchestrator'
        ELSE coalesce(reader.role, 'implementer') END)
      OR (message.to_kind = 'channel' AND EXISTS (
        SELECT 1 FROM peer_channels JOIN peer_channel_members ON channel_id = peer_channels.id
        WHERE peer_channels.chat_id = reader.chat_id AND name = message.to_value AND job_id = reader.id)))))`;
const unread = `FROM dispatch_jobs AS reader JOIN peer_messages AS message ON ${addressed}
  WHERE reader.id = @jobId AND NOT EXISTS (
    SELECT 1 FROM peer_reads WHERE message_id = message.id AND job_id = reader.id)`;

/**
 * Runs after the insert, since it joins the stored row. Only running jobs count, so a queued job
 * of the same mission may still find the message later without being counted here.
 */
function countRecipients(store: Store, { id, chatId }: PeerMessage): number {
  const found = store.get<{ count: number }>(
    `SELECT count(*) AS count FROM dispatch_jobs AS reader JOIN peer_messages AS message ON ${addressed}
     WHERE message.id = @id AND reader.chat_id = @chatId AND reader.status = 'running'`,
    { id, chatId, now: store.now() },
  );
  return found?.count ?? 0;
}

export function countUnread(store: Store, jobId: string): number {
  const found = store.get<{ count: number }>(`SELECT count(*) AS count ${unread}`, { jobId, now: store.now() });
  return found?.count ?? 0;
}

export function hasUnread(store: Store, jobId: string, kind: PeerMessage["kind"]): boolean {
  const values = { jobId, kind, now: store.now() };
  return store.get(`SELECT 1 ${unread} AND message.kind = @kind LIMIT 1`, values) !== undefined;
}

/**
 * Gives the oldest messages first and marks only those on the page as read, unless it is a peek.
 * With 30 unread, the first call returns 25 with unread 30 and truncated true, the next one 5 with
 * unread 5.
 */
export function readInbox(store: Store, jobId: string, peek: boolean): PeerInboxPage {
  // Counted before the page is marked as read, so the number includes the messages returned with
  // it.
  const count = countUnread(store, jobId);
  const rows = store.all<{ record: string }>(`SELECT record ${unread} ORDER BY message.id LIMIT ${PAGE}`, {
    jobId,
    now: store.now(),
  });
  const messages = rows.map(({ record }): PeerMessage => JSON.parse(record));
  if (!peek) {
    for (const { id } of messages) store.insert("peer_reads", { message_id: id, job_id: jobId, at: store.now() });
  }
  return { messages, unread: count, truncated: count > messages.length, ...(peek && { peek }) };
}

/**
 * Looks at the mission as a whole, not for one reader: newest first, with expired messages too,
 * and nothing is marked as read.
 */
export function listMessages(
  store: Store,
  { chatId, missionId, limit }: { chatId: string; missionId: string; limit: number },
): PeerMessage[] {
  const rows = store.all<{ record: string }>(
    "SELECT record FROM peer_messages WHERE chat_id = ? AND mission_id = ? ORDER BY id DESC LIMIT ?",
    [chatId, missionId, limit],
  );
  return rows.map(({ record }) => JSON.parse(record));
}

export function countMessages(store: Store, chatId: string, missionId: string): number {
  const sql = "SELECT count(*) AS count FROM peer_messages WHERE chat_id = ? AND mission_id = ?";
  return store.get<{ count: number }>(sql, [chatId, missionId])?.count ?? 0;
}
