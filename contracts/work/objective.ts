/*
 * Describes objectives, the dependencies between tasks and the readiness of a task as zod schemas,
 * each exported one paired with a type inferred from it. Requests come in through the create,
 * update, attach and retire shapes; records and results go out through the others, where
 * ObjectiveWriteResult and ObjectiveGraph both nest Objective. The objects are strict, so an
 * unknown key is refused instead of dropped. Size limits are shared constants, and where a result
 * could be too large the shapes refuse it or say so, instead of passing a shortened list.
 */
import { z } from "zod";
import { addIssue, OffsetTimestamp } from "../base/forms.ts";
import { DependencySatisfactionPolicy } from "./finalization.ts";

/**
 * Both sides of the limit derive from this number: a complete refresh counts up to 2048 tasks, and
 * a truncated one starts at 2049. The id lists and the graph's tasks use it too, so a change here
 * moves them together.
 */
export const OBJECTIVE_TASK_LIMIT = 2048;
export const OBJECTIVE_DEPENDENCY_LIMIT = 8192;
export const READINESS_BLOCKER_LIMIT = 2048;

/**
 * An empty string is no id. Absence is told by null or by leaving the key out, whichever the field
 * permits.
 */
const Id = z.string().min(1).max(1024);

export const ObjectiveStatus = z.enum(["active", "paused", "completed", "cancelled"]);
export type ObjectiveStatus = z.infer<typeof ObjectiveStatus>;

export const ObjectiveStage = z.enum(["planning", "implementation", "review", "verification"]);
export type ObjectiveStage = z.infer<typeof ObjectiveStage>;

/**
 * The chat may be null or missing, but the parent may only be missing: null there is refused. The
 * policy may be left out here, while the Objective that is returned must carry one.
 */
export const ObjectiveCreateRequest = z.strictObject({
  title: z.string().min(3).max(200),
  description: z.string().min(10).max(100_000),
  workspacePath: z.string().min(1).max(4096),
  chatId: Id.nullish(),
  parentObjectiveId: Id.optional(),
  justificationDecisionId: Id,
  dependencySatisfactionPolicy: DependencySatisfactionPolicy.optional(),
});
export type ObjectiveCreateRequest = z.infer<typeof ObjectiveCreateRequest>;

/**
 * The shape accepts each of the four statuses without regard to the present one, so whether a
 * change of status is permitted must be decided by whoever holds the objective.
 */
export const ObjectiveStatusUpdate = z.strictObject({ status: ObjectiveStatus });
export type ObjectiveStatusUpdate = z.infer<typeof ObjectiveStatusUpdate>;

export const TaskAttachRequest = z.strictObject({
  objectiveId: Id,
  justificationDecisionId: Id,
  stage: ObjectiveStage.optional(),
});
export type TaskAttachRequest = z.infer<typeof TaskAttachRequest>;

export const DependencyCreateRequest = z.strictObject({
  prerequisiteTaskId: Id,
  justificationDecisionId: Id,
  satisfactionPolicy: DependencySatisfactionPolicy.optional(),
});
export type DependencyCreateRequest = z.infer<typeof DependencyCreateRequest>;

export const DependencyRetireRequest = z.strictObject({ justificationDecisionId: Id });
export type DependencyRetireRequest = z.infer<typeof DependencyRetireRequest>;

/** As the brain returns it: looser than the request that created it. */
export const Objective = z.strictObject({
  id: Id,
  title: z.string().min(1),
  description: z.string(),
  status: ObjectiveStatus,
  workspacePath: z.string().min(1),
  chatId: Id.nullable(),
  parentObjectiveId: Id.nullable(),
  justificationDecisionId: Id,
  dependencySatisfactionPolicy: DependencySatisfactionPolicy,
  createdAt: OffsetTimestamp,
  updatedAt: OffsetTimestamp,
});
export type Objective = z.infer<typeof Objective>;

/**
 * Zero is in range, so an objective without tasks refreshes as complete with 0 of 0.
 */
const TaskCount = z.int().min(0).max(OBJECTIVE_TASK_LIMIT);

/** An objective with too many tasks is not refreshed in part: no task's readiness is touched. */
export const ReadinessRefresh = z.discriminatedUnion("status", [
  z
    .strictObject({ status: z.literal("complete"), refreshedTaskCount: TaskCount, totalTaskCount: TaskCount })
    .refine(({ refreshedTaskCount, totalTaskCount }) => refreshedTaskCount === totalTaskCount, {
      path: ["refreshedTaskCount"],
      error: "complete refreshes must cover every objective task",
    }),
  z.strictObject({
    status: z.literal("truncated"),
    refreshedTaskCount: z.literal(0),
    totalTaskCount: z.int().min(OBJECTIVE_TASK_LIMIT + 1),
    reason: z.literal("objective_task_limit_exceeded"),
  }),
]);
export type ReadinessRefresh = z.infer<typeof ReadinessRefresh>;

