/*
 * Builds the tray's options from a calm, online presence with single fields replaced, and compares
 * the wording, the state and the menu. The actions are mocks shared by all tests here, so a click
 * can be checked by the id it passes on.
 */
import { expect, test, vi } from "vitest";
import { type TrayPresence, trayOptions } from "./tray-presence.ts";

const actions = { open: vi.fn(), review: vi.fn(), quit: vi.fn(), quitAndStop: vi.fn() };
const presence: TrayPresence = {
  online: true,
  apiBase: "http://localhost:4000",
  pending: [],
  lastError: null,
  bootLine: null,
};

/**
 * Reduces the menu to its labels, with a dash for a separator, so that content and order can be
 * compared in one list.
 */
function tray(now: Partial<TrayPresence>) {
  const { tooltip, state, menu } = trayOptions({ ...presence, ...now }, actions);
  return { tooltip, state, labels: menu.map((item) => (item === "separator" ? "-" : item.label)) };
}

test("nothing waits", () => {
  expect(tray({})).toEqual({
    tooltip: "ZOVA, 0 pending approval(s)",
    state: "calm",
    labels: [
      "Brain online, http://localhost:4000",
      "-",
      "Open ZOVA",
      "-",
      "Approvals (0)",
      "No pending approvals",
      "-",
      "Quit ZOVA",
      "Quit and stop ZOVA…",
    ],
  });
});

test("ten of twelve approvals stand in the menu, each opens its review", () => {
  const pending = Array.from({ length: 12 }, (_, index) => ({ id: `a${index}`, kind: "merge", requestedBy: "codex" }));
  const { labels, ...rest } = tray({ pending });
  expect(rest).toEqual({ tooltip: "ZOVA, 12 pending approval(s)", state: "attention" });
  // All twelve requests would have the same label, so the matches count the entries, while the
  // heading still tells the full number.
  expect(labels.filter((label) => label === "Review merge request · codex")).toHaveLength(10);
  expect(labels).toContain("Approvals (12)");
  // Five entries come before the reviews: brain line, separator, open, separator, heading. Index 5
  // is therefore a0 and index 6 is a1.
  const item = trayOptions({ ...presence, pending }, actions).menu[6];
  if (item !== "separator") item?.clicked?.();
  expect(actions.review).toHaveBeenCalledWith("a1");
});

// The last error is told if there is one, else "unreachable"; a boot line goes before both.
test.each([
  [{ lastError: "refused" }, "Brain offline, refused"],
  [{}, "Brain offline, unreachable"],
  [{ lastError: "refused", bootLine: "ZOVA is starting… 4s" }, "ZOVA is starting… 4s"],
])("offline with %j", (now, line) => {
  expect(tray({ ...now, online: false })).toMatchObject({ tooltip: "ZOVA, brain offline", state: "calm" });
  expect(tray({ ...now, online: false }).labels[0]).toBe(line);
});
