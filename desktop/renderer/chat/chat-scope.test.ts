/*
 * Checks which records a chat takes from the whole desktop state, and how its turn is read from
 * its jobs. The first suite runs mixed jobs, tasks and approvals through the scoping, where a
 * job's own chat outranks the chat of its task. The second derives the active and latest root,
 * then pins a root for each chat.
 */
import { describe, expect, it } from "vitest";
import { approval, chat, job } from "../testing/desktop-fixtures.ts";
import { scopeDesktopStateToChat } from "./chat-scope.ts";
import { deriveMissionTurnState, pinLiveTurnRoots } from "./mission-turn-state.ts";

/**
 * Takes a single digit only: 10 would give the invalid minute "010".
 */
const at = (minute: number) => `2026-05-04T09:0${minute}:00.000Z`;

describe("what belongs to a chat", () => {
  const rest = { approvals: [], auditEvents: [], proposals: [] };

  it("are its jobs, and jobs of its tasks that name no other chat", () => {
    // "elsewhere" shares task "c" with the root job but names another chat, so it stays out.
    const jobs = [
      job("own", { chatId: "c", taskId: "t1", agentId: "a1" }),
      job("by task", { taskId: "t1" }),
      job("elsewhere", { chatId: "other", taskId: "c" }),
      job("task elsewhere", { taskId: "t2" }),
      job("root", { chatId: "c", taskId: "c", capabilityMode: "orchestrator", brief: "GOAL: all" }),
    ];
    // t1 names no chat and is the chat's own only through job "own"; t2 names another, which shuts
    // out its job and its approval.
    const tasks = [
      { id: "t1", chatId: null },
      { id: "t2", chatId: "other" },
    ];
    const approvals = [approval("mine", { taskId: "t1" }), approval("theirs", { taskId: "t2" })];
    const scope = scopeDesktopStateToChat({ ...rest, chat: chat("c", { title: "Plan" }), jobs, tasks, approvals });
    expect(scope.jobs.map(({ id }) => id)).toEqual(["own", "by task", "root"]);
    expect(scope.jobs.at(-1)?.brief).toBe("Plan");
    expect(scope.approvals.map(({ id }) => id)).toEqual(["mine"]);
    expect(scope.agentIds).toEqual(new Set(["a1"]));
  });

  it("is nothing without a chat", () => {
    expect(scopeDesktopStateToChat({ ...rest, chat: null, jobs: [job("j")] })).toMatchObject({
      activeTaskId: null,
      jobs: [],
    });
  });
});

describe("a chat's turn", () => {
  const older = job("older", { chatId: "c", createdAt: at(1), status: "running" });
  const newer = job("newer", { chatId: "c", createdAt: at(2), status: "done" });

  it("is the newest root that runs", () => {
    // The newest of the three, yet its parent keeps it from being a root.
    const child = job("child", { createdAt: at(3), parentJobId: "older" });
    expect(deriveMissionTurnState([older, newer, child], false)).toEqual({
      activeRoot: older,
      latestRoot: newer,
      running: true,
      recovered: true,
    });
    expect(deriveMissionTurnState([newer], true)).toMatchObject({ activeRoot: null, running: true, recovered: false });
  });

  it("keeps its root until the live lines go", () => {
    const pinned = pinLiveTurnRoots(new Map(), ["c", "idle"], [older, newer]);
    expect([...pinned]).toEqual([
      ["c", "older"],
      ["idle", null],
    ]);
    // A pin outlives the end of its job; the next line shows that it goes once its chat is no
    // longer listed.
    expect(pinLiveTurnRoots(pinned, ["c"], [{ ...older, status: "done" }]).get("c")).toBe("older");
    expect(pinLiveTurnRoots(pinned, [], [older]).size).toBe(0);
  });
});