export const ObjectiveWriteResult = z.strictObject({ objective: Objective, readinessRefresh: ReadinessRefresh });
export type ObjectiveWriteResult = z.infer<typeof ObjectiveWriteResult>;

/**
 * The nullable members are still required: a dependency in force states its retirement fields as
 * null and can't leave them out.
 */
export const TaskDependency = z.strictObject({
  id: Id,
  dependentTaskId: Id,
  prerequisiteTaskId: Id,
  creatorPrincipalId: Id,
  justificationDecisionId: Id,
  creatorJobId: Id.nullable(),
  satisfactionPolicy: DependencySatisfactionPolicy,
  createdAt: OffsetTimestamp,
  updatedAt: OffsetTimestamp,
  retiredAt: OffsetTimestamp.nullable(),
  retiringPrincipalId: Id.nullable(),
  retiringJobId: Id.nullable(),
  retirementJustificationDecisionId: Id.nullable(),
});
export type TaskDependency = z.infer<typeof TaskDependency>;

export const ReadinessBlockerKind = z.enum([
  "operator_blocked",
  "objective_inactive",
  "dependency_incomplete",
  "dependency_unfinalized",
  "dependency_abandoned",
  "dependency_uncertain",
  "justification_missing",
]);
export type ReadinessBlockerKind = z.infer<typeof ReadinessBlockerKind>;

export const ReadinessRecovery = z.enum([
  "land_prerequisite_or_retire_edge_and_create_successor",
  "retire_dependency_or_create_successor",
]);
export type ReadinessRecovery = z.infer<typeof ReadinessRecovery>;

/**
 * The recovery is optional for every kind of blocker, and the schema doesn't tie a certain
 * recovery to a certain kind. A reader must cope with its absence.
 */
export const ReadinessBlocker = z.strictObject({
  kind: ReadinessBlockerKind,
  sourceId: Id,
  recovery: ReadinessRecovery.optional(),
});
export type ReadinessBlocker = z.infer<typeof ReadinessBlocker>;

export const TaskReadinessState = z.enum(["ready", "not_ready", "completed", "legacy_unscoped"]);
export type TaskReadinessState = z.infer<typeof TaskReadinessState>;

/**
 * The shape checks each member by itself; the refinement then checks that the state agrees with
 * the blockers and with the objective.
 */
export const TaskReadiness = z
  .strictObject({
    state: TaskReadinessState,
    taskId: Id,
    objectiveId: Id.nullable(),
    blockers: z.array(ReadinessBlocker).max(READINESS_BLOCKER_LIMIT),
  })
  .superRefine(({ state, objectiveId, blockers }, context) => {
    // Comparing two booleans refuses both mismatches at once: not_ready with an empty list, and
    // ready, completed or legacy_unscoped with even one blocker.
    if ((state === "not_ready") !== blockers.length > 0) {
      addIssue(context, ["blockers"], "only not_ready results carry blockers");
    }
    // The same two-way test: legacy_unscoped with an objective is refused, and so is a ready
    // result with null. It doesn't depend on the test above, so one value can collect both issues.
    if ((state === "legacy_unscoped") !== (objectiveId === null)) {
      addIssue(context, ["objectiveId"], "only legacy_unscoped results omit objectiveId");
    }
  });
export type TaskReadiness = z.infer<typeof TaskReadiness>;

const TaskIds = z.array(Id).max(OBJECTIVE_TASK_LIMIT);

/**
 * Because truncated can only be false, a partial listing can't be expressed. A list of 2049 ids
 * fails to parse instead of being cut to 2048.
 */
export const TaskDependencyListing = z.strictObject({
  taskId: Id,
  objectiveId: Id.nullable(),
  prerequisiteTaskIds: TaskIds,
  dependentTaskIds: TaskIds,
  truncated: z.literal(false),
});
export type TaskDependencyListing = z.infer<typeof TaskDependencyListing>;

/**
 * Parsing checks shape and size alone. It doesn't compare the task ids in the dependencies with
 * those in the tasks, so code that walks the graph must handle an id that it doesn't find.
 */
export const ObjectiveGraph = z.strictObject({
  objective: Objective,
  tasks: z
    .array(z.strictObject({ id: Id, status: z.string().min(1).max(64), stage: ObjectiveStage.nullable() }))
    .max(OBJECTIVE_TASK_LIMIT),
  dependencies: z.array(TaskDependency).max(OBJECTIVE_DEPENDENCY_LIMIT),
  truncated: z.literal(false),
});
export type ObjectiveGraph = z.infer<typeof ObjectiveGraph>;
