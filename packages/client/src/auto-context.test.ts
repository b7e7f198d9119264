/*
 * Checks the order in which a task's title, handoffs and notes are searched for a place in the
 * code, and that empty sources give null.
 */
import { expect, test } from "vitest";
import { autoContext } from "./auto-context.ts";

const handoff = (changedFiles: string[]) => ({
  packetJson: JSON.stringify({
    taskGoal: "Go on",
    whatChanged: "All of it",
    whatFailed: "Nothing",
    nextLaneRequest: "Test it",
    ...{ commandsRun: [], checksStatus: [], openQuestions: [], changedFiles },
    provenance: { lane: "codex", createdAt: "2027-01-01" },
  }),
});
const notes = [{ modules: ["src/noted.ts"], symbols: [] }];
/**
 * Oldest first: the last two entries name no file, so the search has to go back past them to
 * `src/newest.ts`.
 */
const handoffs = [handoff(["src/older.ts"]), handoff(["src/newest.ts"]), handoff([]), { packetJson: "{" }];

// `Node.js` has no folder in front, so it isn't taken for a path. In the last row the symbol wins
// over module `a`.
test.each([
  ["what the title names", { title: "Fix src/login.ts and/or its test", handoffs, notes }, { module: "src/login.ts" }],
  ["what was changed last", { title: "Speed up Node.js", handoffs, notes }, { module: "src/newest.ts" }],
  ["what was noted", { title: "", handoffs: [], notes }, { module: "src/noted.ts" }],
  ["a symbol", { title: "", handoffs: [], notes: [{ modules: ["a"], symbols: ["parse"] }] }, { symbol: "parse" }],
])("finds %s", (_, task, input) => expect(autoContext(task)?.input).toEqual(input));

test("finds nothing in nothing", () => expect(autoContext({ title: "Go", handoffs: [], notes: [] })).toBeNull());
