/** What a terminal's or a pane's glyph says, the least pressing first. */
const STATUSES = ["idle", "review", "working", "failed", "permission"] as const;
/**
 * Derived from the list, whose order is also the ranking, so a new status has to be inserted at
 * its rank.
 */
export type PaneDisplayStatus = (typeof STATUSES)[number];

export function paneStatusPriority(status: PaneDisplayStatus): number {
  return STATUSES.indexOf(status);
}

/** The most pressing of them. */
export function foldPaneStatuses(statuses: readonly PaneDisplayStatus[]): PaneDisplayStatus {
  // Searches from the pressing end, so `review`, `working` and `idle` together give `working`.
  return STATUSES.findLast((status) => statuses.includes(status)) ?? "idle";
}

export function resolvePaneDisplayStatus(pane: {
  pendingApproval: boolean;
  jobStatus: string | undefined;
  seen: boolean;
}): PaneDisplayStatus {
  // Comes before the job's status, so an open approval shows even on a finished job.
  if (pane.pendingApproval) return "permission";
  switch (pane.jobStatus) {
    case "running":
      return "working";
    case "failed":
    case "interrupted":
      return "failed";
    case "done":
      return pane.seen ? "idle" : "review";
    default:
      return "idle";
  }
}
