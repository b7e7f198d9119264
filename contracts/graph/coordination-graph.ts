/*
 * Defines what goes into the coordination graph, how it is asked for and what an answer looks
 * like. Changes to source rows are described as outbox events, and nodes and edges carry the
 * projection version that they were made under. A partition says how far a reader sees, with
 * stricter rules for agents than for operators. A request picks one of three views, and the answer
 * pairs a header on currency and completeness with optional data. Lists and texts are bounded
 * throughout, mostly by the constants at the top or by the size of the enum that they draw from.
 */
import { z } from "zod";
import { addIssue, OffsetTimestamp } from "../base/forms.ts";

// How the crew's work hangs together: tasks, jobs, sessions, claims, messages and what came of them, joined by typed
// edges. Every answer says how current and how complete it is.

export const CCG_PROJECTION_NAME = "ccg";
/**
 * Part of the projection id, here "ccg/3", and required literally in the header, in nodes and in
 * edges. Raising it makes records with the former number fail to parse, so stored ones have to be
 * projected anew.
 */
export const CCG_PROJECTION_VERSION = 3;
export const CCG_PROJECTION_ID = `${CCG_PROJECTION_NAME}/${CCG_PROJECTION_VERSION}` as const;
export const CCG_SCOPE_ID_MAX = 1024;
export const CCG_NODE_ID_MAX = 2048;
/**
 * Holds for each list of a fence separately, not for all of them together.
 */
export const CCG_FENCE_MAX_IDS = 4096;
export const CCG_MAX_NODES = 500;
export const CCG_MAX_EDGES = 2000;

const ScopeId = z.string().min(1).max(CCG_SCOPE_ID_MAX);
const NodeId = z.string().min(1).max(CCG_NODE_ID_MAX);
/**
 * Zero is a valid count; negative numbers and fractions are refused.
 */
const Count = z.int().min(0);
const Version = z.literal(CCG_PROJECTION_VERSION);

/** The labels keep their "V1" whatever the version of the projection. */
export const CcgNodeLabel = z.enum([
  "CcgV1Task",
  "CcgV1Job",
  "CcgV1FleetAgent",
  "CcgV1Lane",
  "CcgV1Session",
  "CcgV1Generation",
  "CcgV1Claim",
  "CcgV1Coordinate",
  "CcgV1Message",
  "CcgV1RoleScope",
  "CcgV1Handoff",
  "CcgV1ContextFrame",
  "CcgV1ContextDelivery",
  "CcgV1ArtifactRef",
  "CcgV1Decision",
  "CcgV1Attention",
  "CcgV1OwedWork",
  "CcgV1Review",
]);
export type CcgNodeLabel = z.infer<typeof CcgNodeLabel>;

/**
 * Adding a kind also raises the caps that are taken from this enum's options: edge filters, edge
 * coverage and the hidden kinds of a frontier node.
 */
export const CcgEdgeKind = z.enum([
  "JOB_EXECUTES_TASK",
  "PARENT_OF",
  "ROOT_OF",
  "SEAT_EXECUTED_JOB",
  "SESSION_FOR_TASK",
  "SESSION_HAS_GENERATION",
  "GENERATION_DRIVEN_BY_JOB",
  "CLAIMED_BY",
  "CLAIMS_COORDINATE",
  "SENT_BY",
  "ADDRESSED_TO_JOB",
  "ADDRESSED_TO_ROLE",
  "OBSERVED_BY",
  "ACKED_BY",
  "HANDOFF_FOR_TASK",
  "HANDOFF_FROM_LANE",
  "HANDOFF_TO_LANE",
  "HANDOFF_SEEDED_JOB",
  "HANDOFF_PRODUCED_BY",
  "FRAME_FOR_JOB",
  "FRAME_FOR_TASK",
  "EVALUATED_IN_FRAME",
  "EXPOSED_IN_FRAME",
  "DELIVERY_OF_FRAME",
  "DELIVERED_TO_SESSION",
  "DELIVERED_TO_JOB",
  "DECISION_FOR_TASK",
  "DECISION_AUTHORED_BY_JOB",
  "FRAME_AVAILABLE_TO_DECISION",
  "REQUIRES_ATTENTION",
  "DEPENDS_ON",
  "REPLIES_TO",
  "ANNOUNCES_NOTE",
  "CITES_NOTE",
  "OWED_FOR_TASK",
  "OWED_REQUESTED_BY_LANE",
  "OWED_TO_LANE",
  "OWED_PRODUCED_BY",
  "OWED_HELD_BY",
  "OWED_SUPERSEDES",
  "OWED_CLOSED_BY",
  "REVIEW_FOR_TASK",
  "REVIEWED_BY",
  "REVIEW_OF_ASSIGNMENT",
]);
export type CcgEdgeKind = z.infer<typeof CcgEdgeKind>;

