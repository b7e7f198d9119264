/*
 * Turns the desktop state into one sidebar row per chat. railRows first indexes jobs, approvals,
 * questions and tasks by chat, so that building a row takes lookups instead of a scan of the whole
 * state. It then reads the chat's jobs through lifecycle, which finds the latest change and
 * whether a turn is live, and hands the counts to deriveJobStatus. The row knows nothing of what
 * the operator has seen; railRowStatus adds that afterwards from the seen map.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { Chat } from "@zova/contracts/chat/chat";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { waitingDecisions } from "../decisions/waiting-decisions.ts";
import { acknowledgedJobStatus, deriveJobStatus, isActiveJob, type JobStatus } from "../jobs/job-status.ts";
import { groupBy } from "./group-by.ts";

/** One chat in the sidebar, with what its agents do and need. */
export interface RailRow {
  id: string;
  chat: Chat;
  status: JobStatus;
  /** When the state began that `status` tells: the operator has seen it or not. */
  stateChangedAt: string;
  lastActivityAt: string | null;
  blockedApprovals: number;
  blockedSince: Pick<ApprovalRecord, "kind" | "createdAt"> | null;
  /**
   * Unlike approvals, questions are kept as a bare count, and their times don't move
   * stateChangedAt.
   */
  openQuestions: number;
  stoppedJobs: number;
  activeJobs: readonly DispatchJob[];
  /** A coordinator in the operator's own terminal leads it. */
  coordinatorAttached: boolean;
  /** The job whose work the chat is about, with the place of its files. */
  mainJob: Pick<DispatchJob, "id" | "executionPath"> | null;
}

/** By chat id, what the operator has seen of it. */
export type SeenStates = Readonly<Record<string, string>>;

export function railRows(state: DesktopState, chats: readonly Chat[]): RailRow[] {
  const jobsOf = groupBy(state.dispatchJobs, (job) => job.chatId);
  const chatOfJob = new Map(state.dispatchJobs.map((job) => [job.id, job.chatId]));
  const chatOfTask = new Map(state.dispatchJobs.map((job) => [job.taskId, job.chatId]));
  // The most direct link wins: the approval's own chat, then the chat of its job, then that of its
  // task.
  const chatOfApproval = ({ chatId, jobId, taskId }: ApprovalRecord) =>
    chatId ?? (jobId && chatOfJob.get(jobId)) ?? chatOfTask.get(taskId);
  // Counts only decisions that still wait: an approval asked for by a job that was since
  // interrupted no longer blocks its chat.
  const decisions = waitingDecisions(state);
  const approvalsOf = groupBy(decisions.approvals, chatOfApproval);
  // Questions are matched by task alone, so the chats' own tasks are added here; a chat without
  // jobs can then still be found.
  for (const chat of chats) chatOfTask.set(chat.taskId, chat.id);
  const questionsOf = groupBy(decisions.questions, ({ taskId }) => chatOfTask.get(taskId));
  const activityOfTask = new Map(state.tasks.map((task) => [task.id, task.lastActivityAt]));

  return chats.map((chat) => {
    const jobs = jobsOf.get(chat.id) ?? [];
    const approvals = approvalsOf.get(chat.id) ?? [];
    const openQuestions = questionsOf.get(chat.id)?.length ?? 0;
    const blockedSince = oldest(approvals);
    const life = lifecycle(jobs);
    // A root that was told to stop may still have an active status. Leaving it out takes the row
    // off "working" at once, before the job reports its end.
    const activeJobs = jobs.filter((job) => isActiveJob(job) && !isEndingRoot(job));
    // While a root is live, a failed helper doesn't fail the chat; it only shows up in
    // stoppedJobs.
    const failed = !life.liveRoot && ["failed", "interrupted"].includes(life.latest?.status ?? "");
    return {
      id: chat.id,
      chat,
      status: deriveJobStatus({
        blockedApprovals: approvals.length,
        openQuestions,
        runningJobs: activeJobs.length,
        failedJobs: Number(failed),
        doneUnseen: Number(life.latest?.status === "done"),
      }),
      stateChangedAt: newestTime([blockedSince?.createdAt, life.latestAt ?? chat.createdAt]),
      lastActivityAt: activityOfTask.get(life.latest?.taskId ?? chat.taskId) ?? null,
      blockedApprovals: approvals.length,
      blockedSince: blockedSince && { kind: blockedSince.kind, createdAt: blockedSince.createdAt },
      openQuestions,
      stoppedJobs: life.stoppedJobs,
      activeJobs,
      coordinatorAttached: activeJobs.some((job) => isRoot(job) && job.capabilityMode === "attached-coordinator"),
      mainJob: mainJobOf(jobs, chat.taskId),
    };
  });
}

