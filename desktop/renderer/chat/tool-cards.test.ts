/*
 * Checks the way from a ledger line to a card in three stages: parsing a line, building cards from
 * a run of lines, and naming a tool. Two helpers turn bare strings into activities, so that a case
 * can be written as the lines a ledger would hold, with counts or captured detail added where they
 * matter. The card cases depend on line order, since starts, refusals and outcomes are paired by
 * what came before them.
 */
import { describe, expect, it } from "vitest";
import type { TranscriptActivity } from "./chat-transcript.ts";
import { parseLine } from "./ledger-line.ts";
import { buildToolCards, toolCardProblems } from "./tool-cards.ts";
import { describeTool } from "./tool-names.ts";

/**
 * Defaults to one settled line. `needsAttention` follows from lower-case "denied" or "failed" in
 * the text, so a case that needs it otherwise must pass it in `more`.
 */
const line = (text: string, more: Partial<TranscriptActivity> = {}): TranscriptActivity => ({
  text,
  count: 1,
  needsAttention: /denied|failed/.test(text),
  live: false,
  ...more,
});
const cards = (...lines: (string | TranscriptActivity)[]) =>
  buildToolCards(lines.map((one) => (typeof one === "string" ? line(one) : one)));

// The phase words are case-sensitive and prose isn't a call: "Bash Started" and a sentence that
// ends in "completed" both have to come out as notices.
describe("a line", () => {
  it.each([
    ["Bash started", { kind: "lifecycle", tool: "Bash", phase: "started" }],
    ["Read(notes.txt) completed", { tool: "Read", args: "notes.txt", phase: "completed" }],
    ["Bash is still working", { tool: "Bash", phase: "progress" }],
    [
      "Bash approval failed closed",
      { tool: "Bash", phase: "denied", reason: expect.stringContaining("failed closed") },
    ],
    ["Bash Started", { kind: "notice", status: "note" }],
    ["Codex session started", { kind: "notice", status: "note" }],
    ["Now all the five tests completed", { kind: "notice" }],
    ["ZOVA policy denied: too far", { kind: "notice", status: "denied", reason: "too far" }],
    ["[Task.Progress] half way", { milestone: "task.progress", body: "half way", status: "note" }],
    ["[run.blocked] no key", { milestone: "run.blocked", status: "failed", reason: "no key" }],
    ["[gate.opened] ZOVA denied outside", { status: "denied", reason: "outside" }],
    ["[approval.requested] session tool request: Bash", { status: "note", tool: "Bash" }],
  ])("%s", (text, parsed) => {
    // Compares the named fields alone, so a row can leave out those that it isn't about.
    expect(parseLine(text)).toMatchObject(parsed);
  });
});

describe("cards", () => {
  // In the split case three reads start and two end: the pending card stays first with a repeat of
  // 1, and the two that ended follow as a card of their own. In the denial case three lines yield
  // one card, as the refusal is taken off the list once its reason is used.
  it.each<[string, (string | TranscriptActivity)[], object[]]>([
    ["pair a start with its end", ["Bash started", "Bash completed"], [{ title: "Ran a shell command", status: "ok" }]],
    ["show an end without a start", ["Bash completed"], [{ status: "ok", repeat: 1, icon: "terminal" }]],
    [
      "split when only some calls ended",
      [line("Read(notes.txt) started", { count: 3 }), line("Read(notes.txt) completed", { count: 2 })],
      [
        { status: "pending", repeat: 1, summary: "notes.txt" },
        { status: "ok", repeat: 2, summary: "notes.txt" },
      ],
    ],
    [
      "take the reason of a denial from the refusal before it",
      ["Write started", "ZOVA denied: outside the workspace", "Write denied"],
      [
        {
          title: "Wrote a file",
          status: "denied",
          icon: "gate",
          reason: "outside the workspace",
          governance: "Denied by ZOVA governance",
        },
      ],
    ],
    [
      "tell an approval on the call's own card",
      ["Bash started", "Bash approved", "Bash completed"],
      [{ status: "ok", governance: "Approved by ZOVA governance" }],
    ],
    ["count equal calls in a row", ["Bash completed", "Bash completed"], [{ status: "ok", repeat: 2 }]],
    [
      "name milestones",
      ["[contract.failed] no worker", "[task.progress] half way"],
      [
        { title: "Dispatch contract failed", status: "failed", reason: "no worker" },
        { title: "Progress", status: "note", summary: "half way" },
      ],
    ],
  ])("%s", (_, lines, expected) => {
    expect(cards(...lines)).toMatchObject(expected);
    // Builds again from the same activities, so the builder mustn't change its input. The length
    // shows that no extra card, such as a used refusal, is left behind.
    expect(cards(...lines)).toHaveLength(expected.length);
  });

  it("hold what the call was given and gave back, and no echo of its steps", () => {
    const [card] = cards(
      line("Bash started", { detail: { args: "npm  test" } }),
      line("Bash completed", { detail: { result: "x".repeat(9000) } }),
    );
    // `args` keeps both spaces while the summary collapses them. `detail` is empty because the two
    // lines merely echo the call's start and end.
    expect(card).toMatchObject({ args: "npm  test", summary: "npm test", outputTruncated: true, detail: [] });
    // Of 9000 characters the last 8191 stay, and the ellipsis in front makes 8192.
    expect(card?.output).toHaveLength(8192);
  });

  it("say at a glance what a call was for", () => {
    const args = '{ "brief": "GOAL: Build the index\\nOf all notes.", "role": "implementer" }';
    // The summary comes from the first property, `brief`, once its JSON escapes are resolved; the
    // role after it isn't looked at.
    expect(cards(line("mcp__zova__dispatch started", { detail: { args } }))[0]?.summary).toBe("Build the index");
    const waits = line("mcp__zova__dispatch_status started", { detail: { args: '{ "waitSeconds": 25 }' } });
    // The first value is a number, which the summary's pattern doesn't match.
    expect(cards(waits)[0]?.summary).toBeUndefined();
  });

  it("bound what they show", () => {
    const fullText = Array.from({ length: 50 }, (_, at) => `line ${at}`).join("\n");
    const [card] = cards(line("line 0", { fullText }));
    // The fifty lines pass the limit of 40 lines long before the limit on characters.
    expect(card?.detail).toHaveLength(40);
    expect(card?.detailTruncated).toBe(true);
  });

  it("sum up what went wrong", () => {
    const wrong = cards("Bash failed", "Read failed", "ZOVA denied: no", "Write denied");
    // The refusal and the denied write are one card, so `denied` is 1 and not 2. The failures stay
    // two cards, as their tools differ.
    expect(toolCardProblems(wrong)).toEqual({ failed: 2, denied: 1, label: "2 failed · 1 denied" });
    expect(toolCardProblems(cards("Bash completed"))).not.toHaveProperty("label");
  });
});

// "constructor" guards the lookup of known names: a plain object would find its inherited property
// there, whereas the Map finds nothing and the name itself becomes the title.
it.each([
  ["mcp__zova__memory_search", "Shared memory · memory_search", "brain"],
  ["zova.dispatch", "Crew · dispatch", "crew"],
  ["mcp__gitnexus__query", "Code graph · query", "graph"],
  ["mcp__docs__search", "docs · search", "graph"],
  ["Grep", "Searched file contents", "file"],
  ["constructor", "constructor", "step"],
])("%s is titled %s", (tool, title, icon) => {
  expect(describeTool(tool)).toEqual({ title, icon });
});