/** The brain's tables from which the graph is fed. */
export const CcgSourceKind = z.enum([
  "task",
  "task_dependency",
  "work_checkout",
  "dispatch_job",
  "agent",
  "lane",
  "crew_role_binding",
  "lane_session",
  "session_event",
  "session_gap",
  "file_claim",
  "peer_message",
  "peer_inbox_cursor",
  "peer_channel",
  "peer_message_ack",
  "handoff",
  "context_frame",
  "context_exposure",
  "context_frame_delivery",
  "memory_decision",
  "memory_offer",
  "memory_edge",
  "approval_request",
  "question_event",
  "owed_work_item",
  "owed_work_observation",
  "work_disposition",
  "work_closure_head",
  "work_review",
  "work_review_assignment",
]);
export type CcgSourceKind = z.infer<typeof CcgSourceKind>;

/** What an answer may declare that it leaves out. */
export const CcgOmission = z.enum([
  "message_code_refs_not_projected",
  "external_sender_not_projected",
  "work_checkouts_not_projected",
  "delivery_generation_not_recorded",
  "session_lifecycle_outbox_pending",
  "memory_decision_outbox_pending",
  "result_truncated",
  "projection_rebuilding",
  "projection_failed",
  "projection_missing",
  "projection_version_mismatch",
  "outbox_unreadable",
  "count_reconciliation_failed",
  "dangling_reference_edges_omitted",
  "question_spine_window_truncated",
  "partition_fence_truncated",
  "handoff_producer_unknown",
  "work_evidence_refs_not_projected",
]);
export type CcgOmission = z.infer<typeof CcgOmission>;

/**
 * The cap equals the number of labels, so a filter can name each one once. Repeats aren't refused
 * as such; they only use up the room.
 */
const AllLabels = z.array(CcgNodeLabel).max(CcgNodeLabel.options.length);
const AllEdgeKinds = z.array(CcgEdgeKind).max(CcgEdgeKind.options.length);

/** One change to project. */
export const CcgOutboxEvent = z.strictObject({
  sourceKind: CcgSourceKind,
  sourceId: NodeId,
  operation: z.enum(["upsert", "delete"]),
  workspacePath: ScopeId.optional(),
  chatId: ScopeId.optional(),
  taskId: ScopeId.optional(),
  rootJobId: ScopeId.optional(),
});
export type CcgOutboxEvent = z.infer<typeof CcgOutboxEvent>;

/**
 * Required in every answer, even one without data, so a reader can tell a missing or rebuilding
 * projection from an empty graph. The two timestamps must be present but may be null.
 */
export const CcgProjectionHeader = z.strictObject({
  name: z.literal(CCG_PROJECTION_NAME),
  version: Version,
  status: z.enum(["ready", "rebuilding", "failed", "missing"]),
  sourceRevision: Count,
  appliedRevision: Count,
  lagEvents: Count,
  oldestPendingAt: OffsetTimestamp.nullable(),
  projectedAt: OffsetTimestamp.nullable(),
  completeness: z.enum(["complete", "partial", "unknown"]),
  truncated: z.boolean(),
  omissions: z.array(CcgOmission).max(CcgOmission.options.length),
});
export type CcgProjectionHeader = z.infer<typeof CcgProjectionHeader>;

