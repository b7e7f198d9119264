/*
 * Stores schedules and turns the passing of their due times into occurrences, which go from due to
 * claimed, may go on to running, and end as done or failed. A pass writes the due rows, a caller
 * claims the oldest one, and that caller's reports then move it along. The stored rule gives the
 * next due time at creation, on resuming and at each pass that finds the schedule due, while a
 * pause clears it. The functions hold nothing in memory between calls: the two tables are all they
 * share.
 */
import { validateModelForVendor } from "@zova/adapters/vendor-capabilities";
import type { Schedule, ScheduleClaim, ScheduleRule } from "@zova/contracts/schedules/schedule";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { existingFolder } from "../chats/existing-folder.ts";
import type { Call } from "../http/call.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { nextDue } from "./next-due.ts";

/** Besides the turn's own time: to make the chat and start the agent. */
const CLAIM_MARGIN_MS = 120_000;

/**
 * Shared by the list and the single read, so both give the same shape. The subquery looks only at
 * occurrences that have ended and takes the one with the latest due_at, so lastStatus is null
 * until a first run is over and isn't disturbed by one that waits or runs. The rule is left out
 * here: ruleOf reads it where it is needed.
 */
const select = `SELECT id, title, objective, workspace_path AS workspacePath, vendor, model, effort, status,
    max_wall_ms AS maxWallMs, max_descendant_wall_ms AS maxDescendantWallMs, next_due_at AS nextDueAt,
    (SELECT status FROM schedule_occurrences WHERE schedule_id = schedules.id AND status IN ('done', 'failed')
     ORDER BY due_at DESC LIMIT 1) AS lastStatus,
    created_at AS createdAt
  FROM schedules`;

export function listSchedules(store: Store): Schedule[] {
  return store.all<Record<string, unknown>>(`${select} ORDER BY id DESC LIMIT 200`).map(scheduleOf);
}

/**
 * An unknown id ends here with a 404, so changeSchedule can rely on the row being there before it
 * reads the rule or writes.
 */
function getSchedule(store: Store, scheduleId: string): Schedule {
  const row = store.get<Record<string, unknown>>(`${select} WHERE id = ?`, [scheduleId]);
  return row ? scheduleOf(row) : refuse(404, "schedule.not_found", "This schedule doesn't exist.");
}

/**
 * Drops the fields that SQL gives as null, such as an unset model or the due time of a paused
 * schedule: { model: null, effort: "high" } becomes { effort: "high" }. Only null goes; 0 and
 * empty text stay.
 */
function scheduleOf(row: Record<string, unknown>): Schedule {
  return Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null)) as Schedule;
}

export function createSchedule(store: Store, input: Call<"createSchedule">["input"]): Schedule {
  const { vendor, model, rule } = input;
  // The refusals stand before the insert, so a schedule whose vendor can't lead its chats never
  // gets a row.
  if (!VENDOR_REGISTRY[vendor].authority.coordinatorSeat) {
    refuse(409, "role.ceiling", `${vendorLabel(vendor)} can't lead a chat: choose another agent.`);
  }
  // Without a model there is nothing to validate: checked stays undefined, the column gets null,
  // and scheduleOf leaves the field out when the row is read.
  const checked = model === undefined ? undefined : validateModelForVendor(vendor, model);
  if (checked?.ok === false) refuse(400, "model.invalid", checked.reason);
  const id = store.newId();
  // The folder check and the first due time are worked out while the row is put together, so if
  // either throws, nothing has been stored.
  store.insert("schedules", {
    id,
    title: input.title,
    objective: input.objective,
    workspace_path: existingFolder(input.workspacePath),
    vendor,
    model: model ?? null,
    effort: input.effort ?? null,
    rule: JSON.stringify(rule),
    status: "active",
    max_wall_ms: input.maxWallMs,
    max_descendant_wall_ms: input.maxDescendantWallMs,
    next_due_at: nextDue(rule, store.now()),
    created_at: store.now(),
  });
  return getSchedule(store, id);
}

export function changeSchedule(store: Store, scheduleId: string, status: Schedule["status"]): Schedule {
  const schedule = getSchedule(store, scheduleId);
  // Without this, activating a schedule that is active already would count its next time afresh
  // from now and could skip one that is due but not yet noted.
  if (schedule.status === status) return schedule;
  // Resuming counts from now, so times that passed during the pause aren't made up for. A paused
  // schedule gets null, which no comparison with next_due_at matches.
  const due = status === "active" ? nextDue(ruleOf(store, scheduleId), store.now()) : null;
  store.run("UPDATE schedules SET status = ?, next_due_at = ? WHERE id = ?", [status, due, scheduleId]);
  // An occurrence that nobody has claimed goes with the pause; left in place it would be handed
  // out right after the schedule is resumed. Claimed and running ones stay, so that their caller
  // can still report.
  if (status === "paused") {
    store.run("DELETE FROM schedule_occurrences WHERE schedule_id = ? AND status = 'due'", [scheduleId]);
  }
  return getSchedule(store, scheduleId);
}

