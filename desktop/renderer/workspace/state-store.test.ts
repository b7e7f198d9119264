/*
 * Checks how polled states become panes, tabs and errors, by running the real store against a
 * replaceable fetch and a fake clock. The read helper swaps the state and polls once; the store
 * answers through onChange, whose last snapshot lands in shown, where the tests look. A new store
 * is built before each test, so nothing opened or dismissed carries over.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { agent, job, onlineState } from "../testing/desktop-fixtures.ts";
import { openPane } from "./panes.ts";
import { createStateStore, type StateStore, type StateStoreSnapshot } from "./state-store.ts";
import { capVisibleSubagentTabs, type SubagentTab, workspaceTabTargetForJob } from "./subagent-tabs.ts";

let state: DesktopState;
let fetchState: () => Promise<DesktopState>;
let shown: StateStoreSnapshot;
let store: StateStore;

beforeEach(() => {
  // Date is faked too, so the store's Date.now() moves with the timers.
  vi.useFakeTimers();
  state = onlineState();
  fetchState = async () => state;
  store = createStateStore({
    // Called through a closure, so a test that assigns another fetchState reaches the store that
    // already exists.
    fetchState: () => fetchState(),
    onChange: (snapshot) => {
      shown = snapshot;
    },
  });
});
afterEach(() => {
  store.stop();
  vi.useRealTimers();
});

const working = (jobId: string) => agent("a1", { status: "working", currentJobId: jobId });
const read = (jobs: DesktopState["dispatchJobs"], agents = [agent("a1")]) => {
  state = onlineState({ dispatchJobs: jobs, fleet: { counts: {}, agents } });
  return store.tick();
};
const openTabs = () => shown.tabs.map((tab) => tab.jobId);

describe("agent panes", () => {
  it("open when an agent takes up a job, and stay until the job has gone", async () => {
    await read([job("j1")], [working("j1")]);
    expect(shown.panes).toEqual([]); // Nothing opens at the first look.

    // j1 is still listed but has no pane, since the first look had nothing to compare with; j2 and
    // j3 open because a1 changed jobs.
    await read([job("j2"), job("j1")], [working("j2")]);
    await read([job("j3"), job("j2")], [working("j3")]);
    expect(shown.panes).toEqual(["j2", "j3"]);

    // a1 is still on j3, so the next read sees no new start and j3 stays closed; j2 goes because
    // its job is no longer listed.
    store.closePane("j3");
    await read([job("j3")], [working("j3")]);
    expect(shown.panes).toEqual([]);
  });

  it("keep the newest within the cap", () => {
    expect(openPane(["a", "b", "c", "d"], "e")).toEqual(["b", "c", "d", "e"]);
    expect(openPane(["a", "b", "c"], "a")).toEqual(["b", "c", "a"]);
  });
});

describe("job tabs", () => {
  it("close five seconds after their job is done, and don't come back", async () => {
    await read([job("j1")]);
    expect(openTabs()).toEqual(["j1"]);

    // The first poll of start reads the state at once, before the next line marks the job done, so
    // done is first seen at 2000 ms.
    store.start(2000);
    state = onlineState({ dispatchJobs: [job("j1", { status: "done" })] });
    await vi.advanceTimersByTimeAsync(2000);
    await vi.advanceTimersByTimeAsync(4000);
    // Now at 6000 ms, done has been seen for 4000 ms, under the 5000 ms grace. The poll at 8000 ms
    // finds 6000 ms and closes the tab.
    expect(openTabs()).toEqual(["j1"]);
    await vi.advanceTimersByTimeAsync(4000);
    expect(openTabs()).toEqual([]);
  });

  it("stay when the operator opened them, and when their job failed", async () => {
    await read([job("opened"), job("failed")]);
    // Pins the tab and moves it to the end, hence the order expected below.
    store.openTab(job("opened"));
    await read([job("opened", { status: "done" }), job("failed", { status: "failed" })]);
    vi.advanceTimersByTime(60_000);
    await read([job("opened", { status: "done" }), job("failed", { status: "failed" })]);
    expect(openTabs()).toEqual(["failed", "opened"]);
  });

  it("stay closed once the operator closed them, until they are asked for", async () => {
    await read([job("j1")]);
    store.closeTab("j1");
    await read([job("j1")]);
    expect(openTabs()).toEqual([]);
    store.openTab(job("j1"));
    expect(openTabs()).toEqual(["j1"]);
  });

  it("are not for coordinators: those speak in the chat", async () => {
    const coordinators = ["orchestrator", "attached-coordinator"].map((mode) => job(mode, { capabilityMode: mode }));
    await read(coordinators);
    expect(openTabs()).toEqual([]);
    expect(workspaceTabTargetForJob("j1", coordinators[0])).toBe("chat");
    expect(workspaceTabTargetForJob("j1", job("j1"))).toBe("j1");
  });

  it("show all pinned ones and the newest others", () => {
    const tab = (id: number, pinned: boolean): SubagentTab => ({
      jobId: `${id}`,
      agentId: null,
      vendor: "codex",
      status: "running",
      pendingCloseAt: null,
      pinned,
    });
    const ten = Array.from({ length: 10 }, (_, id) => tab(id, id < 3));
    // Three pinned tabs leave room for 5 of the 7 others under the cap of 8, so 3 and 4 drop out.
    expect(capVisibleSubagentTabs(ten).map((one) => one.jobId)).toEqual(["0", "1", "2", "5", "6", "7", "8", "9"]);
    expect(capVisibleSubagentTabs(ten.map((one) => ({ ...one, pinned: true })))).toHaveLength(10);
  });
});

describe("a poll", () => {
  it("that fails keeps the last state and says why", async () => {
    await read([job("j1")]);
    fetchState = async () => Promise.reject(new Error("no answer"));
    await store.tick();
    expect(shown).toMatchObject({ error: "no answer", state });
    expect(openTabs()).toEqual(["j1"]);
    fetchState = async () => Promise.reject("odd");
    await store.tick();
    expect(shown.error).toBe("poll failed");
  });

  it("is the only one at its time, and minds what was closed meanwhile", async () => {
    await read([job("j1")]);
    const fetches: ((state: DesktopState) => void)[] = [];
    fetchState = () => new Promise((resolve) => fetches.push(resolve));
    const first = store.tick();
    // Returns at once because the first read is still open; if it fetched as well, this await
    // would hang.
    await store.tick();
    expect(fetches).toHaveLength(1);
    // Closed while the answer is pending: the store must look at its dismissed set after the
    // fetch, or j1, still listed in the answer, would come back.
    store.closeTab("j1");
    fetches[0]!(state);
    await first;
    expect(openTabs()).toEqual([]);
  });
});
