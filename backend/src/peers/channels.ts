/*
 * Opens named channels in a chat and lists them. Opening one finds it by its exact name or creates
 * it, then makes the caller a member.
 */
import type { PeerChannel } from "@zova/contracts/peer/message";
import { refuse } from "../http/refusal.ts";
import { getJob } from "../jobs/jobs.ts";
import type { Store } from "../storage/store.ts";
import { type CrewMember, roleOf } from "./crew-member.ts";

const MOST_CHANNELS = 32;

export function openChannel(store: Store, member: CrewMember, name: string): PeerChannel {
  const channels = listChannels(store, member.chatId);
  // The number of channels only matters for a new name: a chat with 32 channels still lets agents
  // join those it has. With 31 present, one more can be added.
  const channel = channels.find((one) => one.name === name) ?? addChannel(store, member, name, channels.length);
  // Whoever created the channel joins here too; joining again changes nothing.
  store.run("INSERT OR IGNORE INTO peer_channel_members VALUES (?, ?)", [channel.id, member.id]);
  return channel;
}

function addChannel(store: Store, { id, chatId, rootJobId }: CrewMember, name: string, present: number): PeerChannel {
  if (present >= MOST_CHANNELS) refuse(409, "peer.channels_full", `A chat has at most ${MOST_CHANNELS} channels.`);
  const row = {
    id: store.newId(),
    chat_id: chatId,
    mission_id: rootJobId,
    name,
    created_by_job_id: id,
    at: store.now(),
  };
  store.insert("peer_channels", row);
  // Takes the last row by id as the new one, which needs ids that sort in order of creation.
  return listChannels(store, chatId).at(-1) as PeerChannel;
}

export function listChannels(store: Store, chatId: string): PeerChannel[] {
  const rows = store.all<Omit<PeerChannel, "version" | "createdByRole">>(
    `SELECT id, chat_id AS chatId, mission_id AS missionId, name, created_by_job_id AS createdByJobId, at AS createdAt
     FROM peer_channels WHERE chat_id = ? ORDER BY id`,
    [chatId],
  );
  return rows.map((row) => ({ version: 1, ...row, createdByRole: roleOf(getJob(store, row.createdByJobId)) }));
}
