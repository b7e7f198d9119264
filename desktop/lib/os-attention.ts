/*
 * Works out which notices to show, which to withdraw and what the badge says, from one look at
 * what is open and the memory of the looks before. It performs nothing itself. Notices are built
 * with stable keys and compared with the keys already delivered; the returned plan is also the
 * next memory, so looks have to be planned in sequence, each with the plan before it. A poll
 * replaces the picture and withdraws what is gone, while an event only adds.
 */
import { deriveCrewLiveness } from "@zova/client/crew-liveness";
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";

/**
 * Counted in consecutive incomplete polls; one complete poll sets the count back to 0.
 */
export const STALE_SOURCE_POLL_THRESHOLD = 5;

/** Where obligations come from, and what a notice calls them. */
const SOURCE_LABELS = {
  approvals: "approvals",
  questions: "questions",
  jobs: "blocked jobs",
  workflowRuns: "workflow runs",
} as const;
export type AttentionSource = keyof typeof SOURCE_LABELS;
const SOURCES = Object.keys(SOURCE_LABELS) as AttentionSource[];

/** The obligations that come from a source; the other reasons only tell. */
const OBLIGATION_OF: Partial<Record<AttentionSource, AttentionReason>> = {
  approvals: "approval",
  questions: "question",
  jobs: "blocked",
};

export type AttentionReason = "approval" | "question" | "blocked" | "finished" | "stale_source";

export interface AttentionJob {
  id: string;
  chatId: string | null;
  status: string;
  inputState: string;
  /** The approval or question that holds it. */
  pendingGateId: string | null;
  detail?: string;
}

/** As much of a question as tells where it belongs. */
interface OpenQuestion {
  id: string;
  taskId: string;
  chatId?: string;
  jobId?: string;
  /**
   * Part of the notice's key, so the same question asked at a new time is shown again.
   */
  askedAt: string;
}

export interface OsAttentionInput {
  /** A poll knows everything and withdraws what ended; an event adds one thing. */
  mode?: "poll" | "event";
  /**
   * An approval without a status is taken as pending; any other status than pending gets no
   * notice.
   */
  approvals?: readonly (Pick<ApprovalRecord, "id"> & Partial<ApprovalRecord>)[];
  questions?: readonly OpenQuestion[];
  jobs?: readonly AttentionJob[];
  terminalTransitions?: readonly { id: string; chatId: string | null; status: string }[];
  /**
   * Adds to the badge without a notice of its own.
   */
  workflowProposals?: number;
  focusedChatId?: string | null;
  /**
   * The lists of these sources are ignored in this look, even when they are filled in.
   */
  incompleteSources?: readonly AttentionSource[];
}

export interface AttentionTarget {
  chatId: string | null;
  jobId?: string;
  approvalId?: string;
  questionId?: string;
}

export interface PlannedNotification {
  key: string;
  itemId: string;
  reason: AttentionReason;
  title: string;
  body: string;
  target: AttentionTarget;
  silent: boolean;
}

interface SourceRecord {
  /** What it adds to the badge. */
  count: number;
  incompletePolls: number;
  /** The approvals or questions of its last complete poll. */
  gates: readonly string[];
}

export interface OsAttentionMemory {
  delivered: ReadonlySet<string>;
  sources: Partial<Record<AttentionSource, SourceRecord>>;
}

/**
 * Can be shared as a default because planning builds new sets and records and leaves the memory it
 * was given unchanged.
 */
export const EMPTY_OS_ATTENTION_MEMORY: OsAttentionMemory = { delivered: new Set(), sources: {} };

export interface OsAttentionPlan extends OsAttentionMemory {
  /** Absent when an event has nothing to say about it. */
  badge: number | null;
  /** The new ones only. */
  notifications: PlannedNotification[];
  clears: string[];
}

/**
 * What the operating system shall show of what waits for the person: each thing once, until it is settled.
 * A source that can't be read never counts as settled.
 */