/**
 * The rule is kept as JSON text. Both callers pass the id of a schedule that they have just read.
 */
function ruleOf(store: Store, scheduleId: string): ScheduleRule {
  const schedule = store.get<{ rule: string }>("SELECT rule FROM schedules WHERE id = ?", [scheduleId]);
  return JSON.parse(schedule?.rule ?? "null");
}

/** Makes an occurrence of each schedule whose time has come. Times that were missed, or that come too fast, are one. */
export function noteDueSchedules(store: Store): void {
  // One reading of the time serves the whole pass, so the comparison, the new due times and
  // updated_at agree.
  const now = store.now();
  const due = store.all<{ id: string; dueAt: string }>(
    "SELECT id, next_due_at AS dueAt FROM schedules WHERE status = 'active' AND next_due_at <= ?",
    [now],
  );
  for (const { id, dueAt } of due) {
    // The due time moves on even if no occurrence is made below, or the schedule would match again
    // at every pass. It is counted from now and not from dueAt: after five missed times there is
    // one row, for the first of them, and not five.
    store.run("UPDATE schedules SET next_due_at = ? WHERE id = ?", [nextDue(ruleOf(store, id), now), id]);
    // A schedule has at most one unfinished occurrence from here: a time that comes while one
    // waits or runs is dropped, not queued.
    const waits =
      "SELECT 1 FROM schedule_occurrences WHERE schedule_id = ? AND status IN ('due', 'claimed', 'running')";
    if (store.get(waits, [id])) continue;
    // due_at keeps the planned time, not that of the pass, and the table allows one row for each
    // schedule and planned time.
    store.insert("schedule_occurrences", {
      id: store.newId(),
      schedule_id: id,
      due_at: dueAt,
      status: "due",
      updated_at: now,
    });
  }
}

/** Each due occurrence goes to one caller. When its time runs out without an end it has failed; it never runs twice. */
export function claimDueOccurrence(store: Store): ScheduleClaim | null {
  // The earliest due time goes first, whichever schedule it belongs to. The join brings the time
  // limit and passes over paused schedules.
  const due = store.get<{ id: string; scheduleId: string; maxWallMs: number }>(
    `SELECT occurrence.id, schedule_id AS scheduleId, max_wall_ms AS maxWallMs
     FROM schedule_occurrences AS occurrence JOIN schedules ON schedules.id = schedule_id
     WHERE occurrence.status = 'due' AND schedules.status = 'active' ORDER BY due_at LIMIT 1`,
  );
  if (!due) return null;
  // The new status takes the row out of the query above, so the next caller gets another one. With
  // a limit of 600,000 ms the claim expires 720,000 ms from now, the margin included.
  store.run("UPDATE schedule_occurrences SET status = 'claimed', claim_expires_at = ?, updated_at = ? WHERE id = ?", [
    store.now(due.maxWallMs + CLAIM_MARGIN_MS),
    store.now(),
    due.id,
  ]);
  return { schedule: getSchedule(store, due.scheduleId), occurrence: { id: due.id } };
}

/** An occurrence that has ended stays as it is: its time was over, and nobody may tell it otherwise later. */
export function reportOccurrence(store: Store, report: Call<"updateScheduleOccurrence">["input"]): void {
  // What a report leaves out becomes null. The coalesce below then keeps the stored chat and root
  // job, but error has none: each report replaces it, and one without an error clears it.
  const { scheduleId, occurrenceId, status, chatId = null, rootJobId = null, error = null } = report;
  // While the occurrence is claimed or running its status can change; after that only the same
  // status matches. A repeated "done" therefore succeeds, which lets a caller send its report
  // again, while "failed" after "done" changes no row.
  const changed = store.run(
    `UPDATE schedule_occurrences SET status = @status, chat_id = coalesce(@chatId, chat_id),
       root_job_id = coalesce(@rootJobId, root_job_id), error = @error, updated_at = @now
     WHERE id = @occurrenceId AND schedule_id = @scheduleId AND (status IN ('claimed', 'running') OR status = @status)`,
    { status, chatId, rootJobId, error, now: store.now(), occurrenceId, scheduleId },
  );
  // No changed row means an unknown id, an id of another schedule or an occurrence that the status
  // test kept out; all get the same answer.
  if (!changed) refuse(409, "schedule.occurrence_ended", "This occurrence isn't running.");
}