/**
 * The fence has ten such lists, so it can hold up to 10 × 4096 = 40,960 ids. None of the lists is
 * optional: a label of which nothing may be seen gets an empty list.
 */
const FencedNodeIds = z.array(NodeId).max(CCG_FENCE_MAX_IDS);

/** The very nodes that an agent may see. */
export const CcgExactFence = z.strictObject({
  CcgV1Task: FencedNodeIds,
  CcgV1Job: FencedNodeIds,
  CcgV1Session: FencedNodeIds,
  CcgV1Generation: FencedNodeIds,
  CcgV1Claim: FencedNodeIds,
  CcgV1Coordinate: FencedNodeIds,
  CcgV1Message: FencedNodeIds,
  CcgV1RoleScope: FencedNodeIds,
  CcgV1ContextFrame: FencedNodeIds,
  CcgV1ContextDelivery: FencedNodeIds,
});
export type CcgExactFence = z.infer<typeof CcgExactFence>;

/**
 * The partition's scope lists are required too, and an empty one is valid for either tier.
 */
const FencedScopeIds = z.array(ScopeId).max(CCG_FENCE_MAX_IDS);

/** How far a reader sees. */
export const CcgPartition = z
  .strictObject({
    tier: z.enum(["operator", "agent"]),
    scope: z.enum(["machine", "workspace", "chat", "mission", "task", "job"]),
    machineWide: z.boolean(),
    chatIds: FencedScopeIds,
    workspacePaths: FencedScopeIds,
    taskIds: FencedScopeIds,
    jobIds: FencedScopeIds,
    rootJobIds: FencedScopeIds,
    sessionIds: FencedScopeIds,
    exact: CcgExactFence.optional(),
    fenceTruncated: z.boolean().optional(),
  })
  .superRefine(({ tier, machineWide, exact }, context) => {
    // Independent of the scope: "machine" as scope is admitted for an agent, but the machineWide
    // flag is not. The empty path puts the issue on the partition as a whole.
    if (tier === "agent" && machineWide) {
      addIssue(context, [], "an agent partition can never be machine-wide");
    }
    // True when just one of the two holds, so it catches both mistakes: an agent without an exact
    // fence, and an operator with one. An agent that is machine-wide and has no fence gets this
    // issue as well as the one above.
    if ((tier === "agent") !== (exact !== undefined)) {
      addIssue(
        context,
        [],
        "the agent tier carries the exact node-id fence; the operator tier fences by partition keys",
      );
    }
  });
export type CcgPartition = z.infer<typeof CcgPartition>;

/**
 * Every key may be absent, so {} parses. A view that can't do without a key makes it required by
 * extending this schema, as "roots" does with chatId.
 */
export const CcgQueryScope = z.strictObject({
  chatId: ScopeId.optional(),
  workspacePath: ScopeId.optional(),
  missionId: ScopeId.optional(),
  taskId: ScopeId.optional(),
  jobId: ScopeId.optional(),
});
export type CcgQueryScope = z.infer<typeof CcgQueryScope>;

/**
 * The view decides which other keys are allowed, because each variant is strict: a limit sent with
 * "roots" is refused, not ignored. A neighbourhood must state its seeds, though the list may be
 * empty, and a depth of 1 or 2. Its maxNodes and maxEdges may be 0, while the limit of an overview
 * starts at 1.
 */
