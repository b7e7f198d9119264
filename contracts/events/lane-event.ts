/*
 * Defines the entries of the activity trail: a closed list of kinds and the strict record that
 * carries one of them, with free-form metadata under string keys.
 */
import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

/** A memory note was saved whose graph links did not follow. */
export const GRAPH_MIRROR_FAILED_EVENT_KIND = "memory.mirror.failed";

/**
 * `as const` keeps every text a literal type through the spreads, so LaneEventKind is a union of
 * these kinds and not plain string.
 */
export const LaneEventKind = z.enum([
  ...["task.started", "task.progress", "task.blocked", "task.completed"],
  ...["approval.requested", "approval.auto", "handoff.created"],
  ...["workflow.proposed", "workflow.applied", "workflow.step.started", "workflow.step.completed"],
  ...["loop.iteration", "loop.escalated", "loop.stopped"],
  ...["lane.profile.updated", "harness.updated", "workflow.template.updated", "fleet.updated"],
  GRAPH_MIRROR_FAILED_EVENT_KIND,
] as const);
export type LaneEventKind = z.infer<typeof LaneEventKind>;

/** Something that happened, for the activity trail. */
export const LaneEvent = z.strictObject({
  id: z.string(),
  kind: LaneEventKind,
  laneId: z.string(),
  taskId: z.string().nullable(),
  message: z.string(),
  timestamp: IsoTime,
  metadata: z.record(z.string(), z.unknown()),
});
export type LaneEvent = z.infer<typeof LaneEvent>;
