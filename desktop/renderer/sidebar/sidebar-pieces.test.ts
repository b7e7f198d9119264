/*
 * Pins down the small calculations beside the rail: stored and dragged panel widths, the keys of
 * the splitter, elapsed times and the text of a session's last decision.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { approval, job, onlineState } from "../testing/desktop-fixtures.ts";
import { elapsedAgentTime } from "../time/elapsed-time.ts";
import { lastDecision } from "./last-decision.ts";
import { loadPanelWidth, resizeSidebar, sidebarWidthForKey } from "./panel-width.ts";

const limits = { min: 225, max: 400 };

describe("the sidebar's width", () => {
  let stored: string | null;
  // The stub answers any key with the current value of stored, which each case sets before it
  // loads. It offers nothing but getItem.
  beforeEach(() => vi.stubGlobal("localStorage", { getItem: () => stored }));

  // Only "sidebar" may be 52, the folded width; the expanded width is raised to 225 instead. Text
  // that isn't a number, or nothing stored, gives the fallback 248.
  it.each([
    ["sidebar", "52", 52],
    ["sidebar", "500", 400],
    ["sidebar", "wide", 248],
    ["sidebar", null, 248],
    ["sidebar.expanded", "52", 225],
  ])("of %s stored as %s is %d", (panel, value, width) => {
    stored = value;
    expect(loadPanelWidth(panel, 248, limits)).toBe(width);
  });

  it("folds below 120 pixels and unfolds to what it was", () => {
    const folded = resizeSidebar({ width: 300, expanded: 300 }, 119, limits);
    expect(folded).toEqual({ width: 52, expanded: 300 });
    expect(resizeSidebar(folded, 100, limits).width).toBe(52);
    expect(resizeSidebar(folded, 121, limits).width).toBe(300);
    // Above the fold line but below the minimum, 150 is raised to 225, and that becomes the width
    // to unfold to.
    expect(resizeSidebar({ width: 300, expanded: 300 }, 150, limits)).toEqual({ width: 225, expanded: 225 });
  });

  it.each([
    [225, "ArrowLeft", false, 225],
    [300, "ArrowRight", true, 364],
    [52, "ArrowRight", false, 300],
    [52, "Home", false, 225],
    [300, "a", false, undefined],
  ])("from %d by %s (shift: %s) is %s", (width, key, shiftKey, next) => {
    // An undefined result means that the key isn't for the splitter, and the caller then leaves
    // the event alone.
    expect(sidebarWidthForKey({ width, expanded: 300 }, { key, shiftKey }, limits)).toBe(next);
  });
});

it.each([
  ["2026-05-04T09:00:00Z", "1h 0m"],
  ["2026-05-04T09:00:01Z", "59m"],
  ["2026-05-04T11:00:00Z", "0m"],
  ["soon", "—"],
])("time since %s reads %s", (since, text) => {
  // Minutes are cut, not rounded: 59 minutes and 59 seconds read 59m. A start in the future reads
  // 0m.
  expect(elapsedAgentTime(since, Date.parse("2026-05-04T10:00:00Z"))).toBe(text);
});

it("tells a session's last decision", () => {
  const decided = (id: string, fields: object) => approval(id, { status: "approved", ...fields });
  const state = onlineState({
    dispatchJobs: [job("j1", { chatId: "c1" })],
    decidedApprovals: [
      decided("a1", { jobId: "j1", decidedAt: "2026-05-04T09:00:00.000Z" }),
      decided("a2", { taskId: "c1", status: "rejected", decidedAt: "2026-05-05T09:00:00.000Z", decisionNotes: "no" }),
      decided("a3", { jobId: "other", taskId: "c1", decidedAt: "2026-05-06T09:00:00.000Z" }),
    ],
  });
  // "a3" is the newest and shares the task, yet its job is unknown here, so "a2" is told. The date
  // is matched loosely because its format may vary with the locale.
  expect(lastDecision({ chatId: "c1", taskId: "c1" }, state)).toMatch(/^command: rejected · .*2026.* — no$/);
  expect(lastDecision({ chatId: "c2", taskId: "c2" }, state)).toBeUndefined();
});
