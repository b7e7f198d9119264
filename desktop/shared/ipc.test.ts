/*
 * Pins the shared lists in their exact order and tries the checks of page input on edge values.
 */
import { expect, test } from "vitest";
import {
  AGENT_ROLES_IPC,
  byokFailureSentence,
  descendantCapError,
  isByokLaneIdIpc,
  isStructuredQuestionSetView,
  reviewerLaneFor,
} from "./ipc.ts";
import { ADMIN_ANALYTICS_VENDORS } from "./observability.ts";

test("the lists that both sides check by", () => {
  expect(AGENT_ROLES_IPC).toEqual(["orchestrator", "architect", "implementer", "reviewer", "qa", "scout", "docs"]);
  expect(ADMIN_ANALYTICS_VENDORS).toEqual(["claude-code", "codex", "cursor", "opencode", "kiro", "fake"]);
});

test("checks of what a page sends", () => {
  expect([1, 24, 0, 25, 2.5, "3"].map(descendantCapError).map((error) => error === null)).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
  // "toString" is inherited by plain objects, so it would pass a check made with `in`; only own
  // keys may count.
  expect(["opencode", "kiro", "toString", 3].map(isByokLaneIdIpc)).toEqual([true, false, false, false]);
  expect([{ version: 2 }, { version: "2" }, {}].map(isStructuredQuestionSetView)).toEqual([true, false, false]);
  // A plain object would answer its inherited constructor here.
  expect(byokFailureSentence("constructor")).toBeUndefined();
  expect(reviewerLaneFor("cursor")).toBeNull();
});
