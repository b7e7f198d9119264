/*
 * Stores what a job leaves for its successor and reads it back as records. A packet is cleaned,
 * kept whole as JSON beside a readable title and body, and reported as an event. Whether it was
 * taken isn't stored but worked out at each read from the jobs that cite it.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { HandoffPacket } from "@zova/contracts/work/handoff";
import type { HandoffRecord } from "@zova/contracts/work/handoff-record";
import { recordEvent } from "../events/events.ts";
import type { Store } from "../storage/store.ts";
import { withoutSecrets } from "../storage/without-secrets.ts";

interface HandoffRow extends Omit<HandoffRecord, "status" | "fromLane" | "toLane"> {
  from: string;
  to: string | null;
}

/**
 * "to" is the vendor of the citing job with the lowest id, or null while no job cites the handoff.
 */
const select = `SELECT handoff.id, title AS packetTitle, body AS packetBody, packet AS packetJson, at AS createdAt,
    job.vendor AS "from", (SELECT vendor FROM dispatch_jobs WHERE cited_handoff_id = handoff.id ORDER BY id LIMIT 1) AS "to"
  FROM handoffs AS handoff JOIN dispatch_jobs AS job ON job.id = job_id`;

/** Oldest first. */
export function listHandoffs(store: Store, taskId: string): HandoffRecord[] {
  // Sorting by id gives the oldest first only as long as new ids sort after earlier ones.
  return store.all<HandoffRow>(`${select} WHERE handoff.task_id = ? ORDER BY handoff.id`, [taskId]).map(handoffOf);
}

export function findHandoff(store: Store, handoffId: string): HandoffRecord | undefined {
  const row = store.get<HandoffRow>(`${select} WHERE handoff.id = ?`, [handoffId]);
  return row && handoffOf(row);
}

/**
 * An open handoff has no toLane key at all, rather than one that is null.
 */
function handoffOf({ from, to, ...row }: HandoffRow): HandoffRecord {
  return {
    ...row,
    status: to === null ? "open" : "taken",
    fromLane: { key: from },
    ...(to !== null && { toLane: { key: to } }),
  };
}

export function fileHandoff(store: Store, job: DispatchJob, packet: HandoffPacket): string {
  const id = store.newId();
  // Must come first: title, body, stored packet and event message are all built from the cleaned
  // copy.
  const clean = withoutSecrets(packet);
  // A goal of "Fix the parser\nand its tests" gives "Fix the parser". Trimming first keeps a
  // leading blank line from becoming the title.
  const title = clean.taskGoal.trim().split("\n", 1)[0]?.slice(0, 200) ?? "";
  store.insert("handoffs", {
    id,
    task_id: job.taskId,
    job_id: job.id,
    title,
    body: `${clean.whatChanged}\n\nFailed: ${clean.whatFailed}\n\nNext: ${clean.nextLaneRequest}`,
    packet: JSON.stringify(clean),
    at: store.now(),
  });
  recordEvent(store, {
    kind: "handoff.created",
    laneId: job.vendor,
    message: title,
    taskId: job.taskId,
    chatId: job.chatId,
    jobId: job.id,
    metadata: { handoffId: id },
  });
  return id;
}
