/*
 * Exercises the terminal modules with small hand-made states and reads, without a real terminal.
 * Times are passed in as numbers wherever the result hangs on them, so no test has to wait. The
 * detection manifest is the one state that outlives a call, and it is reset after each test that
 * may load one.
 */
import { afterEach, describe, expect, it } from "vitest";
import { agentTabTitle, agentTerminalModeNote, customAgentTabLabel, resolveAgentTerminalMode } from "./agent-tabs.ts";
import {
  applyJobTerminalPoll,
  type JobConsoleState,
  jobTerminalAttachId,
  INITIAL_JOB_TERMINAL_ATTACH_STATE as START,
} from "./job-console.ts";
import { foldPaneStatuses, resolvePaneDisplayStatus } from "./pane-status.ts";
import { loadDetectionManifest, looksLikePermissionPrompt, resetDetectionManifest } from "./permission-prompt.ts";
import {
  applyManagedSessionFeedView,
  INITIAL_MANAGED_SESSION_FEED_VIEW,
  isRetryableManagedSessionPreflightFallback,
  nextManagedSessionPreflightRetryMs,
} from "./session-feed.ts";
import {
  applyTerminalActivityEvent,
  applyTerminalExit,
  INITIAL_TERMINAL_ACTIVITY,
  terminalPaneStatus,
} from "./terminal-activity.ts";

describe("a job's console", () => {
  // Both ends are included and each frame's data is its own number, so `frames(40, 45)` gives six
  // frames, "40" to "45".
  const frames = (from: number, to: number) =>
    Array.from({ length: to - from + 1 }, (_, at) => ({ seq: from + at, data: `${from + at}` }));
  // Starts from a running job with an empty buffer, so a test names only the fields that matter to
  // it.
  const poll = (state: JobConsoleState, read: object) =>
    applyJobTerminalPoll(state, {
      status: "ok",
      available: true,
      jobStatus: "running",
      frames: [],
      firstSeq: null,
      lastSeq: 0,
      dropped: 0,
      ...read,
    });

  it("is read by an id of the job's own", () => {
    const idOf = (ptySessionId: string) => jobTerminalAttachId({ id: "j1", ptySessionId });
    expect(idOf(" pty:job:j1:0123abcd ")).toBe("pty:job:j1:0123abcd");
    // Another job's id, seven hex digits where eight are the least, and capitals.
    for (const other of ["pty:job:j2:0123abcd", "pty:job:j1:0123abc", "pty:job:j1:0123ABCD"]) {
      expect(idOf(other)).toBeNull();
    }
  });

  it("marks what it missed", () => {
    // Frame 1 is expected at cursor 0, so a buffer that starts at 40 is 39 frames short.
    const first = poll(START, { frames: frames(40, 45), firstSeq: 40, lastSeq: 45 });
    // The gap marker and six frames.
    expect(first.writes).toHaveLength(7);
    expect(first.writes[0]).toContain("ZOVA: output gap, 39 frame(s) missing");
    expect(first).toMatchObject({ state: { cursor: 45, trimmed: 39, applied: 6 }, more: false, stop: false });
    // Frames 44 and 45 were written before, so 46 is the only new one and nothing was skipped. The
    // gap of 2 comes from `dropped` alone, and `lastSeq` 47 lies beyond 46, hence `more`.
    const second = poll(first.state, { frames: frames(44, 46), firstSeq: 40, lastSeq: 47, dropped: 2 });
    expect(second.writes).toEqual([expect.stringContaining("gap, 2 frame(s)"), "46"]);
    expect(second).toMatchObject({ more: true, notice: expect.stringContaining("2 frame(s) were dropped") });
  });

  it("ends when the job has, and everything was read", () => {
    const read = { jobStatus: "done", frames: frames(1, 2), firstSeq: 1 };
    // Frame 3 is still unread, so even a finished job goes on.
    expect(poll(START, { ...read, lastSeq: 3 })).toMatchObject({ stop: false, more: true, ended: null });
    expect(poll(START, { ...read, lastSeq: 2 })).toMatchObject({
      stop: true,
      ended: expect.stringMatching(/^This job/),
    });
    // The buffer is gone in both cases. Having applied nothing gives a `degrade`, while a single
    // applied frame gives an `ended` instead.
    expect(poll(START, { available: false })).toMatchObject({ stop: true, degrade: expect.any(String), ended: null });
    expect(poll({ ...START, applied: 1 }, { available: false })).toMatchObject({
      degrade: null,
      ended: expect.stringContaining("closed before this job finished"),
    });
  });
});

describe("a supervised session's feed", () => {
  it("keeps its last records, each once", () => {
    const records = (from: number, count: number) =>
      Array.from({ length: count }, (_, at) => ({ key: `${from + at}` }));
    const page = { sessionId: "s", jobId: "j", display: { live: false }, hasMore: true, truncated: false };
    const first = applyManagedSessionFeedView<{ key: string }, { live: boolean }>(INITIAL_MANAGED_SESSION_FEED_VIEW, {
      ...page,
      records: records(0, 400),
      nextCursor: 400,
    });
    // Keys 300 to 399 repeat the first page, which leaves 200 new ones. Of the 600 the last 500
    // stay, so the list begins at key 100. The page's cursor of 90 must not pull back the 400
    // already reached.
    const next = { ...page, records: records(300, 300), nextCursor: 90, hasMore: false };
    const second = applyManagedSessionFeedView(first.state, next);
    expect(second).toMatchObject({ stop: true, more: false, state: { cursor: 400, truncated: true } });
    expect(second.state.records).toHaveLength(500);
    expect(second.state.records[0]).toEqual({ key: "100" });
  });

  it("is asked for again, ever later", () => {
    // -1 and NaN count as attempt 0, 2.7 as attempt 2, and from attempt 3 on the cap of 8000
    // holds.
    expect([-1, 0, 2.7, 3, 9, Number.NaN].map(nextManagedSessionPreflightRetryMs)).toEqual([
      1000, 1000, 4000, 8000, 8000, 1000,
    ]);
    // Spelled out instead of imported, so that rewording the constant fails here.
    const reason = "No supervised session is bound to this job yet.";
    expect(isRetryableManagedSessionPreflightFallback({ reason })).toBe(true);
    expect(isRetryableManagedSessionPreflightFallback({ reason, retryable: false })).toBe(false);
  });
});

