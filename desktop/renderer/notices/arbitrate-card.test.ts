/*
 * Checks three pure choices with plain objects and a fixed time: which notice wins, which source
 * draws it, and how the lists of several sources merge into one.
 */
import { expect, it } from "vitest";
import { arbitrateCard, offeredCards, type RailCardCandidate, renderingSource } from "./arbitrate-card.ts";

const card = (id: string, fields: Partial<RailCardCandidate> = {}): RailCardCandidate => ({
  id,
  priority: 1,
  createdAt: 0,
  isValid: () => true,
  content: id,
  ...fields,
});
const source = (id: string, fields = {}) => ({ id, host: false, hidden: false, candidates: [], ...fields });

it("shows the most pressing notice, then the newest, then the first", () => {
  const blocking = card("blocking", { priority: 3 });
  const newer = card("newer", { priority: 2, createdAt: 9 });
  // "tie" matches `newer` in priority and time, so the notice that stands first in the list must
  // win.
  const cards = [card("older", { priority: 2 }), newer, card("tie", { priority: 2, createdAt: 9 })];
  expect(arbitrateCard(cards, 0)).toBe(newer);
  expect(arbitrateCard([...cards, blocking], 0)).toBe(blocking);
  // At time 5 the test 5 < 5 fails, so "late" is no longer valid and nothing is left to show.
  expect(arbitrateCard([card("gone", { dismissed: true }), card("late", { isValid: (now) => now < 5 })], 5)).toBe(
    undefined,
  );
});

it("is drawn by the first visible host, else by the first visible source", () => {
  expect(renderingSource([source("panel"), source("sidebar", { host: true })])?.id).toBe("sidebar");
  expect(renderingSource([source("sidebar", { host: true, hidden: true }), source("panel")])?.id).toBe("panel");
  expect(renderingSource([])).toBeUndefined();
});

it("takes a panel's notice over the host's of the same id", () => {
  const own = card("readiness", { content: "richer" });
  const panel = source("panel", { candidates: [own] });
  const host = source("sidebar", { host: true, candidates: [card("readiness"), card("update")] });
  // The panel's "readiness" replaces the content but keeps the host's place in the order, ahead of
  // "update".
  expect(offeredCards([panel, host]).map(({ content }) => content)).toEqual(["richer", "update"]);
});
