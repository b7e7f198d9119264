/*
 * Runs the whole app state without a page, against a bridge made of a few plain functions. Each
 * test changes `desktop`, which stands for what the main process knows, calls `poll` to let the
 * app read it, and then checks the state or the calls that reached the bridge. Time is faked, so
 * nothing happens between polls unless a test moves the clock. The tables at the end check texts
 * and lifetimes that need no app.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { DesktopState } from "../../shared/desktop-state.ts";
import type { ZovaBridge } from "../../shared/requests.ts";
import { readStream } from "../selected-chat.ts";
import { approval, chat, job, offlineState, onlineState } from "../testing/desktop-fixtures.ts";
import { conversationOf } from "./app-state.ts";
import { archiveChat, startChat, stopSummary } from "./chat-actions.ts";
import { type App, createApp } from "./create-app.ts";
import { decide, reviewApproval } from "./decision-actions.ts";
import { navigate, openJob, showChat } from "./navigation.ts";
import { noticeExpiryMs } from "./notices.ts";
import { startApp } from "./start.ts";
import { hearAssistant, sendMessage, stopTurn } from "./turn-actions.ts";
import { budgetLine } from "./use-mission-budget.ts";

let desktop: DesktopState;
/**
 * Every method is optional, writable and of unknown type, so a test can supply just the ones it
 * needs and swap them halfway.
 */
let zova: { -readonly [Method in keyof ZovaBridge]?: unknown };
let app: App;
const selected: (string | null)[] = [];

beforeEach(async () => {
  // Has to come before the app starts, or its timers would be real ones that the tests can't move.
  vi.useFakeTimers();
  selected.length = 0;
  desktop = onlineState({ chats: [chat("a"), chat("b"), chat("c")] });
  zova = {
    // A fresh copy for each poll, so the app can't tell by identity that nothing changed, and a
    // test's later edits to `desktop` don't leak into its state.
    getState: async () => structuredClone(desktop),
    selectChat: async (id: string | null) => void selected.push(id),
    on: () => () => {},
  };
  app = createApp(zova as unknown as ZovaBridge);
  const end = startApp(app);
  // Moves no time, but lets the promises of the start settle, so each test begins with the first
  // state already read.
  await vi.advanceTimersByTimeAsync(0);
  // Vitest runs the returned function after each test. The app is ended while the clock is still
  // fake.
  return () => {
    end();
    vi.unstubAllGlobals();
    vi.useRealTimers();
  };
});

const poll = () => app.poll.tick();
const state = () => app.state.get();

describe("a poll", () => {
  it("that finds nothing new tells nobody", async () => {
    const heard = vi.fn();
    app.state.subscribe(heard);
    // Only the age differs from the last answer, and that alone must not count as news.
    desktop.readinessMeta = { ...desktop.readinessMeta, ageMs: 6000 };
    await poll();
    expect(heard).not.toHaveBeenCalled();
  });

  it("during an outage closes nothing, and what was chosen then is told afterwards", async () => {
    desktop = onlineState({ chats: desktop.chats, dispatchJobs: [job("j1", { chatId: "b" })] });
    await poll();
    // The job belongs to chat b, so opening it also shows b; that is the second entry in
    // `selected`.
    openJob(app, "j1");
    desktop = offlineState();
    await poll();
    expect(state()).toMatchObject({ chatId: "b", activeTab: "j1", jobTabs: [{ jobId: "j1" }] });
    showChat(app, "c");
    // Chat c is already chosen in the window, but the main process can't be told during the
    // outage. The call is made up for at the first poll that succeeds.
    expect(selected).toEqual(["a", "b"]);
    desktop = onlineState({ chats: [chat("a"), chat("b"), chat("c")] });
    await poll();
    expect(selected).toEqual(["a", "b", "c"]);
  });
});

