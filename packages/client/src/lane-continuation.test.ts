/*
 * Checks which handoff a continuation cites, and that a refusal names its reason.
 */
import { expect, it } from "vitest";
import { buildLaneContinuation } from "./lane-continuation.ts";

const packet = {
  taskGoal: "Make it fast",
  whatChanged: "It reads in blocks.",
  whatFailed: "Nothing failed.",
  nextLaneRequest: "Measure it.",
  commandsRun: [],
  checksStatus: [],
  openQuestions: [],
  provenance: { lane: "codex", createdAt: "2027-01-01" },
};
/**
 * Ordered oldest first. The last packet is broken JSON, so the search from the end has to pass it
 * and stop at "new", not at "old".
 */
const wish = {
  chatId: "c1",
  vendor: "codex",
  handoffs: [
    { id: "old", packetJson: JSON.stringify({ ...packet, taskGoal: "Earlier" }) },
    { id: "new", packetJson: JSON.stringify(packet) },
    { id: "broken", packetJson: "{" },
  ],
};

it("goes on from the newest handoff that can be read", () => {
  expect(buildLaneContinuation(wish)).toMatchObject({
    citedHandoffId: "new",
    brief: expect.stringMatching(/^GOAL: Make it fast\n/),
  });
});

it.each([
  [{ vendor: "nobody" }, "knows no agent"],
  [{ readyVendors: ["kiro"] }, "isn't ready"],
  [{ handoffs: [] }, "left a handoff"],
])("says why it can't: %j", (change, reason) => {
  // `toEqual` also makes sure that a refusal carries no brief or other field beside the reason.
  expect(buildLaneContinuation({ ...wish, ...change })).toEqual({ reason: expect.stringContaining(reason) });
});
