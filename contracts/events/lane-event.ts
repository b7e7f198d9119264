import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";

/** Something that happened, for the activity trail. `kind` is a word such as "fleet.updated". */
export const LaneEvent = z.strictObject({
  id: z.string(),
  kind: z.string(),
  laneId: z.string(),
  taskId: z.string().nullable(),
  message: z.string(),
  timestamp: IsoTime,
  metadata: z.record(z.string(), z.unknown()),
});
export type LaneEvent = z.infer<typeof LaneEvent>;

/** A memory note was saved whose graph links did not follow. */
export const GRAPH_MIRROR_FAILED_EVENT_KIND = "memory.mirror.failed";