describe("a chat", () => {
  it("stays shown when the list is in another order", async () => {
    // Chat c is first now, but the first is only a fallback: the id already shown is looked up in
    // the list before that.
    desktop = onlineState({ chats: [chat("c"), chat("a"), chat("b")] });
    await poll();
    expect(state().chatId).toBe("a");
  });

  it("that was just chosen is read once the main process works on it", async () => {
    const streams = vi.fn(async () => []);
    // `readStream` goes through the global `window` rather than through `app`, so the bridge has
    // to be stubbed there too.
    vi.stubGlobal("window", { zova: { streams } });
    let taken = () => {};
    // The selection stays pending until `taken` is called, which stands for a main process that is
    // still switching chats. Reading must wait for it.
    zova.selectChat = () => new Promise<void>((resolve) => (taken = resolve));
    showChat(app, "b");
    const read = readStream({ taskId: "b" });
    await vi.advanceTimersByTimeAsync(100);
    expect(streams).not.toHaveBeenCalled();
    taken();
    await read;
    expect(streams).toHaveBeenCalledWith({ taskId: "b" });
  });

  it("that is shown next begins without the last one's panel", () => {
    navigate(app, "timeline");
    // Chat a is already the shown one, so this only goes back to its conversation and leaves the
    // panel open; the change to b closes it.
    showChat(app, "a");
    expect(state()).toMatchObject({ activeTab: "chat", panel: "timeline" });
    showChat(app, "b");
    expect(state().panel).toBeNull();
  });

  it("comes up with its approval, also when a notification was quicker than the list", async () => {
    // No approval p1 is listed yet, so its chat is unknown and a stays. The id is remembered, and
    // the poll that brings p1 moves the window to c.
    reviewApproval(app, "p1");
    expect(state().chatId).toBe("a");
    desktop = onlineState({ chats: desktop.chats, approvals: [approval("p1", { chatId: "c" })] });
    await poll();
    expect(state()).toMatchObject({ chatId: "c", focusedApprovalId: "p1" });
  });

  it("that is new shows at once, before the desktop lists it", async () => {
    zova.createChat = async () => chat("new");
    await startChat(app, "/home/ada/work/orbit");
    expect(state().chat?.id).toBe("new");
    // The desktop never lists this chat, so after a while the window gives it up and falls back to
    // the first one listed.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(state().chat?.id).toBe("a");
  });

  it("that can't be archived comes back with its agents' tabs", async () => {
    desktop = onlineState({ chats: desktop.chats, dispatchJobs: [job("j1", { chatId: "a" })] });
    await poll();
    zova.archiveChat = async () => {
      // Checked in the middle of the call: a is hidden while its agents are still being stopped,
      // and b has moved up.
      expect(state().chatId).toBe("b");
      throw new Error("An agent would not stop.");
    };
    await archiveChat(app, "a");
    expect(state()).toMatchObject({
      chatId: "a",
      archiveError: "An agent would not stop.",
      jobTabs: [{ jobId: "j1" }],
    });
  });

  it("that was archived stays hidden while the desktop still lists it", async () => {
    zova.archiveChat = async () => chat("a", { status: "archived" });
    await archiveChat(app, "a");
    expect(state().chatId).toBe("b");
    // Once the desktop has dropped the chat there is nothing left to hide, and its id must leave
    // the list.
    desktop = onlineState({ chats: [chat("b")] });
    await poll();
    expect(state().archivingChatIds).toEqual([]);
  });
});

describe("a stop", () => {
  it("that comes before the turn has its job reaches it then", async () => {
    const interrupted = vi.fn(async () => {});
    // The send never settles, so the turn stays open without a job and the stop has nothing to act
    // on yet.
    Object.assign(zova, { interruptDispatch: interrupted, sendMessage: () => new Promise(() => {}) });
    void sendMessage(app, "a", "Go");
    const stopping = stopTurn(app, "a");
    await poll();
    expect(interrupted).not.toHaveBeenCalled();
    // Chat b's job is put first on purpose: taking the first job in the list, and not the one of
    // chat a, would interrupt b1.
    desktop = onlineState({
      chats: [chat("a")],
      dispatchJobs: [job("b1", { chatId: "b" }), job("a1", { chatId: "a" })],
    });
    await poll();
    expect(await stopping).toBe(true);
    expect(interrupted.mock.calls).toEqual([["a1"]]);
  });

  it("of a turn that never began ends with it", async () => {
    zova.sendMessage = async () => ({ ok: false, error: "not ready" });
    const sending = sendMessage(app, "a", "Go");
    // The send is refused, so no job will ever come; the stop must end with false instead of
    // waiting on.
    expect(await stopTurn(app, "a")).toBe(false);
    await sending;
  });
});

