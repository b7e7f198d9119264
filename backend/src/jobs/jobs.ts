/*
 * Reads jobs from dispatch_jobs and shapes the rows as DispatchJob. getJob answers one job with
 * its full text, while listJobs cuts brief and result in SQL and then shortens the whole list.
 * Both share one column list, and jobOf turns the stored numbers into booleans.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";
import { shortenWithin } from "./shorten.ts";

/**
 * SQLite has no booleans, so these arrive as 0 or 1. A new boolean column has to be added here, or
 * it would reach callers as a number.
 */
const flags = ["interruptRequested", "waitingApproval", "terminalSeenByParent"] as const;
type JobRow = Omit<DispatchJob, (typeof flags)[number]> & Record<(typeof flags)[number], number>;

const shortBrief = "substr(brief, 1, 2000)";
// The first line names the reason, and the end holds what the agent said last.
const shortResult = `CASE WHEN length(result) > 2400 THEN substr(result, 1, 300) || '…' || substr(result, -2000) ELSE result END`;

/**
 * The aliases have to match the field names of DispatchJob, because rows are cast and not checked.
 * Callers may replace the brief and result with shorter expressions.
 */
const columns = (brief = "brief", result = "result") => `
  id, chat_id AS chatId, task_id AS taskId, parent_job_id AS parentJobId, root_job_id AS rootJobId,
  depth AS delegationDepth, kind, capability_mode AS capabilityMode, role, harness_key AS harnessKey, vendor,
  agent_id AS agentId, model, effort, ${brief} AS brief, status, workspace_path AS workspacePath,
  execution_path AS executionPath, pty_session_id AS ptySessionId, vendor_session_id AS vendorSessionId, exit_code AS exitCode, ${result} AS result,
  failure_class AS failureClass, current_activity AS currentActivity, interrupt_requested AS interruptRequested,
  EXISTS (SELECT 1 FROM approvals WHERE job_id = dispatch_jobs.id AND status = 'pending' AND cancelled_at IS NULL)
    AS waitingApproval,
  terminal_seen_by_parent AS terminalSeenByParent, resumed_at AS resumedAt, resumed_by_job_id AS resumedByJobId,
  created_at AS createdAt, started_at AS startedAt, last_progress_at AS lastProgressAt, ended_at AS endedAt`;

export function getJob(store: Store, jobId: string): DispatchJob {
  const row = store.get<JobRow>(`SELECT ${columns()} FROM dispatch_jobs WHERE id = ?`, [jobId]);
  return row ? jobOf(row) : refuse(404, "job.not_found", "This job doesn't exist.");
}

/** When a running job's time is over. */
export function deadlineOf(store: Store, jobId: string): string {
  const job = store.get<{ at: string | null }>("SELECT deadline_at AS at FROM dispatch_jobs WHERE id = ?", [jobId]);
  // A job that doesn't exist gets the same refusal as one without a deadline.
  return job?.at ?? refuse(409, "job.not_started", "This job hasn't started.");
}

interface JobQuery {
  chatId?: string | undefined;
  taskId?: string | undefined;
  activeOnly?: boolean;
  activeRootOnly?: boolean;
  /** The newest first, else last. */
  latest?: boolean;
  limit: number;
}

/** The newest jobs, short enough to be read every two seconds. */
export function listJobs(
  store: Store,
  { activeOnly, activeRootOnly, latest, limit, ...query }: JobQuery,
): DispatchJob[] {
  const { condition, values } = where({ chat_id: query.chatId, task_id: query.taskId });
  const active = activeOnly || activeRootOnly ? "AND status IN ('queued', 'running')" : "";
  // A brief keeps 2000 characters. A result of 5000 becomes 300 + 1 + 2000 = 2301. With
  // activeOnly, jobs asked to stop sort last, so the limit drops them first.
  const rows = store.all<JobRow>(
    `SELECT ${columns(shortBrief, shortResult)} FROM dispatch_jobs
     WHERE ${condition} ${active} ${activeRootOnly ? "AND parent_job_id IS NULL" : ""}
     ORDER BY ${activeOnly ? "interrupt_requested," : ""} id DESC LIMIT @limit`,
    { ...values, limit },
  );
  // Shortened while the newest are in front, and only then turned round for callers that want the
  // newest last.
  const jobs = shortenWithin(rows.map(jobOf));
  return latest ? jobs : jobs.reverse();
}

function jobOf(row: JobRow): DispatchJob {
  const given = Object.fromEntries(flags.map((flag) => [flag, row[flag] === 1]));
  return { ...row, ...(given as Pick<DispatchJob, (typeof flags)[number]>) };
}
