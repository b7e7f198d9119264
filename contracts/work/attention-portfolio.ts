/*
 * Describes, as zod schemas, a snapshot of what work in several chats is waiting for. Job and
 * budget summaries nest inside one summary per chat, and these are gathered into a portfolio with
 * the time it was derived. The objects are strict at each level, so an unknown key fails the parse
 * instead of being dropped. Nullable fields must still be present, with null written out.
 */
import { z } from "zod";
import { AgentControlVerb } from "../control/agent-control.ts";

const Count = z.int().min(0);
/**
 * Keys are free text and an empty record passes, so a reader must be ready for a status that has
 * no entry at all.
 */
const Counts = z.record(z.string(), Count);
const EpochMs = z.int().min(0);

export const LiveJobSummary = z.strictObject({
  jobId: z.string(),
  vendor: z.string(),
  status: z.string(),
  controlState: z.string(),
  isRoot: z.boolean(),
  applicableVerbs: z.array(AgentControlVerb),
});
export type LiveJobSummary = z.infer<typeof LiveJobSummary>;

/**
 * A null `capUsd` differs from 0, which is a valid cap. Fields are checked one by one, so whoever
 * builds the summary must keep the lane counts, `complete` and the verdict in step.
 */
export const MissionBudgetSummary = z.strictObject({
  observedUsd: z.number().min(0),
  /** Only lanes that report what they spend can be counted. */
  reportingLanes: Count,
  totalLanes: Count,
  complete: z.boolean(),
  truncated: z.boolean(),
  silentLanes: z.array(z.string()),
  capUsd: z.number().min(0).nullable(),
  capVerdict: z.enum(["within", "within-partial", "exceeded", "unenforceable"]).nullable(),
  capRefusesDispatch: z.boolean(),
});
export type MissionBudgetSummary = z.infer<typeof MissionBudgetSummary>;

/** What a chat's work waits for. */
export const MissionAttentionSummary = z.strictObject({
  chatId: z.string(),
  status: z.enum(["active", "archived"]),
  scope: z.strictObject({ workspacePath: z.string(), chatId: z.string(), shadowTaskId: z.string().nullable() }),
  objectives: Counts,
  tasks: Counts,
  jobs: z.strictObject({
    queued: Count,
    running: Count,
    live: z.array(LiveJobSummary),
    /** The counts are whole, the list is not. */
    truncated: z.boolean(),
  }),
  attention: z.strictObject({
    pendingApprovals: Count,
    openQuestions: Count,
    questionWindowTruncated: z.boolean(),
    tasksTruncated: z.boolean(),
  }),
  budget: MissionBudgetSummary,
  resume: z.strictObject({
    resumable: z.boolean(),
    vendor: z.string().nullable(),
    rootJobId: z.string().nullable(),
    missing: z.array(z.enum(["vendorSessionId", "vendorSessionVendor", "vendorSessionRootJobId"])),
  }),
  updatedAt: EpochMs,
});
export type MissionAttentionSummary = z.infer<typeof MissionAttentionSummary>;

/**
 * `totalMissions` is carried apart from `missions`, so a list that was cut can still be shown
 * beside a larger total.
 */
export const AttentionPortfolio = z.strictObject({
  derivedAt: EpochMs,
  missions: z.array(MissionAttentionSummary),
  truncated: z.boolean(),
  totalMissions: Count,
});
export type AttentionPortfolio = z.infer<typeof AttentionPortfolio>;
