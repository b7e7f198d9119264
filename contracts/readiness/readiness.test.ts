/*
 * Feeds the readiness checks one sound sample and many small departures from it, and compares the
 * exact list of issues that comes back. Each table row names a change and the refusals it must
 * cause, so a check that reports too much fails just like one that reports too little. The task
 * sample is reused inside the mission sample. The last table covers the text patterns for reports.
 */
import { expect, test } from "vitest";
import { z } from "zod";
import { withValueAt } from "../sample-refusals.ts";
import { checkReportStrings } from "./report-strings.ts";
import { checkMissionShape, checkReadyShape } from "./shape.ts";

/**
 * z.custom without a predicate accepts every value, so the issues can come only from the check
 * under test. An issue is written as its dotted path, a colon and its message; a value that passes
 * gives an empty list.
 */
function refusals<Value>(check: (value: Value, context: z.RefinementCtx) => void, value: unknown): string[] {
  const issues = z.custom<Value>().superRefine(check).safeParse(value).error?.issues ?? [];
  return issues.map((issue) => `${issue.path.join(".")}: ${issue.message}`);
}

/**
 * The one combination of status and reason that supports a ready verdict; it is spread into each
 * evidence block below.
 */
const held = { status: "available", reason: null };
/**
 * Every condition for a ready task holds here. The certified head is "base" and not "source",
 * because certification is compared with the artifact's base commit.
 */
const readyTask = {
  selection: { chatId: "chat-1", taskId: "task-1", jobId: null },
  sourceStable: true,
  artifact: { artifactDigest: "digest", sourceCommit: "source", baseCommit: "base", contributorCoverage: "complete" },
  readiness: { state: "ready_for_human_merge", reasons: [], mergeApprovalIds: ["approval-1"] },
  independentReview: { ...held, covered: true, reviewId: "review-1", reviewerJobId: "job-3" },
  graphCertification: {
    ...held,
    verdict: "graph-certified",
    artifactDigest: "digest",
    baselineCommit: "base",
    headCommit: "base",
    changedFileCount: 2,
  },
  checks: {
    ...held,
    source: "github",
    result: "success",
    complete: true,
    sourceCommit: "source",
    baseCommit: "base",
    artifactDigest: "digest",
    mergeability: "mergeable",
    repository: { owner: "zova", repo: "desktop" },
    pullNumber: 7,
    observedChecks: 3,
  },
  merge: {
    ...held,
    approvalId: "approval-1",
    approvalStatus: "pending",
    executionStatus: null,
    leaseExpiresAt: null,
    liveWriterCount: 0,
    nonMergePendingCount: 0,
    repositoryLeaseActive: false,
  },
  finalization: { ...held, active: null, historyTruncated: false, teardownStatus: "idle" },
};

// The first row changes nothing. The second makes the task blocked, which ends the check at once.
// A null artifact has its own message, and the remaining rows each break one condition and share a
// single message.
test.each<[string, unknown, string[]]>([
  ["sourceStable", true, []],
  ["readiness.state", "blocked", []],
  ["artifact", null, ["artifact: Ready requires exact artifact evidence"]],
  ...(
    [
      ["graphCertification.headCommit", "source"],
      ["graphCertification.changedFileCount", null],
      ["readiness.mergeApprovalIds", ["approval-1", "approval-2"]],
      ["independentReview.status", "unknown"],
      ["checks.reason", "stale"],
      ["checks.observedChecks", 0],
      ["merge.liveWriterCount", 1],
      ["finalization.teardownStatus", "retiring"],
    ] as const
  ).map(([path, value]): [string, unknown, string[]] => [
    path,
    value,
    ["readiness: Ready contradicts its source evidence"],
  ]),
])("a ready task whose %s is %j", (path, value, expected) => {
  expect(refusals(checkReadyShape, withValueAt(readyTask, path.split("."), value))).toEqual(expected);
});

/**
 * A second task needs its own task id and its own approval id, since a repeat of either is
 * refused. Its merge block still names "approval-1", which the mission check does not read.
 */
const secondTask = {
  ...readyTask,
  selection: { chatId: "chat-1", taskId: "task-2", jobId: null },
  readiness: { ...readyTask.readiness, mergeApprovalIds: ["approval-2"] },
};
/**
 * The approval ids stand in the reverse order of the tasks, which shows that order does not count.
 */
const readyMission = {
  chatId: "chat-1",
  sourceStable: true,
  totalTasks: 2,
  truncated: false,
  excludedCanonicalShadowCount: 0,
  exclusionReason: null,
  tasks: [readyTask, secondTask],
  attention: {
    status: "available",
    nonMergePendingCount: 0,
    liveWriterCount: 0,
    openQuestions: 0,
    questionWindowTruncated: false,
    tasksTruncated: false,
  },
  readiness: { state: "ready_for_human_merge", reasons: [], mergeApprovalIds: ["approval-2", "approval-1"] },
};
/**
 * Starts with a colon because the issue is put on the mission itself, whose path is empty.
 */
const badListing = ": Mission coordinates or bounds contradict the source listing";
const notReady = "readiness: Ready contradicts mission source evidence";

// Listing and verdict are judged separately. Five tasks in total with two listed contradicts
// truncated: false; once truncated is true the listing agrees, but a cut list cannot support
// ready. Listing the same task twice breaks both, through its task id and its approval id.
test.each<[Record<string, unknown>, string[]]>([
  [{}, []],
  [{ totalTasks: 5 }, [badListing]],
  [{ totalTasks: 5, truncated: true }, [notReady]],
  [{ tasks: [readyTask, readyTask] }, [badListing, notReady]],
  [{ exclusionReason: "canonical_shadow_without_authoring_or_merge" }, [badListing]],
  [{ readiness: { ...readyMission.readiness, mergeApprovalIds: ["approval-1", "approval-1"] } }, [notReady]],
  [{ attention: { ...readyMission.attention, openQuestions: 1 } }, [notReady]],
])("a ready mission with %j", (changes, expected) => {
  // The spread is shallow, so a row that changes a nested member has to repeat the rest of that
  // block.
  expect(refusals(checkMissionShape, { ...readyMission, ...changes })).toEqual(expected);
});

// Near misses stand beside real hits: "20/22" is no path, "/data" is allowed but "/database" is
// not, and the "sk-" inside "task-force" follows a letter.
test.each([
  ["Node 20/22 is installed", true],
  ["Kept under /data/tools (/data)", true],
  ["HOME=/root", false],
  ["see /etc/passwd", false],
  ["/database", false],
  ["in ~/.config", false],
  ["up ../x", false],
  ["a\\b", false],
  ["two\nlines", false],
  ["Authorization: Bearer abc", false],
  ["a task-force", true],
  ["sk-live", false],
  ["ZOVA_RMCP_x", false],
])("report text %j is free of values: %s", (text, free) => {
  // Index 1, since the first lane holds harmless text and must add nothing. "HOME=/root" matches
  // two patterns and still yields one issue.
  const expected = free ? [] : ["lanes.1.detail: Expected value-free, single-line readiness metadata"];
  expect(refusals(checkReportStrings, { lanes: [{ detail: "ready" }, { detail: text }] })).toEqual(expected);
});
