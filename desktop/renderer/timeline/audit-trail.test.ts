/*
 * Checks how event kinds and lane ids turn into row wording, including the fallbacks for unlisted
 * ones, and how a long message is cut.
 */
import { expect, it } from "vitest";
import { buildAuditTrail } from "./audit-trail.ts";

const event = { id: "e", taskId: "t", timestamp: "2026-05-04T10:00:00.000Z", metadata: {} };

it.each([
  ["task.completed", "codex_2", "Codex 2", "Completed work", "complete"],
  ["workflow.applied", "operator", "Operator", "Applied a workflow", "active"],
  ["workflow.step.started", "claude-code", "Claude Code", "workflow step started", "neutral"],
  ["loop.stopped", "night_shift", "night_shift", "Stopped a loop", "neutral"],
] as const)("%s of %s reads well", (kind, laneId, actor, headline, tone) => {
  expect(buildAuditTrail([{ ...event, kind, laneId, message: "" }])).toMatchObject([{ actor, headline, tone }]);
});

it("keeps a report to one line", () => {
  const [row] = buildAuditTrail([{ ...event, kind: "task.blocked", laneId: "codex", message: " a\n\tb ".repeat(60) }]);
  // Sixty repeats collapse to 239 characters, of which 177 are kept, and the ellipsis makes 178.
  expect(row?.detail).toHaveLength(178);
  expect(row?.detail).toMatch(/^a b a b .*…$/);
});
