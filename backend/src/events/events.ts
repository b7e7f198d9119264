/*
 * Writes events to the events table and reads them back, newest first. Metadata is stored as JSON
 * text and parsed again on reading, so callers on both sides deal with plain objects.
 */
import type { LaneEvent } from "@zova/contracts/events/lane-event";
import type { Store } from "../storage/store.ts";
import { where } from "../storage/where.ts";

interface NewEvent {
  kind: LaneEvent["kind"];
  /** Who or what it came from: an agent's lane, or "operator". */
  laneId: string;
  message: string;
  taskId?: string | null;
  chatId?: string | null;
  jobId?: string | null;
  metadata?: Record<string, unknown>;
}

/**
 * The id and the time come from the store, not the caller. Missing links to a task, chat or job
 * are stored as null, and missing metadata as an empty object.
 */
export function recordEvent(store: Store, event: NewEvent): void {
  store.insert("events", {
    id: store.newId(),
    kind: event.kind,
    lane_id: event.laneId,
    task_id: event.taskId ?? null,
    chat_id: event.chatId ?? null,
    job_id: event.jobId ?? null,
    message: event.message,
    metadata: JSON.stringify(event.metadata ?? {}),
    at: store.now(),
  });
}

interface EventQuery {
  chatId?: string | undefined;
  taskId?: string | undefined;
  kind?: string | undefined;
  limit: number;
}

export function listEvents(store: Store, { chatId, taskId, kind, limit }: EventQuery): LaneEvent[] {
  const { condition, values } = where({ chat_id: chatId, task_id: taskId, kind });
  // Ordered by seq and not by time, so events recorded in the same instant still have a fixed
  // order.
  const rows = store.all<Omit<LaneEvent, "metadata"> & { metadata: string }>(
    `SELECT id, kind, lane_id AS laneId, task_id AS taskId, message, at AS timestamp, metadata
     FROM events WHERE ${condition} ORDER BY seq DESC LIMIT @limit`,
    { ...values, limit },
  );
  return rows.map((row) => ({ ...row, metadata: JSON.parse(row.metadata) }));
}