describe("a message", () => {
  const lines = () => conversationOf(state(), "a").live.map(({ text }) => text);

  it("waits for the end of an outage, then goes with the chat's own model", async () => {
    const sent = vi.fn(async () => ({ ok: true }));
    zova.sendMessage = sent;
    // A command for the window itself: it sets the model of chat a and isn't sent, as the check
    // for no calls below also proves.
    await sendMessage(app, "a", "/model opus");
    desktop = offlineState();
    await poll();
    const sending = sendMessage(app, "a", "Go on");
    await poll();
    expect(sent).not.toHaveBeenCalled();
    desktop = onlineState({ chats: [chat("a")] });
    await poll();
    expect(await sending).toBe(true);
    expect(sent).toHaveBeenCalledWith({ chatId: "a", message: "Go on", model: "opus" });
  });

  it("names a chat that has no name yet", async () => {
    const renamed = vi.fn(async () => {});
    Object.assign(zova, { sendMessage: async () => ({ ok: true }), updateChat: renamed });
    // This chat has a real name, so no rename may follow. Only the second message, under the title
    // "New chat", causes one, and only its first line is used.
    await sendMessage(app, "a", "Named already");
    desktop = onlineState({ chats: [chat("a", { title: "New chat" })] });
    await poll();
    await sendMessage(app, "a", "Why is the import slow?\nIt takes a minute.");
    expect(renamed.mock.calls).toEqual([[{ chatId: "a", title: "Why is the import slow?" }]]);
  });

  it("that isn't taken says why, and what other chats hear stays theirs", async () => {
    zova.sendMessage = async () => ({ ok: false, error: "Nobody is signed in." });
    hearAssistant(app, { chatId: "b", text: "Elsewhere", mode: "delta" });
    expect(await sendMessage(app, "a", "Go on")).toBe(false);
    // The refused message stays in the conversation with the reason under it, and chat b's line
    // doesn't appear here.
    expect(lines()).toEqual(["Go on", "✗ Nobody is signed in."]);
    expect(conversationOf(state(), "b").live).toHaveLength(1);
  });
});

describe("a merge", () => {
  const merge = approval("m1", { kind: "merge", jobId: "j1" });
  const resolve = vi.fn(async () => ({}));
  beforeEach(() => {
    // The mock is shared by all cases, so its calls are cleared before each one; `mockClear`
    // returns the mock itself.
    zova.resolveApproval = resolve.mockClear();
  });

  it.each([
    ["without evidence", { status: "degraded", reason: "no index" }, "graph review evidence is unavailable"],
    [
      "nobody could see through",
      {
        status: "ok",
        impact: {
          verdict: "review-blind",
          notes: [],
          totals: { changedFiles: 2, blindFiles: 1 },
          blindFiles: ["a.sql"],
        },
      },
      "REVIEW BLIND",
    ],
  ])("%s is not approved", async (_, review, reason) => {
    zova.reviewDiff = async () => review;
    await expect(decide(app, merge, "approved")).rejects.toThrow(reason);
    expect(resolve).not.toHaveBeenCalled();
    // Evidence is needed only to approve. A rejection goes through with the same unusable review.
    await decide(app, merge, "rejected");
    expect(resolve).toHaveBeenCalledWith({ approvalId: "m1", status: "rejected" });
  });
});

it.each([
  [{ requested: 1, stopped: 1, failedJobIds: [] }, "Stopped 1 active task."],
  [{ requested: 3, stopped: 2, failedJobIds: ["j"] }, "Stopped 2/3; 1 task could not be stopped."],
])("tells what was stopped: %o", (result, text) => expect(stopSummary(result)).toBe(text));

// Null means no expiry: a progress line stays until something replaces it. Failures get longer to
// be read than successes.
it.each([
  ["Stopping every active task…", null],
  ["Stopped 2/3; 1 task could not be stopped.", 12_000],
  ["Stopped 3 active tasks.", 5000],
])("%s stays for %s ms", (text, lifetime) => expect(noticeExpiryMs(text)).toBe(lifetime));

// 9,600,000 ms are 160 minutes, so 2h 40m, and 7,800,000 ms are 2h 10m. An overdrawn pool is
// written as 0s, never as a negative time, and a pool of 0 means there is none, not that it is
// used up.
it.each([
  [{ poolMs: 0, remainingMs: 0 }, "unknown", "no crew pool"],
  [{ poolMs: 9_600_000, remainingMs: 7_800_000 }, "ready", "2h 10m left of 2h 40m pool"],
  [{ poolMs: 600_000, remainingMs: -1 }, "exhausted", "pool exhausted (0s of 10m)"],
])("writes a turn's budget: %o", (pool, status, summaryLabel) => {
  expect(budgetLine(pool)).toEqual({ status, summaryLabel });
});
