import type { Schedule, ScheduleClaim } from "@zova/contracts/schedules/schedule";
import type { Store } from "../storage/store.ts";

/** Besides the turn's own time: to make the chat and start the agent. */
const CLAIM_MARGIN_MS = 120_000;

const select = `SELECT id, title, objective, workspace_path AS workspacePath, vendor, model, effort, status,
    max_wall_ms AS maxWallMs, max_descendant_wall_ms AS maxDescendantWallMs, next_due_at AS nextDueAt,
    (SELECT status FROM schedule_occurrences WHERE schedule_id = schedules.id AND status IN ('done', 'failed')
     ORDER BY due_at DESC LIMIT 1) AS lastStatus,
    created_at AS createdAt
  FROM schedules`;

export function listSchedules(store: Store): Schedule[] {
  return store.all<Record<string, unknown>>(`${select} ORDER BY id DESC LIMIT 200`).map(scheduleOf);
}

/** Each due occurrence goes to one caller. When its time runs out without an end it has failed; it never runs twice. */
export function claimDueOccurrence(store: Store): ScheduleClaim | null {
  const due = store.get<{ id: string; scheduleId: string; maxWallMs: number }>(
    `SELECT occurrence.id, schedule_id AS scheduleId, max_wall_ms AS maxWallMs
     FROM schedule_occurrences AS occurrence JOIN schedules ON schedules.id = schedule_id
     WHERE occurrence.status = 'due' AND schedules.status = 'active' ORDER BY due_at LIMIT 1`,
  );
  if (!due) return null;
  store.run("UPDATE schedule_occurrences SET status = 'claimed', claim_expires_at = ?, updated_at = ? WHERE id = ?", [
    store.now(due.maxWallMs + CLAIM_MARGIN_MS),
    store.now(),
    due.id,
  ]);
  const schedule = store.get<Record<string, unknown>>(`${select} WHERE id = ?`, [due.scheduleId]);
  return { schedule: scheduleOf(schedule ?? {}), occurrence: { id: due.id } };
}

function scheduleOf(row: Record<string, unknown>): Schedule {
  return Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null)) as Schedule;
}
