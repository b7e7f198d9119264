/*
 * Compares a readiness verdict with the evidence reported beside it and adds zod issues where they
 * disagree. A task goes through checkReadyShape, which acts only when the task claims to be ready.
 * A mission goes through checkMissionShape, which tests its listing in any state and then, for a
 * ready mission, the verdict as well. The mission check reads its tasks' verdicts but does not run
 * the task check on them, so each has to be applied in its own place. Nothing is thrown or
 * returned; the context collects the result.
 */
import type { z } from "zod";
import { compareCodeUnits } from "../base/canonical-json.ts";
import { addIssue, valuesAreUnique } from "../base/forms.ts";

// A reader must never see "ready" where the evidence says otherwise: a report whose verdict contradicts any of its own
// evidence is refused whole. These are the members that the checks read.

interface Readiness {
  /**
   * Only "ready_for_human_merge" sets off the evidence checks. "finalized" is the one other state
   * that a task may have inside a ready mission.
   */
  state: "ready_for_human_merge" | "blocked" | "unknown" | "finalized";
  reasons: readonly string[];
  mergeApprovalIds: readonly string[];
}

type EvidenceStatus = "available" | "unknown" | "refused";

/**
 * Supports ready only as "available" with a null reason; an available block that still gives a
 * reason counts against it.
 */
interface Evidence {
  status: EvidenceStatus;
  reason: string | null;
}

/**
 * Many members may be null because a task that is not ready can lack the evidence. For a ready
 * task most of those nulls are refused, while executionStatus, leaseExpiresAt and
 * finalization.active must be null.
 */
export interface TaskReadinessEvidence {
  selection: { chatId: string; taskId: string };
  sourceStable: boolean;
  artifact: {
    artifactDigest: string;
    sourceCommit: string;
    baseCommit: string;
    contributorCoverage: "complete" | "unknown";
  } | null;
  readiness: Readiness;
  independentReview: Evidence & { covered: boolean | null; reviewId: string | null; reviewerJobId: string | null };
  graphCertification: Evidence & {
    verdict: "no-op" | "graph-certified" | null;
    artifactDigest: string | null;
    baselineCommit: string | null;
    headCommit: string | null;
    changedFileCount: number | null;
  };
  checks: Evidence & {
    source: "github" | "unavailable";
    result: "success" | "failure" | "pending" | "unknown";
    complete: boolean;
    sourceCommit: string | null;
    baseCommit: string | null;
    artifactDigest: string | null;
    mergeability: "mergeable" | "conflicting" | "unknown";
    repository: object | null;
    pullNumber: number | null;
    observedChecks: number;
  };
  merge: Evidence & {
    approvalId: string | null;
    approvalStatus: string | null;
    executionStatus: string | null;
    leaseExpiresAt: number | null;
    liveWriterCount: number;
    nonMergePendingCount: number;
    repositoryLeaseActive: boolean;
  };
  finalization: Evidence & { active: object | null; historyTruncated: boolean; teardownStatus: string | null };
}

/**
 * tasks may be a part of the whole: totalTasks counts them all, and truncated must say whether
 * some are left out.
 */
export interface MissionReadinessEvidence {
  chatId: string;
  sourceStable: boolean;
  totalTasks: number;
  truncated: boolean;
  excludedCanonicalShadowCount: number;
  exclusionReason: string | null;
  tasks: readonly TaskReadinessEvidence[];
  attention: {
    status: EvidenceStatus;
    nonMergePendingCount: number;
    liveWriterCount: number;
    openQuestions: number;
    questionWindowTruncated: boolean;
    tasksTruncated: boolean;
  };
  readiness: Readiness;
}

/**
 * Asks only for a readiness member, so it serves tasks and missions alike.
 */
const isReady = ({ readiness }: { readiness: Readiness }) => readiness.state === "ready_for_human_merge";

/**
 * A null artifact is reported by itself, at its own path, because the other conditions compare
 * against its digest and commits and could not be judged without them.
 */
export function checkReadyShape(task: TaskReadinessEvidence, context: z.RefinementCtx): void {
  if (!isReady(task)) return;
  if (!task.artifact) addIssue(context, ["artifact"], "Ready requires exact artifact evidence");
  else if (!evidenceSupportsReady(task, task.artifact)) {
    addIssue(context, ["readiness"], "Ready contradicts its source evidence");
  }
}

/**
 * Every condition is computed before any is judged, so an expression added to the list must cope
 * with null by itself, as changedFileCount does with its fallback to 0. The answer is one boolean;
 * the issue does not tell which condition failed.
 */
