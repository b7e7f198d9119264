import type { WorkflowRun } from "@zova/contracts/workflow/workflow-run";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";

type RunRow = Omit<WorkflowRun, "proposal" | "startedAt"> & { proposal: string; startedAt: string | null };

const columns = "id, chat_id AS chatId, status, request, proposal, created_at AS createdAt, started_at AS startedAt";

export function getWorkflowRun(store: Store, runId: string): WorkflowRun {
  const row = store.get<RunRow>(`SELECT ${columns} FROM workflow_runs WHERE id = ?`, [runId]);
  return row ? runOf(row) : refuse(404, "workflow.not_found", "This workflow doesn't exist.");
}

/** The newest 200, and every older one that still waits for a decision. */
export function listWorkflowRuns(store: Store, chatId?: string): WorkflowRun[] {
  const { condition, values } = where({ chat_id: chatId });
  const rows = store.all<RunRow>(
    `SELECT * FROM (SELECT ${columns} FROM workflow_runs WHERE ${condition} ORDER BY id DESC LIMIT 200)
     UNION SELECT ${columns} FROM workflow_runs WHERE ${condition} AND status = 'proposed' ORDER BY id DESC`,
    values,
  );
  return rows.map(runOf);
}

function runOf({ proposal, startedAt, ...row }: RunRow): WorkflowRun {
  return { ...row, proposal: JSON.parse(proposal), ...(startedAt !== null && { startedAt }) };
}
