/*
 * Checks how chat messages become the rows of a conversation. Small tuples are turned into settled
 * messages, which carry a seq, or live ones, which don't, and the tests compare the items built
 * from them. They cover the grouping into turns, the hiding of live lines that the history already
 * holds, and the reuse of unchanged items. The label and cutting helpers are tested directly at
 * the end.
 */
import { describe, expect, it } from "vitest";
import type { ChatMessage } from "./chat-history.ts";
import { buildChatTranscript, concise, elapsedLabel, type TranscriptItem, type WorkItem } from "./chat-transcript.ts";

/**
 * The args become the tool detail, which decides whether two lines with the same text count as
 * equal.
 */
type Line = [role: ChatMessage["role"], text: string, args?: string];

const message = ([role, text, args]: Line): ChatMessage => ({ role, text, ...(args && { detail: { args } }) });
/**
 * seq counts from 1; its presence alone marks a message as settled.
 */
const settled = (...lines: Line[]) => lines.map((line, at) => ({ ...message(line), seq: at + 1 }));
const live = (...lines: Line[]) => lines.map(message);

const transcript = (history: ChatMessage[], liveLines: ChatMessage[] = [], running = false) =>
  buildChatTranscript({ history, live: liveLines, running });
const outline = (items: TranscriptItem[]) => items.map((item) => (item.kind === "work" ? "work" : item.text));
const workOf = (...lines: Line[]) => transcript(settled(...lines)).find((item) => item.kind === "work") as WorkItem;

describe("a turn", () => {
  it("is the message, the work and the answer", () => {
    // "Read" falls under Explored, while "Bash completed" matches no phase and becomes Worked.
    // Without timestamps the duration is "this turn".
    const items = transcript(
      settled(["user", "Go"], ["status", "Read(a.ts) started"], ["status", "Bash completed"], ["assistant", "Done"]),
    );
    expect(items).toMatchObject([
      { role: "user", text: "Go", finalSummary: false },
      { kind: "work", phases: ["Explored", "Worked"], duration: "this turn", live: false },
      { role: "assistant", text: "Done", finalSummary: true },
    ]);
  });

  it("has no work where there was only an answer", () => {
    expect(outline(transcript(settled(["user", "Hi"], ["assistant", "Hello"])))).toEqual(["Hi", "Hello"]);
    expect(transcript([])).toEqual([]);
  });

  it("tells its earlier answers as notes", () => {
    // With no status in the turn, the phase comes from the note: "search" gives Explored. "Done"
    // is the last answer and so no note.
    const work = workOf(["user", "Go"], ["assistant", "I search first\nthen more"], ["assistant", "Done"]);
    expect(work).toMatchObject({ phases: ["Explored"], phaseNotes: ["I search first"], activities: [] });
  });

  it("that ZOVA began by itself leaves the answer before it alone", () => {
    // The continuation line starts a second turn, so "Two are at it." is still the last answer of
    // its own. The task.completed line isn't an echo, as "help" isn't a session or turn ending.
    const history = settled(
      ["user", "Go"],
      ["assistant", "Two are at it."],
      ["status", "[task.completed] Codex: help"],
      ["status", "[continuation] An agent ended (done). The orchestrator goes on."],
      ["assistant", "All is done."],
    );
    expect(outline(transcript(history))).toEqual(["Go", "work", "Two are at it.", "work", "All is done."]);
  });

  it("counts equal lines in a row", () => {
    // The third line differs by its args, and the last is parted from its equals by the Read line,
    // so neither joins the first two.
    const work = workOf(
      ["status", "Bash started"],
      ["status", "Bash started"],
      ["status", "Bash started", "ls"],
      ["status", "Read started"],
      ["status", "Bash started"],
    );
    expect(work.activities.map(({ text, count }) => `${text} ×${count}`)).toEqual([
      "Bash started ×2",
      "Bash started ×1",
      "Read started ×1",
      "Bash started ×1",
    ]);
  });

  it("shows no echo of itself", () => {
    const hidden: Line[] = [
      ["status", "[you] Go"],
      ["status", "[contract.single] one worker"],
      ["status", "[task.started] Claude session started"],
    ];
    expect(transcript(settled(...hidden))).toEqual([]);
    // The echo pattern knows only claude and codex sessions; one of another name stays visible.
    expect(workOf(["status", "[task.started] Cursor session started"]).activities).toHaveLength(1);
  });

  it("says when it needs attention", () => {
    expect(workOf(["status", "Bash failed"]).needsAttention).toBe(true);
    expect(workOf(["status", "✗ no answer"]).needsAttention).toBe(true);
    expect(workOf(["status", "Bash completed"]).needsAttention).toBe(false);
  });
});

describe("live lines", () => {
  // "Go" is sent twice, so the live turn has to be matched with the later one, not with the one
  // before "Early".
  const history = settled(["user", "Go"], ["assistant", "Early"], ["user", "Go"], ["status", "Bash started"]);
  const turn = live(["user", "Go"], ["status", "Bash started"], ["assistant", "Done"]);

  it("all show while the turn runs, and later only those that the stream lacks", () => {
    expect(outline(transcript(history, turn, true))).toEqual(["Go", "Early", "Go", "work", "Go", "work", "Done"]);
    expect(outline(transcript(history, turn))).toEqual(["Go", "Early", "Go", "work", "Done"]);
  });

  it("hide behind one settled line each", () => {
    // One settled Bash line hides one of the two live ones. The other joins the settled line in
    // the same turn, hence count 2 and live.
    const twice = live(["user", "Go"], ["status", "Bash started"], ["status", "Bash started"]);
    const last = transcript(history, twice).at(-1) as WorkItem;
    expect(last.activities).toMatchObject([{ count: 2, live: true }]);
  });

  it("give an answer that isn't final yet", () => {
    expect(transcript([], turn, true).at(-1)).toMatchObject({ text: "Done", live: true, finalSummary: false });
  });
});

it("leaves what didn't change as it was, so that it isn't drawn again", () => {
  const history = settled(["user", "Go"], ["status", "Bash started"], ["assistant", "Done"]);
  const turn = live(["user", "More"], ["status", "Read started"], ["assistant", "A"]);
  // Six items: three of the history, then the live message, its work and its answer. Only the
  // grown answer may be a new object.
  const before = transcript(history, turn, true);
  const after = transcript(history, [...turn.slice(0, -1), { role: "assistant", text: "AB" }], true);
  expect(after.map((item, at) => item === before[at])).toEqual([true, true, true, true, true, false]);
});

// The second case has its times in reverse and no seconds left over; in the fourth, 0.4 s rounds
// to 0.
it.each([
  [["10:00:00", "10:03:07"], "3m 7s"],
  [["10:03:00", "10:00:00"], "3m"],
  [["10:00:00", "10:00:42"], "42s"],
  [["10:00:00.2", "10:00:00.6"], "under a second"],
  [["10:00:00"], "this turn"],
])("from %j it took %s", (times, label) => {
  const entries = times.map((time) => ({ role: "status", text: "x", timestamp: `2026-05-04T${time}Z` }) as const);
  expect(elapsedLabel(entries)).toBe(label);
});

it("cuts a long line", () => {
  // 179 characters and the ellipsis make exactly 180.
  expect(concise("x".repeat(300), 180)).toBe(`${"x".repeat(179)}…`);
});