describe("a terminal's status", () => {
  // Without this, a manifest loaded by one test would decide what the next one detects.
  afterEach(resetDetectionManifest);
  // The output is stamped with time 0, so each `now` below is also the time since the last event.
  const after = (text: string) =>
    applyTerminalActivityEvent(INITIAL_TERMINAL_ACTIVITY, { kind: "output", data: text }, 0);

  it("follows its output, its input and its end", () => {
    // In capitals, unlike the bundled phrase, so this relies on case being ignored.
    const asking = after("Proceed? (Y/N)");
    // A minute is far beyond the idle limit, yet the open question still decides.
    expect(terminalPaneStatus(asking, true, { now: 60_000 })).toBe("permission");
    const answered = applyTerminalActivityEvent(asking, { kind: "input", data: "y" }, 0);
    // The limit itself is already idle: 9999 ms counts as working, 10 000 ms doesn't.
    expect(terminalPaneStatus(answered, true, { now: 9999 })).toBe("working");
    expect(terminalPaneStatus(answered, true, { now: 10_000 })).toBe("idle");
    // The question is still in the tail of `asking`, so these two also show that an exit outranks
    // it.
    expect(terminalPaneStatus(applyTerminalExit(asking, 0), false)).toBe("review");
    expect(terminalPaneStatus(applyTerminalExit(asking, 137), true)).toBe("failed");
  });

  it("finds a question at the end only, by the vendor's own words where there are any", () => {
    // The 4000 spaces fill the whole window and push the phrase out of it.
    expect(looksLikePermissionPrompt(`(y/n)${" ".repeat(4000)}`)).toBe(false);
    // The second vendor gives no phrases, which the schema accepts by filling in an empty list.
    const own = { version: 1, vendors: { codex: { permissionPrompts: ["May I"] }, kiro: {} } };
    expect(loadDetectionManifest(own)).toEqual({ source: "local" });
    expect(looksLikePermissionPrompt("may i go on", "codex")).toBe(true);
    // A bundled phrase, but this vendor's own list has taken the place of the common one.
    expect(looksLikePermissionPrompt("(y/n)", "codex")).toBe(false);
    // `source` stays `local` because the manifest loaded above remains in force after the refusal.
    expect(loadDetectionManifest({ version: 2, vendors: {} })).toEqual({
      source: "local",
      refused: expect.stringContaining("version 2 is newer"),
    });
    // A version below 1 fails the schema, so the reason names the field where it failed.
    expect(loadDetectionManifest({ version: 0, vendors: {} }).refused).toContain("(version: ");
  });
});

it("a pane tells the most pressing status", () => {
  expect(foldPaneStatuses(["review", "working", "idle"])).toBe("working");
  expect(foldPaneStatuses([])).toBe("idle");
  expect(resolvePaneDisplayStatus({ pendingApproval: false, jobStatus: "done", seen: false })).toBe("review");
  // The same finished job, now also seen, would be `idle` without the approval.
  expect(resolvePaneDisplayStatus({ pendingApproval: true, jobStatus: "done", seen: true })).toBe("permission");
});

describe("an agent's tab", () => {
  // In turn: a task's title, the goal where the title only repeats the id, the first line where no
  // title is known, a brief one character too long, and the fallback for no job.
  it.each([
    [{ taskId: "t1", brief: "x" }, "Mend the draft"],
    [{ taskId: "t2", brief: "Context\n  GOAL:  ship  it " }, "ship it"],
    [{ taskId: "t3", brief: "First line\nmore" }, "First line"],
    [{ taskId: "t3", brief: "y".repeat(61) }, `${"y".repeat(59)}…`],
    [null, "Otter"],
  ])("of %o is titled %s", (job, title) => {
    const titles = new Map([
      ["t1", " Mend the draft "],
      ["t2", "t2"],
    ]);
    expect(agentTabTitle(job, titles, "Otter")).toBe(title);
  });

  it("shows the live console before the record", () => {
    const pane = { job: { id: "j", status: "done" }, liveSessionId: "pty", recordedChunks: 0, loading: false } as const;
    expect(resolveAgentTerminalMode(pane)).toMatchObject({ kind: "live", following: false });
    // The session id is still given, so only the preference leads to the replay, and the three
    // chunks keep it from being unavailable.
    const fed = resolveAgentTerminalMode({ ...pane, preferActivityFeed: true, recordedChunks: 3 });
    expect(fed).toMatchObject({ kind: "replay" });
    expect(agentTerminalModeNote(fed, "Codex", "available")).toMatch(/terminal; The real Codex session/);
    expect(resolveAgentTerminalMode({ ...pane, job: null })).toMatchObject({ label: "No session" });
  });

  it("numbers agents of the operator's own", () => {
    const agents = [{ id: "rev", shortLabel: "Review", command: "rev", args: [] }];
    expect([1, 2].map((ordinal) => customAgentTabLabel("rev", ordinal, agents))).toEqual(["Review", "Review 2"]);
  });
});
