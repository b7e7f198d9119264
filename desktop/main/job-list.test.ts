/*
 * Checks how several reads of jobs merge into one list, and which decided approvals are left when
 * the list is cut to twenty.
 */
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { expect, test } from "vitest";
import { latestDecisions, mergeJobs } from "./job-list.ts";

/**
 * Padded to two digits because the lists are sorted by comparing these strings: without it "10"
 * would come before "5".
 */
const at = (second: number) => `2027-01-01T00:00:${String(second).padStart(2, "0")}.000Z`;
const job = (id: string, second: number, status = "done") => ({ id, createdAt: at(second), status }) as DispatchJob;

test("a job in several reads is listed once, as the last read gave it, newest first", () => {
  // "b" gets its status from the last read. "same" and "c" share second 1, so they keep the order
  // in which they were first read.
  const merged = mergeJobs(
    [job("a", 3), job("b", 2, "queued"), job("same", 1)],
    [job("c", 1)],
    [job("b", 2, "running"), job("d", 5)],
  );
  expect(merged.map(({ id, status }) => `${id} ${status}`)).toEqual([
    "d done",
    "a done",
    "b running",
    "same done",
    "c done",
  ]);
});

test("the twenty newest decisions, by the time of the decision", () => {
  const approvals = Array.from({ length: 25 }, (_, index) => ({
    id: String(index),
    status: index % 2 ? "approved" : "rejected",
    createdAt: at(0),
    decidedAt: index === 3 ? null : at(index + 1),
  })) as ApprovalRecord[];
  // At second 59 this would lead the list if pending approvals weren't left out.
  const pending = { id: "open", status: "pending", createdAt: at(59), decidedAt: null } as ApprovalRecord;
  const shown = latestDecisions([pending, ...approvals]).map(({ id }) => id);
  expect(shown).toHaveLength(20);
  expect(shown.slice(0, 2)).toEqual(["24", "23"]);
  // Without a decision time it counts by its creation at second 0, behind the other 24.
  expect(shown).not.toContain("3");
});
