/*
 * Builds a snapshot of who is at work in a chat: one row for each of its active jobs and recent
 * ended ones, then one for each idle seat of the fleet. Jobs get their liveness, claims, budget
 * and blockers from the modules that own those facts, and seats get mostly nulls. The rows are
 * then cut to the limit, stamped and digested, while the counts cover everything found before the
 * cut.
 */
import { canonicalJson } from "@zova/contracts/base/canonical-json";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import {
  LIVE_AGENT_BLOCKER_LIMIT,
  LIVE_AGENT_CLAIM_LIMIT,
  LIVE_AGENTS_ROW_LIMIT,
  LIVE_AGENTS_VIEW,
  LIVE_AGENTS_VIEW_VERSION,
  type LiveAgentBlocker,
  type LiveAgentRow,
  type LiveAgentsView,
} from "@zova/contracts/work/live-agents";
import { listOpen } from "../approvals/approvals.ts";
import { digestOf } from "../digest-of.ts";
import { getFleet } from "../fleet/fleet.ts";
import { getBudget, limitsOf } from "../jobs/budget.ts";
import { getJob } from "../jobs/jobs.ts";
import { listLiveClaims } from "../peers/claims.ts";
import { listOpenWhere } from "../questions/questions.ts";
import { getRunner } from "../runners/runner-hosts.ts";
import type { Store } from "../storage/store.ts";

/**
 * Bounds the ended jobs only; queued and running ones are all read.
 */
const MOST_ENDED = 50;

/**
 * The part of a row that describes its subject; the three omitted fields are added when the
 * snapshot is put together.
 */
type Row = Omit<LiveAgentRow, "rowDigest" | "sourceRevision" | "observedAt">;

/** Worked out from the facts at each look: there is no second copy that could lag behind. */
export function getLiveAgents(store: Store, chatId: string): LiveAgentsView {
  // Read once, so that all rows and the view itself carry the same time.
  const observedAt = store.now();
  // max() over an empty table gives a row with null, which becomes revision 0.
  const revision = store.get<{ seq: number | null }>("SELECT max(seq) AS seq FROM events")?.seq ?? 0;
  // The ended jobs sit in a nested SELECT because ORDER BY and LIMIT would otherwise apply to the
  // whole union and could cut active jobs too. Any status other than queued or running counts as
  // ended.
  const jobs = store.all<{ id: string }>(
    `SELECT id FROM dispatch_jobs WHERE chat_id = @chatId AND status IN ('queued', 'running')
     UNION ALL SELECT * FROM (SELECT id FROM dispatch_jobs WHERE chat_id = @chatId
       AND status NOT IN ('queued', 'running') ORDER BY id DESC LIMIT ${MOST_ENDED})`,
    { chatId },
  );
  // Seats belong to no chat, so the idle ones appear in the view of every chat. A working seat
  // gets no row of its own: its job stands for it in the chat of that job.
  const idle = getFleet(store).agents.filter(({ status }) => status === "idle");
  const found = [...jobs.map(({ id }) => jobRow(store, getJob(store, id))), ...idle.map(seatRow)];
  // Jobs come before seats in the list, so the limit drops idle seats first.
  const rows = found.slice(0, LIVE_AGENTS_ROW_LIMIT).map((row) => {
    const whole = { ...row, observedAt, sourceRevision: revision };
    // The digest covers the row without time and revision, so it stays the same between looks as
    // long as the subject itself doesn't change.
    return { ...whole, rowDigest: digestOf(canonicalJson(row)) };
  });
  return {
    view: LIVE_AGENTS_VIEW,
    version: LIVE_AGENTS_VIEW_VERSION,
    snapshotRevision: revision,
    capturedAt: observedAt,
    status: "ready",
    completeness: "complete",
    truncated: found.length > rows.length,
    rows,
    counts: {
      total: found.length,
      byPresence: countBy(found.map(({ presence }) => presence)),
      byLiveness: countBy(found.map(({ liveness }) => liveness)),
    },
  };
}

/**
 * Spread first into each row, so that any field set after it wins.
 */
const nothingKnown = {
  nextTransitionAt: null,
  sessionId: null,
  sessionGeneration: null,
  sessionLifecycle: null,
  sessionOwner: null,
  eventWatermark: null,
  contextFrameId: null,
  contextTurnSeq: null,
  activeClaimCount: 0,
  claimIds: [],
  budget: null,
  blockers: [],
} satisfies Partial<Row>;