function evidenceSupportsReady(
  task: TaskReadinessEvidence,
  artifact: NonNullable<TaskReadinessEvidence["artifact"]>,
): boolean {
  const { readiness, independentReview, graphCertification, checks, merge, finalization } = task;
  // These three are the reference: the certification and the checks must name the same digest and
  // commits, or they speak of some other artifact.
  const { artifactDigest, sourceCommit, baseCommit } = artifact;
  return [
    task.sourceStable,
    artifact.contributorCoverage === "complete",
    readiness.reasons.length === 0,
    readiness.mergeApprovalIds.length === 1 && readiness.mergeApprovalIds[0] === merge.approvalId,

    [independentReview, graphCertification, checks, merge, finalization].every(
      ({ status, reason }) => status === "available" && reason === null,
    ),

    independentReview.covered === true,
    independentReview.reviewId !== null,
    independentReview.reviewerJobId !== null,

    graphCertification.verdict === "graph-certified",
    (graphCertification.changedFileCount ?? 0) > 0,
    graphCertification.artifactDigest === artifactDigest,
    // The artifact is built on the primary head that was certified.
    graphCertification.baselineCommit === baseCommit,
    graphCertification.headCommit === baseCommit,

    checks.complete,
    checks.result === "success",
    checks.source === "github",
    checks.observedChecks > 0,
    checks.repository !== null,
    checks.pullNumber !== null,
    checks.sourceCommit === sourceCommit,
    checks.artifactDigest === artifactDigest,
    checks.baseCommit === baseCommit,
    checks.mergeability === "mergeable",

    merge.approvalStatus === "pending",
    merge.executionStatus === null,
    merge.leaseExpiresAt === null,
    !merge.repositoryLeaseActive,
    merge.liveWriterCount === 0,
    merge.nonMergePendingCount === 0,

    finalization.active === null,
    !finalization.historyTruncated,
    finalization.teardownStatus === null || finalization.teardownStatus === "idle",
  ].every(Boolean);
}

export function checkMissionShape(mission: MissionReadinessEvidence, context: z.RefinementCtx): void {
  const { tasks, totalTasks } = mission;
  // With 2 tasks listed, a total of 5 demands truncated: true, a total of 2 demands false, and a
  // total of 1 is refused. An exclusion reason must be given exactly when the excluded count is
  // not zero. A mission without tasks can pass.
  const coordinatesAgree = [
    tasks.every((task) => task.selection.chatId === mission.chatId),
    valuesAreUnique(tasks.map((task) => task.selection.taskId)),
    totalTasks >= tasks.length,
    mission.truncated === totalTasks > tasks.length,
    (mission.exclusionReason === null) === (mission.excludedCanonicalShadowCount === 0),
  ].every(Boolean);
  if (!coordinatesAgree) {
    addIssue(context, [], "Mission coordinates or bounds contradict the source listing");
  }
  // Runs even when the listing was refused, so one mission can get both issues.
  if (isReady(mission)) checkReadyMissionShape(mission, context);
}

/**
 * Does not look at the mission's own state; the caller must already know that it claims to be
 * ready.
 */
export function checkReadyMissionShape(mission: MissionReadinessEvidence, context: z.RefinementCtx): void {
  const { tasks, attention, readiness } = mission;
  // Finalized tasks drop out here, so their approval ids must not appear in the mission's list.
  const readyTasks = tasks.filter(isReady);
  const approvalIds = readyTasks.flatMap((task) => task.readiness.mergeApprovalIds);
  // A ready task is required explicitly, because the test over all tasks also holds for an empty
  // list or one with finalized tasks only. The mission's approval ids must be those of its ready
  // tasks, no more and no fewer, in any order.
  const supportsReady = [
    mission.sourceStable,
    !mission.truncated,
    readyTasks.length > 0,
    tasks.every((task) => task.sourceStable && (isReady(task) || task.readiness.state === "finalized")),

    attention.status === "available",
    attention.nonMergePendingCount === 0,
    attention.liveWriterCount === 0,
    attention.openQuestions === 0,
    !attention.questionWindowTruncated,
    !attention.tasksTruncated,

    valuesAreUnique(approvalIds),
    sortedText(approvalIds) === sortedText(readiness.mergeApprovalIds),
  ].every(Boolean);
  if (!supportsReady) addIssue(context, ["readiness"], "Ready contradicts mission source evidence");
}

/**
 * toSorted leaves the given list untouched. JSON keeps the borders between ids and any repeats, so
 * ["a,b"] and ["a","b"] stay different.
 */
const sortedText = (ids: readonly string[]) => JSON.stringify(ids.toSorted(compareCodeUnits));
