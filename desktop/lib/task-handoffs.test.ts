/*
 * Projects 23 handoffs at once to check their order, both limits and what becomes of a packet that
 * can't be parsed.
 */
import type { HandoffRecord } from "@zova/contracts/work/handoff-record";
import { expect, test } from "vitest";
import { projectHandoffPage } from "./task-handoffs.ts";

test("the newest handoffs come first, and what is left out is counted", () => {
  const packetJson = JSON.stringify({
    taskGoal: "Go on",
    whatChanged: "All of it",
    whatFailed: "Nothing",
    nextLaneRequest: "Test it",
    ...{ commandsRun: [], checksStatus: [], openQuestions: [] },
    provenance: { lane: "codex", createdAt: "2027-01-01" },
    changedFiles: Array.from({ length: 25 }, (_, index) => `src/${index}.ts`),
    degraded: { flag: true, reasons: ["no tests ran"] },
  });
  // Only the last record, h22, has a whole packet; a lone brace is no valid JSON.
  const handoffs = Array.from({ length: 23 }, (_, index) => {
    const fromLane = { key: "codex" };
    return { id: `h${index}`, fromLane, packetJson: index === 22 ? packetJson : "{" } as HandoffRecord;
  });
  const { items, omitted } = projectHandoffPage(handoffs);
  // Of h0 to h22 the last 20 are h3 to h22. Turned round, h3 ends the page and 3 are left out.
  expect([items.length, omitted, items.at(-1)?.id]).toEqual([20, 3, "h3"]);
  // 25 changed files less the 20 shown leave 5.
  expect(items[0]).toMatchObject({ id: "h22", contract: "typed_degraded", changedFilesOmitted: 5, toLane: null });
  expect(items[0]?.degradedReasons).toEqual(["no tests ran"]);
  expect(items[1]).toMatchObject({ contract: "packet_parse_failed", changedFiles: [], diffVerified: false });
});
