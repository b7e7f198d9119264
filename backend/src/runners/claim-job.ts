/*
 * Gives a runner its next job, together with what it needs to run it. claimJob first looks for a
 * job that this host was given but doesn't know of; failing that, nextJob picks a queued one and
 * start marks it as running. Both ways end in assign, which gathers the profile, harness, loop,
 * session, handoff and conversation and issues a new token. Choosing and starting are separate
 * statements, so the caller has to run claimJob within one store.write.
 */
import { randomBytes } from "node:crypto";
import { goalOf } from "@zova/contracts/jobs/goal-of";
import type { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import type { HandoffRecord } from "@zova/contracts/work/handoff-record";
import { readConversation } from "../chats/conversation.ts";
import { digestOf } from "../digest-of.ts";
import { recordEvent } from "../events/events.ts";
import { needsSeat } from "../jobs/dispatch-rules.ts";
import { getHarness } from "../jobs/harnesses.ts";
import { deadlineOf, getJob } from "../jobs/jobs.ts";
import { loopConfigOf } from "../jobs/loop-runs.ts";
import type { Store } from "../storage/store.ts";
import { findHandoff } from "../tasks/handoffs.ts";
import { getLaneProfile } from "../vendors/lane-profiles.ts";

interface Claim {
  vendors: readonly VendorId[];
  running: readonly string[];
}

interface Candidate {
  id: string;
  seatId: string | null;
  maxWallMs: number;
}

/** Hands a job to the host's runner. A job that the runner was given but never heard of comes first. */
export function claimJob(store: Store, host: string, { vendors, running }: Claim): JobAssignment | null {
  // The runner must name the jobs it already has. If a and b are both running here without a
  // launch time and it names only a, it gets b. The list is bound as JSON because a single
  // parameter can't stand for several values.
  const unheard = store.get<{ id: string }>(
    `SELECT id FROM dispatch_jobs WHERE status = 'running' AND runner_host = @host
       AND launched_at IS NULL AND id NOT IN (SELECT value FROM json_each(@running)) ORDER BY id LIMIT 1`,
    { host, running: JSON.stringify(running) },
  );
  // The job isn't started again, so its start time, seat and deadline stay as they were.
  if (unheard) return assign(store, unheard.id);
  const next = nextJob(store, vendors);
  if (!next) return null;
  start(store, next, host);
  return assign(store, next.id);
}

/**
 * The oldest that a vendor of this runner can take up; a worker needs a free seat of the fleet.
 * The status is asked for twice, since the index of active jobs serves only who asks in its own words.
 */
function nextJob(store: Store, vendors: readonly VendorId[]): Candidate | undefined {
  // Vendors whose jobs need a seat when no capability mode is given. Jobs of other vendors pass
  // the query even when no seat was joined.
  const seated = VendorId.options.filter((vendor) => needsSeat(vendor, null));
  // The join gives a job one row for each free seat of its vendor, or a single row without a seat.
  // A job that names an agent matches that seat only, and an orchestrator matches none. With seats
  // 1 and 2 free, the lower ordinal wins; with no seat free, a worker that needs one is passed
  // over and a later job can go ahead.
  return store.get<Candidate>(
    `SELECT job.id, seat.id AS seatId, job.max_wall_ms AS maxWallMs FROM dispatch_jobs AS job
     LEFT JOIN fleet_agents AS seat ON seat.vendor = job.vendor AND seat.retired_at IS NULL
       AND coalesce(job.capability_mode, '') <> 'orchestrator' AND coalesce(job.agent_id, seat.id) = seat.id
       AND NOT EXISTS (SELECT 1 FROM dispatch_jobs WHERE agent_id = seat.id AND status = 'running')
     WHERE job.status IN ('queued', 'running') AND job.status = 'queued'
       AND job.vendor IN (SELECT value FROM json_each(@vendors))
       AND (seat.id IS NOT NULL OR job.capability_mode = 'orchestrator'
            OR job.vendor NOT IN (SELECT value FROM json_each(@seated)))
     ORDER BY job.id, seat.ordinal LIMIT 1`,
    { vendors: JSON.stringify(vendors), seated: JSON.stringify(seated) },
  );
}

/**
 * Takes the seat by writing it to agent_id: from then on nextJob sees a running job on that seat
 * and treats it as busy. An orchestrator has no seat and gets null. The deadline is reckoned from
 * this moment, so time spent in the queue doesn't count.
 */
function start(store: Store, { id, seatId, maxWallMs }: Candidate, host: string): void {
  store.run(
    `UPDATE dispatch_jobs SET status = 'running', runner_host = @host, agent_id = @seatId, started_at = @now,
       deadline_at = @deadline WHERE id = @id`,
    { id, host, seatId, now: store.now(), deadline: store.now(maxWallMs) },
  );
  const job = getJob(store, id);
  recordEvent(store, {
    kind: "task.started",
    laneId: job.vendor,
    message: goalOf(job.brief),
    taskId: job.taskId,
    chatId: job.chatId,
    jobId: id,
  });
}

function assign(store: Store, jobId: string): JobAssignment {
  const job = getJob(store, jobId);
  // Only an orchestrator within a chat gets the conversation; other jobs get an empty list. The
  // check also covers the cast of chatId below.
  const isTurn = job.capabilityMode === "orchestrator" && job.chatId !== null;
  return {
    job,
    token: newToken(store, jobId),
    deadlineAt: deadlineOf(store, jobId),
    profile: getLaneProfile(store, job.vendor).profile,
    harness: job.harnessKey === null ? null : getHarness(job.harnessKey),
    loop: loopConfigOf(store, jobId),
    resumeSessionId: sessionToResume(store, jobId),
    handoff: citedHandoff(store, jobId),
    conversation: isTurn ? readConversation(store, job.chatId as string, jobId) : [],
  };
}

/**
 * A session is resumed only from a job of the same vendor. The result is null if the job resumes
 * none, if the vendors differ, or if the earlier job recorded no session.
 */
function sessionToResume(store: Store, jobId: string): string | null {
  const before = store.get<{ sessionId: string | null }>(
    `SELECT before.vendor_session_id AS sessionId FROM dispatch_jobs AS job
     JOIN dispatch_jobs AS before ON before.id = job.resume_of_job_id AND before.vendor = job.vendor WHERE job.id = ?`,
    [jobId],
  );
  return before?.sessionId ?? null;
}

function citedHandoff(store: Store, jobId: string): HandoffRecord | null {
  const sql = "SELECT cited_handoff_id AS id FROM dispatch_jobs WHERE id = ? AND cited_handoff_id IS NOT NULL";
  const cited = store.get<{ id: string }>(sql, [jobId]);
  // Turns both a job without a citation and a handoff that isn't found into null, so neither stops
  // the assignment.
  return (cited && findHandoff(store, cited.id)) ?? null;
}

/** Only its digest is kept: a job that is handed out again gets another one. */
function newToken(store: Store, jobId: string): string {
  const token = randomBytes(32).toString("hex");
  // The old row goes first, so a job has one token at a time and the one from an earlier
  // assignment no longer has a digest here.
  store.run("DELETE FROM job_tokens WHERE job_id = ?", [jobId]);
  store.insert("job_tokens", { digest: digestOf(token), job_id: jobId, created_at: store.now() });
  return token;
}