export function planOsAttention(
  input: OsAttentionInput,
  memory: OsAttentionMemory = EMPTY_OS_ATTENTION_MEMORY,
  { soundEnabled = false } = {},
): OsAttentionPlan {
  const incomplete = new Set(input.incompleteSources);
  const planned = [...obligations(input, memory, incomplete, !soundEnabled), ...finishedNotices(input)];
  if (input.mode === "event") {
    // One event doesn't know the totals, so the badge is null and the source records stay as the
    // last poll left them. Only the delivered keys grow, which keeps the next poll from showing
    // the same notice again.
    const notifications = planned.filter(({ key }) => !memory.delivered.has(key));
    const delivered = new Set([...memory.delivered, ...notifications.map(({ key }) => key)]);
    return { badge: null, notifications, clears: [], delivered, sources: memory.sources };
  }

  // The records come before the stale notices, because the count of incomplete polls in them
  // decides which sources are stale.
  const sources = sourceRecords(input, memory, incomplete, planned);
  planned.push(...staleNotices(sources));
  const keys = new Set(planned.map(({ key }) => key));
  // A key stays while its item is still planned, or while the source behind its reason can't be
  // read. Endings and stale notices belong to no such source, so a poll that doesn't plan them
  // again drops them.
  const stays = (key: string) =>
    keys.has(key) || SOURCES.some((s) => incomplete.has(s) && OBLIGATION_OF[s] === reasonOf(key));
  // With A and B delivered and B and C planned, all from readable sources, C is shown, A is
  // cleared, and B and C are remembered.
  return {
    badge: SOURCES.reduce((sum, source) => sum + sources[source].count, 0),
    notifications: planned.filter(({ key }) => !memory.delivered.has(key)),
    clears: [...memory.delivered].filter((key) => !stays(key)),
    delivered: new Set([...[...memory.delivered].filter(stays), ...keys]),
    sources,
  };
}

/**
 * JSON keeps the three parts apart whatever characters an id contains, and lets reasonOf read the
 * reason back.
 */
export function osAttentionKey(reason: string, itemId: string, discriminator: string): string {
  return JSON.stringify([reason, itemId, discriminator]);
}

export function osAttentionJobOf(
  job: DispatchJob,
  approvals: readonly Pick<ApprovalRecord, "id" | "jobId">[],
  questions: readonly OpenQuestion[],
  now = Date.now(),
): AttentionJob {
  // The first match wins, with approvals ahead of questions. Either kind is passed on as
  // waitingApproval, so a job held by a question is judged in the same way.
  const gate = [...approvals, ...questions].find(({ jobId }) => jobId === job.id);
  const { status, createdAt } = job;
  const { inputState, reason } = deriveCrewLiveness({ status, createdAt, waitingApproval: gate !== undefined }, now);
  return {
    id: job.id,
    chatId: job.chatId,
    status,
    inputState,
    pendingGateId: gate?.id ?? null,
    ...(reason && { detail: reason }),
  };
}

function obligations(
  { approvals = [], questions = [], jobs = [] }: OsAttentionInput,
  memory: OsAttentionMemory,
  incomplete: ReadonlySet<AttentionSource>,
  silent: boolean,
): PlannedNotification[] {
  // A source marked incomplete adds nothing here, since a partial list could pass for the whole;
  // what is known of it comes from memory.
  const gates = [
    ...(incomplete.has("approvals") ? [] : approvals.filter(({ status }) => (status ?? "pending") === "pending")).map(
      (approval) => approvalNotice(approval, silent),
    ),
    ...(incomplete.has("questions") ? [] : questions).map((question) => questionNotice(question, silent)),
  ];
  const remembered = (["approvals", "questions"] as const).filter((source) => incomplete.has(source));
  // A job whose gate is announced itself would otherwise be told twice. For an unread source the
  // gates of its last complete poll stand in, so its jobs don't suddenly raise notices of their
  // own.
  const covered = new Set([
    ...gates.map(({ itemId }) => itemId),
    ...remembered.flatMap((source) => memory.sources[source]?.gates ?? []),
  ]);
  const blocked = jobs.filter(
    ({ inputState, pendingGateId }) => inputState === "blocked" && !(pendingGateId && covered.has(pendingGateId)),
  );
  return [...gates, ...(incomplete.has("jobs") ? [] : blocked).map((job) => blockedNotice(job, silent))];
}