function jobRow(store: Store, job: DispatchJob): Row {
  const isActive = job.status === "queued" || job.status === "running";
  // Claims are listed for the whole chat and narrowed to this job. Those not refused are held; the
  // refused ones turn into blockers. An ended job shows neither.
  const claims = isActive ? listLiveClaims(store, job.chatId ?? "").filter(({ jobId }) => jobId === job.id) : [];
  // The row gives the full number held, but only the first ids up to the limit.
  const held = claims.filter(({ refused }) => !refused).map(({ id }) => id);
  const blocked = claims.filter(({ refused }) => refused).map(({ id }) => id);
  return {
    ...nothingKnown,
    subjectKey: `job:${job.id}`,
    subjectKind: "executing_job",
    agentId: job.agentId,
    jobId: job.id,
    taskId: job.taskId,
    chatId: job.chatId,
    rootJobId: job.rootJobId,
    parentJobId: job.parentJobId,
    workspacePath: job.workspacePath,
    vendor: job.vendor,
    role: job.role,
    ...livenessOf(store, job),
    activeClaimCount: held.length,
    claimIds: held.slice(0, LIVE_AGENT_CLAIM_LIMIT),
    budget: isActive && job.parentJobId === null ? budgetOf(store, job.id) : null,
    blockers: isActive ? blockersOf(store, job.id, blocked) : [],
  };
}

/** The runner's word counts for the agents that it runs; its silence alone proves no death. */
function livenessOf(store: Store, { status }: DispatchJob): Pick<Row, "presence" | "liveness" | "evidenceKind"> {
  if (status === "queued") return { presence: "queued", liveness: "not_applicable", evidenceKind: "queued_unstarted" };
  // Reached by every status but queued and running, so a status added later would count as ended
  // here.
  if (status !== "running") return { presence: "terminal", liveness: "dead", evidenceKind: "terminal_status" };
  return getRunner(store).live
    ? { presence: "active", liveness: "live", evidenceKind: "runner_lease" }
    : { presence: "active", liveness: "unknown", evidenceKind: "runner_lease_expired" };
}

/**
 * Asked only for an active job without a parent: for other jobs the row has null.
 */
function budgetOf(store: Store, rootJobId: string): Row["budget"] {
  const { children, ...times } = getBudget(store, rootJobId);
  // Queued children count too: with one queued, one running and one done, this gives 2.
  const activeChildren = children.filter(({ status }) => status === "queued" || status === "running").length;
  return { ...times, activeChildren, maxChildren: limitsOf(store, rootJobId).maxChildren };
}

/**
 * Collects what the job waits for, each entry naming its kind and the id of its source. Approvals
 * come first, then questions, then claim conflicts, so the limit cuts conflicts first.
 */
function blockersOf(store: Store, jobId: string, claimIds: readonly string[]): LiveAgentBlocker[] {
  const sources = {
    approval_pending: (["command", "gate", "merge"] as const).flatMap((kind) => listOpen(store, kind, jobId)),
    question_open: listOpenWhere(store, { job_id: jobId }),
    claim_conflict: claimIds.map((id) => ({ id })),
  };
  // Object.keys follows the order in which the keys are written above, which makes that the order
  // of the blockers.
  const kinds = Object.keys(sources) as (keyof typeof sources)[];
  return kinds
    .flatMap((kind) => sources[kind].map(({ id }) => ({ kind, sourceId: id })))
    .slice(0, LIVE_AGENT_BLOCKER_LIMIT);
}

/**
 * The seat's id serves as agentId, and the prefix of subjectKey keeps seats and jobs apart even if
 * their ids were equal.
 */
function seatRow({ id, vendor }: { id: string; vendor: string }): Row {
  return {
    ...nothingKnown,
    subjectKey: `seat:${id}`,
    subjectKind: "fleet_seat",
    agentId: id,
    jobId: null,
    taskId: null,
    chatId: null,
    rootJobId: null,
    parentJobId: null,
    workspacePath: null,
    vendor,
    role: null,
    presence: "idle",
    liveness: "not_applicable",
    evidenceKind: "seat_idle",
  };
}

/**
 * Values that don't occur have no key rather than a zero: idle, idle, queued gives idle 2 and
 * queued 1.
 */
function countBy<Value extends string>(values: readonly Value[]): Partial<Record<Value, number>> {
  const counts: Partial<Record<Value, number>> = {};
  for (const value of values) counts[value] = (counts[value] ?? 0) + 1;
  return counts;
}
