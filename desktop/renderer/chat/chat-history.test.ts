/*
 * Pins down how stream records turn into chat messages, and how live lines agree with them. Most
 * cases build records with `chunk`, and the fold cases compare the result as short "role: text"
 * lines. The remaining ones check single records, the cut before a running turn and the lines
 * added while a turn runs.
 */
import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import { describe, expect, it } from "vitest";
import { chunkToMessage, emptyHistory, reduceChunks, settledHistoryChunks } from "./chat-history.ts";
import { appendLiveAssistant, appendLiveStatus, failureLines } from "./live-lines.ts";

/**
 * Stands for an agent's record by default; `more` comes last in the spread, so a case can replace
 * the lane or add a run id or detail.
 */
const chunk = (seq: number, kind: StreamChunk["kind"], content: string, more: Partial<StreamChunk> = {}) =>
  ({ seq, kind, content, laneId: "claude-code", taskId: "chat", ...more }) satisfies StreamChunk;

/**
 * Starts from an empty history and leaves out seq and detail, which the cases below check on their
 * own.
 */
const fold = (...chunks: StreamChunk[]) =>
  reduceChunks(emptyHistory(), chunks).messages.map(({ role, text }) => `${role}: ${text}`);

describe("the fold", () => {
  // A row holds the test's name, the records in the order they arrive and the lines expected. In
  // the checkout case only the "done" record leaves a line: the start is passed over and the
  // broken JSON can't be read.
  it.each<[string, StreamChunk[], string[]]>([
    ["joins output", [chunk(1, "output", "Hel"), chunk(2, "output", "lo")], ["assistant: Hello"]],
    [
      "starts a paragraph for a message",
      [chunk(1, "output", "Hello"), chunk(2, "output.message", "World")],
      ["assistant: Hello\n\nWorld"],
    ],
    [
      "keeps one line break where there is one",
      [chunk(1, "output", "Hello\n"), chunk(2, "output.message", "World")],
      ["assistant: Hello\nWorld"],
    ],
    [
      "parts texts at a status",
      [chunk(1, "output", "a"), chunk(2, "activity", "Bash started"), chunk(3, "output", "b")],
      ["assistant: a", "status: Bash started", "assistant: b"],
    ],
    [
      "tells what was got ready for a worker",
      [
        chunk(1, "checkout.stage", '{"stage":"Its own copy","index":1,"total":1,"status":"started"}'),
        chunk(2, "checkout.stage", '{"stage":"Its own copy","index":1,"total":1,"status":"done"}'),
        chunk(3, "checkout.stage", "broken"),
      ],
      ["status: Its own copy"],
    ],
    ["joins reasoning too", [chunk(1, "output", "a"), chunk(2, "reasoning", "b")], ["assistant: ab"]],
    ["goes by number", [chunk(2, "output", "lo"), chunk(1, "output", "Hel")], ["assistant: Hello"]],
  ])("%s", (_, chunks, messages) => {
    expect(fold(...chunks)).toEqual(messages);
  });

  it("folds each record once, and passes over blank ones", () => {
    const page = [chunk(1, "output", "Hello"), chunk(2, "output", "  ")];
    const history = reduceChunks(emptyHistory(), page);
    // The blank record adds no message but still moves lastSeq to 2, so it isn't read again.
    expect(history).toEqual({ messages: [{ role: "assistant", text: "Hello", seq: 1 }], lastSeq: 2 });
    // `toBe` asks for the same object, which lets a caller tell by identity that nothing was new.
    expect(reduceChunks(history, page)).toBe(history);
  });
});

// The prefix counts on the operator's lane only, and that lane needs the prefix: with either
// missing, the record speaks as the assistant and keeps its text whole.
it.each([
  ["zova-chat", "[you] fix it", "user", "fix it"],
  ["zova-chat", "fix it", "assistant", "fix it"],
  ["codex", "[you] fix it", "assistant", "[you] fix it"],
])("a user record on lane %s with %j speaks as %s", (laneId, content, role, text) => {
  expect(chunkToMessage(chunk(1, "user.message", content, { laneId }))).toEqual({ role, text, seq: 1 });
});

it("a status keeps what its tool call was given and gave back, as far as there is any", () => {
  // Empty args count as none and are left out, while the result keeps its flag. With no result
  // either, the message has no detail at all.
  const detail = { args: "", result: "ok", resultTruncated: true };
  expect(chunkToMessage(chunk(1, "activity", "Bash completed", { detail }))?.detail).toEqual({
    result: "ok",
    resultTruncated: true,
  });
  expect(chunkToMessage(chunk(1, "activity", "Bash completed", { detail: { args: "" } }))).not.toHaveProperty("detail");
  // The notice is an output record, yet it reads as a status, even with spaces around it.
  expect(chunkToMessage(chunk(1, "output", " Codex capability preflight completed "))?.role).toBe("status");
});

it("holds the running turn's own records back", () => {
  // The run "root" begins at the second record, so only the first is settled. The third carries no
  // run id but is held back too, because it comes after that start.
  const page = [chunk(1, "output", "a"), chunk(2, "user.message", "b", { runId: "root" }), chunk(3, "output", "c")];
  // Without a run id nothing counts as settled, whereas an id that the page doesn't hold lets the
  // whole page through.
  expect(settledHistoryChunks(page, null)).toEqual([]);
  expect(settledHistoryChunks(page, "root")).toEqual(page.slice(0, 1));
  expect(settledHistoryChunks(page, "other")).toEqual(page);
});

describe("live lines", () => {
  const said = [{ role: "assistant", text: "a" }] as const;

  it("join text as the stream will", () => {
    expect(appendLiveAssistant(said, "b")).toEqual([{ role: "assistant", text: "ab" }]);
    expect(appendLiveAssistant(said, "b", "message")).toEqual([{ role: "assistant", text: "a\n\nb" }]);
    // The status in between keeps the texts apart, which makes three lines rather than two.
    expect(appendLiveAssistant(appendLiveStatus(said, "Bash started"), "b")).toHaveLength(3);
    // Empty text hands back the very same array.
    expect(appendLiveAssistant(said, "")).toBe(said);
  });

  it("keep a failure that only the window knows", () => {
    const sent = { role: "user", text: "Go" } as const;
    const failed = { role: "status", text: "✗ Codex needs setup" } as const;
    // The user's line stays with the failure it led to, and the assistant's text between them
    // goes. Without a failure, nothing is kept.
    expect(failureLines([sent, ...said, failed])).toEqual([sent, failed]);
    expect(failureLines([sent, ...said])).toEqual([]);
  });
});
