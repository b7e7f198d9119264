import { z } from "zod";
import { IsoTime } from "../base/iso-time.ts";
import { StreamChunkKind } from "../chat/stream-chunk.ts";

const count = z.int().min(0);
const Lifecycle = z.enum(["starting", "running", "ended"]);
/** ZOVA drives every session that it lists; a person's own terminals are no sessions of a job. */
const Owner = z.literal("zova");

/** An agent's session, as ZOVA supervises it. It has the id of the job that it carries out. */
export const ManagedSession = z.strictObject({
  id: z.string(),
  jobId: z.string(),
  taskId: z.string(),
  vendor: z.string(),
  lifecycle: Lifecycle,
  owner: Owner,
});
export type ManagedSession = z.infer<typeof ManagedSession>;

/** How far a session can be relied on, and gone on with. */
export const SessionRecovery = z.strictObject({
  classification: z.strictObject({
    verdict: z.enum(["live", "unsupervised", "ended"]),
    supervision: z.enum(["runner", "none"]),
    /** Whether the vendor's own session can be opened again. */
    resume: z.enum(["available", "unavailable"]),
    detail: z.string(),
    generation: count,
    eventWatermark: count,
    requiresHumanGate: z.boolean(),
    turnInFlight: z.boolean(),
  }),
  owner: Owner,
});
export type SessionRecovery = z.infer<typeof SessionRecovery>;

export const SessionEvent = z.strictObject({
  cursor: z.int().positive(),
  /** The same for the same event, however often it is read. */
  sourceEventId: z.string(),
  kind: StreamChunkKind,
  text: z.string(),
  at: IsoTime,
});
export type SessionEvent = z.infer<typeof SessionEvent>;

export const SessionFeed = z.strictObject({
  page: z.strictObject({
    snapshot: z.strictObject({
      session: z.strictObject({ jobId: z.string(), zovaSessionId: z.string(), generation: count }),
      lifecycle: Lifecycle,
      owner: Owner,
      health: SessionRecovery.shape.classification.shape.verdict,
      /** The newest event's cursor. */
      watermark: count,
    }),
    events: z.array(SessionEvent),
    nextCursor: count,
    hasMore: z.boolean(),
  }),
  /** Long texts were cut. */
  truncated: z.boolean(),
});
export type SessionFeed = z.infer<typeof SessionFeed>;