function approvalNotice(
  { id, kind, chatId, taskId, jobId }: NonNullable<OsAttentionInput["approvals"]>[number],
  silent: boolean,
): PlannedNotification {
  return {
    ...identified("approval", id, "pending"),
    title: `ZOVA review required: ${kind?.trim() || "approval"}`,
    body: "Open ZOVA to review the complete bound action, scope, and consequence.",
    target: { chatId: chatId ?? taskId ?? null, ...(jobId && { jobId }), approvalId: id },
    silent,
  };
}

function questionNotice({ id, askedAt, chatId, taskId }: OpenQuestion, silent: boolean): PlannedNotification {
  return {
    ...identified("question", id, askedAt?.trim() || "open"),
    title: "ZOVA question needs your answer",
    body: "A question is waiting for you in ZOVA",
    target: { chatId: chatId ?? taskId ?? null, questionId: id },
    silent,
  };
}

/**
 * The gate id is in the key, so a job that moves from one gate to another raises a new notice and
 * the old one is withdrawn.
 */
function blockedNotice({ id, chatId, pendingGateId }: AttentionJob, silent: boolean): PlannedNotification {
  return {
    ...identified("blocked", id, pendingGateId?.trim() || "blocked"),
    title: "ZOVA job is blocked at a gate",
    body: "A pending decision is holding this job. Open ZOVA to decide it.",
    target: { chatId, jobId: id },
    silent,
  };
}

/** A chat that the person is looking at tells its ends itself. */
function finishedNotices({ terminalTransitions = [], focusedChatId }: OsAttentionInput): PlannedNotification[] {
  // Null needs its own test: with no chat in focus, an ending without a chat would compare equal
  // to focusedChatId and be hidden.
  const unseen = terminalTransitions.filter(({ chatId }) => chatId === null || chatId !== focusedChatId);
  return unseen.map(({ id, chatId, status }) => {
    // Only the exact status "failed" reads as a failure; any other status is announced as
    // finished.
    const failed = status === "failed";
    return {
      ...identified("finished", id, status.trim() || "terminal"),
      title: failed ? "ZOVA job failed" : "ZOVA job finished",
      body: `Open ZOVA to review the ${failed ? "failed" : "finished"} job.`,
      target: { chatId, jobId: id },
      silent: true,
    };
  });
}

function sourceRecords(
  { workflowProposals = 0 }: OsAttentionInput,
  memory: OsAttentionMemory,
  incomplete: ReadonlySet<AttentionSource>,
  planned: readonly PlannedNotification[],
): Record<AttentionSource, SourceRecord> {
  const record = (source: AttentionSource): SourceRecord => {
    const known = memory.sources[source] ?? { count: 0, incompletePolls: 0, gates: [] };
    // Keeps the last known count and gates, so the badge doesn't drop just because a source
    // couldn't be read.
    if (incomplete.has(source)) return { ...known, incompletePolls: known.incompletePolls + 1 };
    const ids = planned.filter(({ reason }) => reason === OBLIGATION_OF[source]).map(({ itemId }) => itemId);
    // Repeated ids count once. Workflow runs plan no notices, so their number comes straight from
    // the input.
    const count = source === "workflowRuns" ? workflowProposals : new Set(ids).size;
    // Jobs are no gates themselves, so their ids are not kept as such.
    return { count, incompletePolls: 0, gates: source === "jobs" ? [] : ids };
  };
  return Object.fromEntries(SOURCES.map((source) => [source, record(source)])) as Record<AttentionSource, SourceRecord>;
}

function staleNotices(sources: Record<AttentionSource, SourceRecord>): PlannedNotification[] {
  // From the fifth incomplete poll on, the notice is planned each time. Its key stays the same, so
  // it is shown once and remains until a complete poll leaves it out.
  const stale = SOURCES.filter((source) => sources[source].incompletePolls >= STALE_SOURCE_POLL_THRESHOLD);
  return stale.map((source) => ({
    ...identified("stale_source", source, "unavailable"),
    title: "ZOVA attention may be stale",
    body: `Attention may be stale — ${SOURCE_LABELS[source]} unavailable`,
    target: { chatId: null },
    silent: true,
  }));
}

function identified(reason: AttentionReason, itemId: string, discriminator: string) {
  return { key: osAttentionKey(reason, itemId, discriminator), itemId, reason };
}

function reasonOf(key: string): string {
  // Works only on keys made by osAttentionKey, where the reason is the first element.
  return JSON.parse(key)[0];
}
