/*
 * Derives from a job's facts and a given time how the job is doing, whether it needs attention,
 * and what would become of text typed for it. The checks run from certain to inferred: ended or
 * queued status first, then approvals, then the age of the last progress, and without progress the
 * time since the start. The first that applies wins, so their order is part of the result. The
 * input state is worked out separately from the same facts and may differ in kind from the
 * liveness state.
 */
import { withoutBudgetMarker } from "@zova/contracts/jobs/terminal-outcome";

/** What is known of a job; a caller leaves out what it can't tell. */
export interface JobFacts {
  status?: string;
  exitCode?: number | null;
  /** The start time where there is one, else the creation time. */
  createdAt?: string;
  lastProgressAt?: string | null;
  waitingApproval?: boolean;
  result?: string | null;
  /** An outside session attached as coordinator: only its progress tells how it is. */
  attachedSeat?: boolean;
  remainingBudgetMs?: number;
  idleAtPrompt?: boolean;
  inputState?: InputState;
}

type InputState = "terminal" | "unknown" | "blocked" | "working" | "waiting_input";

type LivenessState =
  | "queued"
  | "launching"
  | "stalled"
  | "waiting-approval"
  | "progressing"
  | "live"
  | "budget-low"
  | "done"
  | "needs-attention";

export interface Liveness {
  state: LivenessState;
  attention: boolean;
  reason?: string;
  lastProgressAgeMs?: number;
}

export interface CrewLiveness extends Liveness {
  inputState: InputState;
}

/**
 * The two warn limits and the budget limit already count when they are reached exactly; progress
 * that is exactly `staleProgressMs` old still counts as fresh.
 */
const LIMITS = {
  startupWarnMs: 45_000,
  startupWatchdogMs: 180_000,
  staleProgressMs: 15_000,
  idleWarnMs: 120_000,
  budgetLowMs: 60_000,
};
type LivenessLimits = typeof LIMITS;

const ENDED_BADLY = new Set(["failed", "interrupted", "cancelled"]);
const ENDED = new Set(["done", ...ENDED_BADLY]);

const LABELS: Record<LivenessState, string> = {
  queued: "Queued",
  launching: "Launching",
  stalled: "Stalled",
  "waiting-approval": "Awaiting approval",
  live: "Live",
  progressing: "Working",
  "budget-low": "Budget low",
  done: "Done",
  "needs-attention": "Needs attention",
};

export function crewLivenessLabel(state: LivenessState): string {
  return LABELS[state];
}

export function deriveCrewLiveness(job: JobFacts, now: number, limits: Partial<LivenessLimits> = {}): CrewLiveness {
  return { ...deriveLivenessState(job, now, limits), inputState: livenessInputState(job) };
}

export function deriveLivenessState(job: JobFacts, now: number, limits: Partial<LivenessLimits> = {}): Liveness {
  const limit = { ...LIMITS, ...limits };
  const status = job.status ?? "";
  // An exit code of 0, null or none at all leaves "done" a clean end; 2 turns it into
  // needs-attention.
  if (ENDED_BADLY.has(status) || (status === "done" && job.exitCode)) {
    const reason = shortReason(job.result);
    return { state: "needs-attention", attention: true, ...(reason && { reason }) };
  }
  if (status === "done") return { state: "done", attention: false };
  if (status === "queued") return { state: "queued", attention: false };
  // Comes after the queued check, so a queued job that waits for approval stays "queued" here
  // while its input state is "blocked". A status unknown to the checks above goes on from here
  // like a running one.
  if (job.waitingApproval) {
    return { state: "waiting-approval", attention: true, reason: "waiting for an operator approval" };
  }

  const progressAt = parseInstant(job.lastProgressAt);
  if (progressAt === undefined) {
    return job.attachedSeat ? { state: "live", attention: false } : beforeProgress(job, now, limit);
  }
  // A timestamp ahead of `now` would give a negative age; it counts as 0.
  const lastProgressAgeMs = Math.max(0, now - progressAt);
  if (!job.attachedSeat) {
    // Low budget is checked before silence, so a job with both shows "budget-low". Neither applies
    // to an attached seat, and the budget doesn't count before the first progress.
    if (job.remainingBudgetMs !== undefined && job.remainingBudgetMs <= limit.budgetLowMs) {
      return { state: "budget-low", attention: true, lastProgressAgeMs };
    }
    if (lastProgressAgeMs >= limit.idleWarnMs) {
      const reason =
        "no provider or tool progress after initial output — ZOVA will stop the turn if inactivity continues";
      return { state: "stalled", attention: true, reason, lastProgressAgeMs };
    }
  }
  const state = lastProgressAgeMs <= limit.staleProgressMs ? "progressing" : "live";
  return { state, attention: false, lastProgressAgeMs };
}

function beforeProgress(job: JobFacts, now: number, limit: LivenessLimits): Liveness {
  // A missing or unreadable creation time gives an elapsed time of 0, so such a job stays
  // "launching" and is never called stalled here.
  const elapsed = now - (parseInstant(job.createdAt) ?? now);
  if (elapsed < limit.startupWarnMs) return { state: "launching", attention: false };
  const unexplained =
    elapsed < limit.startupWatchdogMs
      ? "no output yet — about to hit the startup watchdog; cause unconfirmed (provider quota/billing, auth, profile, or an unfinished MCP handshake)"
      : "no durable provider output past the startup watchdog — runner ownership or provider termination may be stale";
  // What the job itself reported beats the guess. Silent for 60 s it gets the first text, for 200
  // s the second.
  return { state: "stalled", attention: true, reason: shortReason(job.result) ?? unexplained };
}

/** Whether text typed for the job now would be read, wait, or go nowhere. */
export function livenessInputState(job: JobFacts): InputState {
  // A caller that knows the input state overrides everything derived below, even for an ended job.
  if (job.inputState) return job.inputState;
  if (ENDED.has(job.status ?? "")) return "terminal";
  if (job.waitingApproval) return "blocked";
  if (job.status !== "queued" && job.status !== "running") return "unknown";
  return job.idleAtPrompt ? "waiting_input" : "working";
}

function shortReason(result: string | null | undefined): string | undefined {
  if (typeof result !== "string") return undefined;
  const line = withoutBudgetMarker(result).split("\n", 1)[0]!.trim();
  // A line of 200 characters stays whole; one of 201 is cut to 197 and an ellipsis. An empty line
  // becomes undefined, so that callers leave the reason out or use their own.
  return line.length > 200 ? `${line.slice(0, 197)}…` : line || undefined;
}

function parseInstant(text: string | null | undefined): number | undefined {
  // `Date.parse` answers NaN for text it can't read, which becomes undefined just like a missing
  // time.
  const time = typeof text === "string" ? Date.parse(text) : Number.NaN;
  return Number.isFinite(time) ? time : undefined;
}
