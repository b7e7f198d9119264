/*
 * Presents dispatch jobs as managed sessions: as a list, as a judgement on whether one can be
 * resumed, and as pages of events. Each answer is worked out at the time of the call from the job,
 * its chunks and the state of the runner, and nothing is written here. The job's id is also the
 * session's id and the run id of its chunks, and a chunk's seq is the cursor of its event.
 * Lifecycle and verdict both look at the job's end first, so they agree on when a session is over.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type {
  ManagedSession,
  SessionEvent,
  SessionFeed,
  SessionRecovery,
} from "@zova/contracts/session/managed-session";
import { getJob, listJobs } from "../jobs/jobs.ts";
import { getRunner } from "../runners/runner-hosts.ts";
import type { Store } from "../storage/store.ts";
import { readChunks } from "../streams/streams.ts";

// A job's session has no rows of its own: the job and its stream say all there is to know of it.

const MOST_SESSIONS = 200;
/**
 * Counted as JavaScript counts string length. A longer text is cut in the feed, and the page's
 * truncated flag tells of it.
 */
const TEXT_LENGTH = 4000;
/** A job's agent is started once; who goes on with its session does so in another job. */
const GENERATION = 1;

export function listSessions(store: Store, query: { chatId?: string | undefined; taskId?: string | undefined }) {
  // The limit is given to listJobs and the filter comes after it, so jobs that haven't started
  // take places too and the answer can be shorter than the limit.
  return listJobs(store, { ...query, latest: true, limit: MOST_SESSIONS })
    .filter((job) => job.startedAt !== null)
    .map(sessionOf);
}

function sessionOf({ id, taskId, vendor, endedAt, lastProgressAt }: DispatchJob): ManagedSession {
  // The end outranks progress: a job that ended without ever reporting any is "ended", not
  // "starting".
  const lifecycle = endedAt !== null ? "ended" : lastProgressAt === null ? "starting" : "running";
  return { id, jobId: id, taskId, vendor, lifecycle, owner: "zova" };
}

type Verdict = SessionRecovery["classification"]["verdict"];

/**
 * Keyed by the contract's own verdicts, so a new one doesn't compile until it has a text here.
 */
const details: Record<Verdict, string> = {
  live: "The runner drives this session.",
  unsupervised: "No runner has been heard of: the session may have stopped.",
  ended: "The session has ended.",
};

function verdictOf(store: Store, { endedAt }: DispatchJob): Verdict {
  if (endedAt !== null) return "ended";
  // The runner is looked up for the store and not for this job: while it is live, every job
  // without an end counts as live.
  return getRunner(store).live ? "live" : "unsupervised";
}

export function recoveryOf(store: Store, sessionId: string): SessionRecovery {
  const job = getJob(store, sessionId);
  const verdict = verdictOf(store, job);
  // Whether a session can be resumed depends only on a stored vendor session id, so a running one
  // can read "available" too. An unsupervised job still has its turn in flight, since no end has
  // been recorded for it.
  return {
    classification: {
      verdict,
      supervision: verdict === "live" ? "runner" : "none",
      resume: job.vendorSessionId === null ? "unavailable" : "available",
      detail: details[verdict],
      generation: GENERATION,
      eventWatermark: lastCursor(store, sessionId),
      requiresHumanGate: job.waitingApproval,
      turnInFlight: verdict !== "ended",
    },
    owner: "zova",
  };
}

export function readFeed(store: Store, sessionId: string, afterCursor: number, limit: number): SessionFeed {
  const job = getJob(store, sessionId);
  const { lifecycle, owner } = sessionOf(job);
  const chunks = readChunks(store, { runId: sessionId, afterSeq: afterCursor, limit, latest: false });
  const watermark = lastCursor(store, sessionId);
  // An empty page gives the caller's own cursor back, so a reader who asks again stays in place.
  // With chunks 1 to 3 and a limit of 2, the first page ends at 2 and has more, as 2 < 3; the next
  // ends at 3 and has none.
  const nextCursor = chunks.at(-1)?.seq ?? afterCursor;
  const events = chunks.map(
    ({ seq, kind, content, timestamp = "" }): SessionEvent => ({
      cursor: seq,
      sourceEventId: `${sessionId}:${seq}`,
      kind,
      text: content.slice(0, TEXT_LENGTH),
      at: timestamp,
    }),
  );
  return {
    page: {
      snapshot: {
        session: { jobId: sessionId, zovaSessionId: sessionId, generation: GENERATION },
        lifecycle,
        owner,
        health: verdictOf(store, job),
        watermark,
      },
      events,
      nextCursor,
      hasMore: nextCursor < watermark,
    },
    truncated: chunks.some(({ content }) => content.length > TEXT_LENGTH),
  };
}

/**
 * Gives 0 for a job without chunks, the same cursor from which a reader starts before the first
 * event.
 */
function lastCursor(store: Store, sessionId: string): number {
  return readChunks(store, { runId: sessionId, afterSeq: 0, limit: 1, latest: true })[0]?.seq ?? 0;
}