export const CoordinationGraphRequest = z.discriminatedUnion("view", [
  z.strictObject({
    view: z.literal("overview"),
    scope: CcgQueryScope.optional(),
    limit: z.int().min(1).max(CCG_MAX_NODES).optional(),
  }),
  z.strictObject({ view: z.literal("roots"), scope: CcgQueryScope.extend({ chatId: ScopeId }) }),
  z.strictObject({
    view: z.literal("neighbourhood"),
    scope: CcgQueryScope.optional(),
    seeds: z.array(z.strictObject({ label: CcgNodeLabel, id: NodeId })).max(16),
    depth: z.union([z.literal(1), z.literal(2)]),
    maxNodes: z.int().min(0).max(150).optional(),
    maxEdges: z.int().min(0).max(600).optional(),
    labels: AllLabels.optional(),
    edgeKinds: AllEdgeKinds.optional(),
  }),
]);
export type CoordinationGraphRequest = z.infer<typeof CoordinationGraphRequest>;

/**
 * Must be given, if only as null. The empty string is refused, so null is the one way to say that
 * there is no value.
 */
const Word = z.string().min(1).max(64).nullable();

/**
 * One flat shape serves all labels. A member that doesn't apply to a label is still required and
 * has to be null; leaving it out fails the parse.
 */
export const CcgNode = z.strictObject({
  label: CcgNodeLabel,
  id: NodeId,
  projectionVersion: Version,
  workspacePath: ScopeId.nullable(),
  chatId: ScopeId.nullable(),
  taskId: ScopeId.nullable(),
  rootJobId: ScopeId.nullable(),
  status: Word,
  kind: Word,
  vendor: Word,
  role: Word,
  ordinal: z.int().nullable(),
  generation: z.int().nullable(),
  at: OffsetTimestamp.nullable(),
});
export type CcgNode = z.infer<typeof CcgNode>;

/**
 * Both ends are named by label and id, so an edge can be read without looking up its nodes. The
 * source row is kept with it, which lets an edge be traced back to the record that it came from.
 */
export const CcgEdge = z.strictObject({
  kind: CcgEdgeKind,
  from: NodeId,
  fromLabel: CcgNodeLabel,
  to: NodeId,
  toLabel: CcgNodeLabel,
  /** The row that produced the edge. */
  sourceKind: CcgSourceKind,
  sourceId: NodeId,
  projectionVersion: Version,
  at: OffsetTimestamp.nullable(),
});
export type CcgEdge = z.infer<typeof CcgEdge>;

/**
 * Sets the total beside what was returned, per label and per edge kind, so a reader can see what a
 * limited answer lacks. With a total of 40 and 10 returned, 30 nodes of that label are absent.
 */
export const CcgCoverage = z.strictObject({
  nodes: z
    .array(z.strictObject({ label: CcgNodeLabel, total: Count, returned: Count }))
    .max(CcgNodeLabel.options.length),
  edges: z
    .array(z.strictObject({ kind: CcgEdgeKind, total: Count, inSample: Count, returned: Count }))
    .max(CcgEdgeKind.options.length),
});
export type CcgCoverage = z.infer<typeof CcgCoverage>;

/**
 * Only the header is required, so an answer can report the state of the projection and carry no
 * graph at all. In the frontier, a kind with nothing hidden must be left out, since a count starts
 * at 1.
 */
export const CoordinationGraphAnswer = z.strictObject({
  projection: CcgProjectionHeader,
  data: z
    .strictObject({
      nodes: z.array(CcgNode).max(CCG_MAX_NODES),
      edges: z.array(CcgEdge).max(CCG_MAX_EDGES),
      totalNodes: Count,
      totalEdges: Count,
      coverage: CcgCoverage.optional(),
    })
    .optional(),
  /** Nodes at the edge of the answer, with the edges that it doesn't show. */
  frontier: z
    .array(
      z.strictObject({
        id: NodeId,
        hidden: z.array(z.strictObject({ kind: CcgEdgeKind, count: z.int().min(1) })).max(CcgEdgeKind.options.length),
      }),
    )
    .max(150)
    .optional(),
});
export type CoordinationGraphAnswer = z.infer<typeof CoordinationGraphAnswer>;
