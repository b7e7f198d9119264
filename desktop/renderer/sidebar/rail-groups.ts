import { highestJobStatus } from "../jobs/job-status.ts";
import { groupBy } from "./group-by.ts";
import { type RailRow, railRowStatus, type SeenStates } from "./rail-rows.ts";

export interface ProjectGroup {
  /** The workspace's path; also the folder of a new session in it. */
  key: string;
  label: string;
  rows: readonly RailRow[];
}

/** Chats of one folder stand together, in the order in which the folders first occur. */
export function groupByWorkspace(rows: readonly RailRow[]): ProjectGroup[] {
  const groups = groupBy(rows, ({ chat }) => trimPath(chat.workspacePath));
  return [...groups].map(([key, members]) => ({ key, label: workspaceLabel(key), rows: orderByAttention(members) }));
}

export function workspaceLabel(path: string): string {
  const trimmed = trimPath(path);
  return trimmed.split(/[/\\]/).at(-1) || path;
}

/** What waits for the operator first, then what works, then the rest, each as it was. */
export function orderByAttention(rows: readonly RailRow[]): RailRow[] {
  const rank = (row: RailRow) => (row.blockedApprovals + row.openQuestions > 0 ? 0 : row.activeJobs.length > 0 ? 1 : 2);
  return rows.toSorted((a, b) => rank(a) - rank(b));
}

/** All chats as one list, the most pressing first. */
export function orderByNeed(rows: readonly RailRow[], seen: SeenStates): RailRow[] {
  const time = (row: RailRow) => Date.parse(row.lastActivityAt ?? row.stateChangedAt) || 0;
  return rows.toSorted((a, b) => {
    const [first, second] = [railRowStatus(a, seen), railRowStatus(b, seen)];
    return first === second ? time(b) - time(a) : highestJobStatus(first, second) === first ? -1 : 1;
  });
}

function trimPath(path: string): string {
  return path.replace(/[/\\]+$/, "") || path;
}
