/*
 * Puts together a snapshot of a mission from its jobs, the claims and the messages. It only reads,
 * and it limits the participants and conflicts so that the answer stays bounded.
 */
import type { CoordinationSnapshot } from "@zova/contracts/peer/coordination";
import { getJob } from "../jobs/jobs.ts";
import type { Store } from "../storage/store.ts";
import { listLiveClaims, listOpenConflicts } from "./claims.ts";
import { nameOf, roleOf } from "./crew-member.ts";
import { countMessages, countUnread } from "./messages.ts";

const MOST_PARTICIPANTS = 32;
const MOST_CONFLICTS = 64;

/** Who works on a mission, what they hold and whether they read each other. Those at work come first. */
export function getCoordination(store: Store, chatId: string, missionId: string): CoordinationSnapshot {
  // The NOT IN is 0 for queued and running jobs, which sorts them first. When there are more than
  // 32 jobs, the ended ones drop out before those at work.
  const jobs = store.all<{ id: string }>(
    `SELECT id FROM dispatch_jobs WHERE chat_id = ? AND root_job_id = ?
     ORDER BY status NOT IN ('queued', 'running'), id DESC LIMIT ${MOST_PARTICIPANTS}`,
    [chatId, missionId],
  );
  // Refused claims are left out, because claimedPaths counts what an agent holds, not what it
  // waits for.
  const claims = listLiveClaims(store, chatId).filter(({ refused }) => !refused);
  const participants = jobs.map(({ id }) => {
    const job = getJob(store, id);
    const name = nameOf(store, job);
    return {
      jobId: id,
      vendor: job.vendor,
      role: roleOf(job),
      ...(name !== undefined && { name }),
      status: job.status,
      claimedPaths: claims.filter(({ jobId }) => jobId === id).length,
      unreadMessages: countUnread(store, id),
    };
  });
  // The conflicts are those of the whole chat, so they may name jobs outside this mission.
  return {
    version: 1,
    chatId,
    missionId,
    participants,
    openConflicts: listOpenConflicts(store, chatId).slice(0, MOST_CONFLICTS),
    messageCount: countMessages(store, chatId, missionId),
  };
}
