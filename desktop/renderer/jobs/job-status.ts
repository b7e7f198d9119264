/*
 * Reduces what is known of a chat, a mission or a job to one status, with the glyph, word and
 * class name to show it. There are two ways in: deriveJobStatus weighs the counts of a row, and
 * jobStatusFromJobState translates one job's recorded state. Statuses are then combined by their
 * rank in the table. deriveJobStatus holds the same order as a chain of ifs, so a change of rank
 * has to be made in both places.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { countOf } from "../count-of.ts";

/** What a chat, a mission or a job needs of the operator, the most pressing first. */
const JOB_STATUSES = {
  "awaiting-approval": { rank: 5, glyph: "▲", word: "Needs you", className: "blocked" },
  failed: { rank: 4, glyph: "✕", word: "Failed", className: "failed" },
  working: { rank: 3, glyph: "●", word: "Working", className: "working" },
  "done-unseen": { rank: 2, glyph: "◆", word: "Done", className: "done" },
  idle: { rank: 1, glyph: "○", word: "Idle", className: "idle" },
  unknown: { rank: 0, glyph: "?", word: "Unknown", className: "unknown" },
} as const;

export type JobStatus = keyof typeof JOB_STATUSES;

export interface JobStatusPaint {
  glyph: string;
  word: string;
  className: string;
}

/** Counts of what belongs to a row; a missing one is 0. */
export interface JobStatusFacts {
  parked?: { reason: string };
  blockedApprovals?: number;
  openQuestions?: number;
  failedJobs?: number;
  /** Queued ones too. */
  runningJobs?: number;
  doneUnseen?: number;
  stoppedJobs?: number;
  waitingInput?: boolean;
  /** False when the state couldn't be read. */
  known?: boolean;
}

export interface SessionStatus extends JobStatusPaint {
  state: JobStatus;
  detail: string | null;
}

/** How an ended job reads. */
export const JOB_END_WORDS = {
  done: "Completed",
  failed: JOB_STATUSES.failed.word,
  interrupted: "Stopped",
  cancelled: "Stopped",
} as const;

export function paintJobStatus(status: JobStatus): JobStatusPaint {
  const { glyph, word, className } = JOB_STATUSES[status];
  return { glyph, word, className };
}

export function deriveJobStatus(facts: JobStatusFacts): JobStatus {
  // Missing counts and zeros are both falsy, so they fall through alike.
  if (facts.parked || facts.blockedApprovals || facts.openQuestions) return "awaiting-approval";
  if (facts.failedJobs) return "failed";
  if (facts.runningJobs) return "working";
  if (facts.doneUnseen) return "done-unseen";
  // An unreadable state counts just when no fact above has spoken, and a missing `known` is taken
  // as readable.
  return facts.known === false ? "unknown" : "idle";
}

/** The one short reason beside a status. */
export function describeJobStatusFacts(facts: JobStatusFacts): string | null {
  const { parked, blockedApprovals = 0, openQuestions = 0, failedJobs = 0, stoppedJobs = 0 } = facts;
  if (parked) return parked.reason;
  // Zero counts turn into false and are filtered out, so the separator stands only between real
  // entries: "2 gates · 1 question", or "1 question" alone.
  const waiting = [
    blockedApprovals > 0 && countOf(blockedApprovals, "gate"),
    openQuestions > 0 && countOf(openQuestions, "question"),
  ].filter(Boolean);
  if (waiting.length > 0) return waiting.join(" · ");
  if (failedJobs > 0) return `${failedJobs} failed`;
  // Stopped jobs have a reason but no status of their own; with nothing else to tell, the row
  // stays idle.
  if (stoppedJobs > 0) return `${countOf(stoppedJobs, "job")} stopped`;
  return facts.waitingInput ? "Waiting for input" : null;
}

export function sessionStatus(facts: JobStatusFacts): SessionStatus {
  const state = deriveJobStatus(facts);
  return { state, ...paintJobStatus(state), detail: describeJobStatusFacts(facts) };
}

/** `status` is a text, since older records know more words than today's. */
export function jobStatusFromJobState(status: string | undefined, seen = false): JobStatus {
  switch (status) {
    case "queued":
    case "running":
      return "working";
    case "done":
      return seen ? "idle" : "done-unseen";
    case "failed":
    case "interrupted":
      return "failed";
    // Cancelled jobs, a missing status and unfamiliar words end here, at rank 0, where they can't
    // outweigh another status in a roll-up.
    default:
      return "unknown";
  }
}

export function acknowledgedJobStatus(status: JobStatus, seen: boolean): JobStatus {
  // Having been seen settles a finished job alone; a failure or a waiting decision stays as it is.
  return seen && status === "done-unseen" ? "idle" : status;
}

export function highestJobStatus(a: JobStatus, b: JobStatus): JobStatus {
  return JOB_STATUSES[b].rank > JOB_STATUSES[a].rank ? b : a;
}

export function foldJobStatus(statuses: readonly JobStatus[]): JobStatus {
  // Starts from the lowest rank, so the first status above it takes over: idle and done-unseen
  // give done-unseen.
  return statuses.reduce(highestJobStatus, "unknown");
}

export function isActiveJob(job: Pick<DispatchJob, "status">): boolean {
  return job.status === "running" || job.status === "queued";
}
