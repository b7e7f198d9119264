/*
 * Sums up each chat of one status as a mission: its tasks, live jobs, what waits for a human, and
 * whether it can be resumed. The facts are read once for all chats of that status and grouped by
 * chat in memory, then each mission is put together from those groups without another query. So
 * the number of queries stays the same however many chats there are. Nothing is written.
 */
import type { Chat } from "@zova/contracts/chat/chat";
import type { AgentControlState } from "@zova/contracts/control/agent-control";
import type { DispatchJobStatus } from "@zova/contracts/jobs/dispatch-job";
import type { AttentionPortfolio, MissionAttentionSummary } from "@zova/contracts/work/attention-portfolio";
import { listChats } from "../chats/chats.ts";
import { applicableVerbs } from "../control/control-rules.ts";
import type { Store } from "../storage/store.ts";

const MOST_MISSIONS = 200;
/**
 * Limits only the listed jobs. With 60 live ones, 50 are listed and truncated is true, while the
 * queued and running counts still cover all 60.
 */
const MOST_LIVE_JOBS = 50;

/** All chats of one status with what waits in them, in a handful of queries. */
export function getPortfolio(store: Store, status: Chat["status"]): AttentionPortfolio {
  const chats = listChats(store, status).slice(0, MOST_MISSIONS);
  // Counted apart from the list, which is cut: with 250 chats there are 200 missions, a total of
  // 250, and truncated is true.
  const total =
    store.get<{ count: number }>("SELECT count(*) AS count FROM chats WHERE status = ?", [status])?.count ?? 0;
  const facts = readFacts(store, status);
  return {
    derivedAt: Date.parse(store.now()),
    missions: chats.map((chat) => missionOf(chat, facts)),
    truncated: total > chats.length,
    totalMissions: total,
  };
}

interface LiveJob {
  chatId: string;
  id: string;
  vendor: string;
  status: DispatchJobStatus;
  controlState: AgentControlState;
  parentJobId: string | null;
}
interface LatestRoot {
  chatId: string;
  id: string;
  vendor: string;
  sessionId: string | null;
}
/**
 * Follows from what the queries return, so a new fact there is at once known to missionOf.
 */
type Facts = ReturnType<typeof readFacts>;

function readFacts(store: Store, status: Chat["status"]) {
  const ofChats = "chat_id IN (SELECT id FROM chats WHERE status = @status)";
  const read = <Row extends { chatId: string }>(sql: string) => groupByChat(store.all<Row>(sql, { status }));
  return {
    tasks: read<{ chatId: string; state: string; count: number; latest: string }>(
      `SELECT chat_id AS chatId, status AS state, count(*) AS count, max(last_activity_at) AS latest FROM tasks
       WHERE ${ofChats} GROUP BY chat_id, status ORDER BY status`,
    ),
    live: read<LiveJob>(
      `SELECT chat_id AS chatId, id, vendor, status, control_state AS controlState, parent_job_id AS parentJobId
       FROM dispatch_jobs WHERE status IN ('queued', 'running') AND ${ofChats} ORDER BY id`,
    ),
    roots: read<LatestRoot>(
      `SELECT chat_id AS chatId, id, vendor, vendor_session_id AS sessionId FROM dispatch_jobs WHERE id IN (
         SELECT (SELECT max(id) FROM dispatch_jobs WHERE chat_id = chats.id AND parent_job_id IS NULL)
         FROM chats WHERE chats.status = @status)`,
    ),
    approvals: read<{ chatId: string; count: number }>(
      `SELECT chat_id AS chatId, count(*) AS count FROM approvals
       WHERE status = 'pending' AND cancelled_at IS NULL AND ${ofChats} GROUP BY chat_id`,
    ),
    questions: read<{ chatId: string; count: number }>(
      `SELECT chat_id AS chatId, count(*) AS count FROM question_sets
       WHERE status = 'open' AND audience = 'human' AND ${ofChats} GROUP BY chat_id`,
    ),
  };
}

/**
 * Keeps the order of the rows within each chat, so what a query sorted stays sorted. A chat
 * without rows has no entry at all, hence the defaults in missionOf.
 */
function groupByChat<Row extends { chatId: string }>(rows: readonly Row[]): Map<string, Row[]> {
  const groups = new Map<string, Row[]>();
  for (const row of rows) {
    const group = groups.get(row.chatId);
    if (group) group.push(row);
    else groups.set(row.chatId, [row]);
  }
  return groups;
}

function missionOf({ id, status, workspacePath, updatedAt }: Chat, facts: Facts): MissionAttentionSummary {
  const tasks = facts.tasks.get(id) ?? [];
  const live = facts.live.get(id) ?? [];
  const count = (state: DispatchJobStatus) => live.filter((job) => job.status === state).length;
  // Each vendor once, in the order of its first live job. These serve as the lanes of the budget.
  const lanes = [...new Set(live.map(({ vendor }) => vendor))];
  // At most one row per chat. Only this newest root decides about resuming: if it has no session
  // id, the mission isn't resumable, even if an older root had one.
  const [root] = facts.roots.get(id) ?? [];
  // The time of the last update is the latest among the chat's own and those of its tasks. The
  // chat's is always in that list, so a chat without tasks still gets a proper number.
  return {
    chatId: id,
    status,
    scope: { workspacePath, chatId: id, shadowTaskId: id },
    objectives: {},
    tasks: Object.fromEntries(tasks.map((row) => [row.state, row.count])),
    jobs: {
      queued: count("queued"),
      running: count("running"),
      live: live.slice(0, MOST_LIVE_JOBS).map((job) => ({
        jobId: job.id,
        vendor: job.vendor,
        status: job.status,
        controlState: job.controlState,
        isRoot: job.parentJobId === null,
        applicableVerbs: applicableVerbs(job),
      })),
      truncated: live.length > MOST_LIVE_JOBS,
    },
    attention: {
      pendingApprovals: facts.approvals.get(id)?.[0]?.count ?? 0,
      openQuestions: facts.questions.get(id)?.[0]?.count ?? 0,
      questionWindowTruncated: false,
      tasksTruncated: false,
    },
    // Nothing is known yet of what the agents spend.
    budget: {
      observedUsd: 0,
      reportingLanes: 0,
      totalLanes: lanes.length,
      complete: false,
      truncated: false,
      silentLanes: lanes,
      capUsd: null,
      capVerdict: null,
      capRefusesDispatch: false,
    },
    resume: {
      resumable: Boolean(root?.sessionId),
      vendor: root?.vendor ?? null,
      rootJobId: root?.id ?? null,
      missing: root?.sessionId ? [] : ["vendorSessionId"],
    },
    updatedAt: Math.max(...[updatedAt, ...tasks.map(({ latest }) => latest)].map(Date.parse)),
  };
}