/** A finished state reads "Done" until the operator has seen it. */
export function railRowStatus(row: RailRow, seen: SeenStates): JobStatus {
  // Compares for equality, not order: any new stateChangedAt makes the state unseen again, and a
  // chat missing from the map counts as unseen.
  return acknowledgedJobStatus(row.status, seen[row.id] === row.stateChangedAt);
}

interface Lifecycle {
  latest: DispatchJob | null;
  latestAt: string | null;
  liveRoot: boolean;
  /** Since the live turn began. */
  stoppedJobs: number;
}

function lifecycle(jobs: readonly DispatchJob[]): Lifecycle {
  // On equal times the later job in the list wins; without jobs the result is null.
  const latest = jobs.reduce<DispatchJob | null>(
    (best, job) => (best && changedAt(best) > changedAt(job) ? best : job),
    null,
  );
  const roots = jobs.filter((job) => isRoot(job) && isActiveJob(job) && !isEndingRoot(job));
  // With several live roots the newest creation counts. Without one this is the empty text, which
  // every time exceeds, so the count below is then forced to 0.
  const turnStart = newestTime(roots.map(({ createdAt }) => createdAt));
  const stopped = jobs.filter((job) => ["failed", "interrupted"].includes(job.status) && changedAt(job) > turnStart);
  return {
    latest,
    latestAt: latest && changedAt(latest),
    liveRoot: roots.length > 0,
    stoppedJobs: roots.length > 0 ? stopped.length : 0,
  };
}

/**
 * The furthest step that the job has reached: a job created at 10:00, started at 10:01 and ended
 * at 10:05 gives 10:05.
 */
function changedAt(job: DispatchJob): string {
  return job.endedAt ?? job.startedAt ?? job.createdAt;
}

/** Times compare as texts. */
function newestTime(times: readonly (string | undefined)[]): string {
  // Text order equals time order only while all times share one format and zone, as ISO times in
  // UTC do.
  return (
    times
      .filter((time) => time !== undefined)
      .toSorted()
      .at(-1) ?? ""
  );
}

function isRoot(job: DispatchJob): boolean {
  return job.parentJobId === null && (isCoordinatorCapabilityMode(job.capabilityMode) || job.role === "orchestrator");
}

/** The operator stopped the turn; only its end is still to come. */
function isEndingRoot(job: DispatchJob): boolean {
  return job.interruptRequested && isRoot(job);
}

/**
 * Among the jobs of the chat's own task a coordinator comes first, whatever its place in the list;
 * otherwise the first job stands in.
 */
function mainJobOf(jobs: readonly DispatchJob[], taskId: string): RailRow["mainJob"] {
  const own = jobs.filter((job) => job.taskId === taskId);
  const job = own.find((one) => isCoordinatorCapabilityMode(one.capabilityMode)) ?? own[0];
  return job ? { id: job.id, executionPath: job.executionPath } : null;
}

function oldest(approvals: readonly ApprovalRecord[]): ApprovalRecord | null {
  return approvals.reduce<ApprovalRecord | null>(
    (first, one) => (first && first.createdAt <= one.createdAt ? first : one),
    null,
  );
}
