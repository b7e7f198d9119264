import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";

/** How many job tabs the strip shows. */
export const SUBAGENT_TAB_CAP = 8;
export const TAB_CLOSE_GRACE_MS = 5000;

export type SubagentJobSummary = Pick<DispatchJob, "id" | "agentId" | "vendor" | "status" | "capabilityMode">;

/** One workspace tab of a worker job. */
export interface SubagentTab {
  jobId: string;
  agentId: string | null;
  vendor: string;
  status: string;
  /** When the tab was first seen with its job done. */
  pendingCloseAt: number | null;
  /** Opened by the operator: it never closes by itself. */
  pinned: boolean;
}

export interface TabChange {
  open: readonly SubagentTab[];
  jobs: readonly SubagentJobSummary[];
  now: number;
  dismissed?: ReadonlySet<string>;
  cap?: number;
  graceMs?: number;
}

/** Coordinators talk in the mission's chat, so they have no tab of their own. */
export function selectSubagentJobs<J extends Pick<SubagentJobSummary, "capabilityMode">>(jobs: readonly J[]): J[] {
  return jobs.filter((job) => !isCoordinatorCapabilityMode(job.capabilityMode));
}

export function workspaceTabTargetForJob(tabId: string, job?: Pick<SubagentJobSummary, "capabilityMode">): string {
  return job && isCoordinatorCapabilityMode(job.capabilityMode) ? "chat" : tabId;
}

/** Pinned, failed and stopped tabs always show; the newest others fill what room is left. */
export function capVisibleSubagentTabs(tabs: readonly SubagentTab[], cap = SUBAGENT_TAB_CAP): readonly SubagentTab[] {
  if (tabs.length <= cap) return tabs;
  const keeps = (tab: SubagentTab) => tab.pinned || tab.status === "failed" || tab.status === "interrupted";
  const others = tabs.filter((tab) => !keeps(tab));
  const room = Math.max(0, cap - (tabs.length - others.length));
  const shown = new Set(others.slice(others.length - room));
  return tabs.filter((tab) => keeps(tab) || shown.has(tab));
}

/** Follows the jobs: new ones get a tab, and a done one's tab closes after the grace. */
export function reduceSubagentTabs(change: TabChange): { tabs: SubagentTab[]; autoDismissed: string[] } {
  const { open, now, dismissed = new Set(), cap = SUBAGENT_TAB_CAP, graceMs = TAB_CLOSE_GRACE_MS } = change;
  const jobs = selectSubagentJobs(change.jobs);
  const jobById = new Map(jobs.map((job) => [job.id, job]));
  const autoDismissed: string[] = [];

  const kept = open.flatMap((tab) => {
    const job = jobById.get(tab.jobId);
    if (!job) return [];
    const closing = job.status === "done" && !tab.pinned;
    const pendingCloseAt = closing ? (tab.pendingCloseAt ?? now) : null;
    if (pendingCloseAt !== null && now - pendingCloseAt >= graceMs) {
      autoDismissed.push(tab.jobId);
      return [];
    }
    return tabOf(job, { pinned: tab.pinned, pendingCloseAt });
  });

  const hasTab = new Set(open.map((tab) => tab.jobId));
  const added = jobs
    .filter((job) => !hasTab.has(job.id) && !dismissed.has(job.id))
    .map((job) => tabOf(job, { pinned: false, pendingCloseAt: job.status === "done" ? now : null }));

  return { tabs: [...kept, ...added].slice(-cap), autoDismissed };
}

export function openSubagentTab(
  tabs: readonly SubagentTab[],
  job: SubagentJobSummary,
  cap = SUBAGENT_TAB_CAP,
): readonly SubagentTab[] {
  if (isCoordinatorCapabilityMode(job.capabilityMode)) return tabs;
  const agentId = job.agentId ?? tabs.find((tab) => tab.jobId === job.id)?.agentId ?? null;
  const tab = tabOf({ ...job, agentId }, { pinned: true, pendingCloseAt: null });
  return [...closeSubagentTab(tabs, job.id), tab].slice(-cap);
}

export function closeSubagentTab(tabs: readonly SubagentTab[], jobId: string): readonly SubagentTab[] {
  return tabs.filter((tab) => tab.jobId !== jobId);
}

function tabOf(job: SubagentJobSummary, rest: Pick<SubagentTab, "pinned" | "pendingCloseAt">): SubagentTab {
  return { jobId: job.id, agentId: job.agentId ?? null, vendor: job.vendor, status: job.status, ...rest };
}
