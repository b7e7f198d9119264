/*
 * Checks how a chat's jobs and approvals turn into its row, and then how rows are grouped, ordered
 * and named. The row cases build an online state from fixtures, run railRows over its chats and
 * compare just the fields that the case is about. What the operator has seen is tested apart,
 * because railRowStatus applies it to a row that is already built.
 */
import { describe, expect, it } from "vitest";
import type { OnlineState } from "../../shared/desktop-state.ts";
import { approval, chat, job, onlineState } from "../testing/desktop-fixtures.ts";
import { groupByWorkspace, orderByNeed, workspaceLabel } from "./rail-groups.ts";
import { railRowStatus, railRows } from "./rail-rows.ts";

/**
 * Spread into a job, this makes it a root of chat "a". Its task id is also the chat's own, which
 * lets mainJob pick it.
 */
const root = { chatId: "a", taskId: "a", capabilityMode: "orchestrator" };
/**
 * Takes one digit only, since the zero before it is fixed: the times are compared as texts and
 * need equal lengths.
 */
const at = (minute: number) => `2026-05-04T10:0${minute}:00.000Z`;

const rowsOf = (fields: Partial<OnlineState>, ids = ["a"]) => {
  const state = onlineState({ chats: ids.map((id) => chat(id)), ...fields });
  return railRows(state, state.chats);
};

describe("a session's row", () => {
  // In the second case the turn begins at minute 2, so the failure at minute 3 counts and the one
  // at minute 1 doesn't. In the gate case one approval finds the chat through its job, the other
  // names it.
  it.each<[string, Partial<OnlineState>, object]>([
    ["is idle without work", {}, { status: "idle", stateChangedAt: chat("a").createdAt }],
    [
      "works, and counts what failed since its turn began",
      {
        dispatchJobs: [
          job("r", { ...root, createdAt: at(2), startedAt: at(2) }),
          job("w", { chatId: "a", status: "failed", endedAt: at(3) }),
          job("old", { chatId: "a", status: "failed", endedAt: at(1) }),
        ],
      },
      { status: "working", stoppedJobs: 1, mainJob: { id: "r", executionPath: null } },
    ],
    [
      "failed with its last job",
      { dispatchJobs: [job("r", { ...root, status: "interrupted", endedAt: at(4) })] },
      { status: "failed", stateChangedAt: at(4) },
    ],
    [
      "no longer works once its turn was stopped",
      { dispatchJobs: [job("r", { ...root, interruptRequested: true })] },
      { status: "idle", activeJobs: [] },
    ],
    [
      "waits for its oldest gate",
      {
        dispatchJobs: [job("w", { chatId: "a" })],
        approvals: [approval("2", { jobId: "w", createdAt: at(5) }), approval("1", { chatId: "a", createdAt: at(4) })],
      },
      { status: "awaiting-approval", blockedApprovals: 2, blockedSince: { kind: "command", createdAt: at(4) } },
    ],
    [
      "asks for nothing that only an ended agent could use",
      {
        dispatchJobs: [job("w", { chatId: "a", status: "interrupted", endedAt: at(3) })],
        approvals: [approval("1", { jobId: "w" })],
      },
      { blockedApprovals: 0, blockedSince: null },
    ],
  ])("%s", (_, fields, row) => expect(rowsOf(fields)[0]).toMatchObject(row));

  it("reads done until that was seen", () => {
    const done = (endedAt: string) => rowsOf({ dispatchJobs: [job("r", { ...root, status: "done", endedAt })] })[0]!;
    const seen = { a: at(4) };
    expect(railRowStatus(done(at(4)), {})).toBe("done-unseen");
    expect(railRowStatus(done(at(4)), seen)).toBe("idle");
    // An end at minute 5 no longer equals the seen minute 4, so the row reads done again.
    expect(railRowStatus(done(at(5)), seen)).toBe("done-unseen");
  });
});

// The folders of "a" and "c" differ by a trailing slash and still share a group. The approval
// lifts "c" above "a".
it("groups sessions by folder, those that need the operator first", () => {
  const paths = { a: "/work/orbit", b: "/work/site/", c: "/work/orbit/" };
  const chats = Object.entries(paths).map(([id, workspacePath]) => chat(id, { workspacePath }));
  const rows = rowsOf({ chats, approvals: [approval("1", { chatId: "c" })] });
  expect(groupByWorkspace(rows).map(({ label, rows }) => [label, ...rows.map(({ id }) => id)])).toEqual([
    ["orbit", "c", "a"],
    ["site", "b"],
  ]);
  expect(orderByNeed(rows, {}).map(({ id }) => id)).toEqual(["c", "a", "b"]);
});

it.each([
  ["/work/repo/", "repo"],
  ["C:\\src\\app", "app"],
  ["/", "/"],
])("%s is called %s", (path, label) => expect(workspaceLabel(path)).toBe(label));
