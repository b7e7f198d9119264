/*
 * Checks the small rules around the composer without rendering it: reading the model command,
 * judging a model change, finding what blocks a message, queueing, and naming a session's facts.
 * The functions are called with plain values and their results compared.
 */
import { expect, it } from "vitest";
import { enqueueComposerMessage } from "./message-queue.ts";
import { parseModelCommand, resolveModelChange } from "./model-command.ts";
import { buildSessionEntryFacts } from "./session-facts.ts";
import { resolveComposerSubmitBlocker } from "./submit-blocker.ts";

// An empty string means the command without a model, null that the text is no command. The command
// must come first and end as a word, so "/models" is plain text.
it.each([
  ["/model", ""],
  ["  /model   ", ""],
  ["/model\nopus ", "opus"],
  ["/models are nice", null],
  ["use /model opus", null],
])("%j asks for the model %j", (text, model) => {
  expect(parseModelCommand(text)).toBe(model);
});

// null and "zova/default" both clear the model; a value that looks like an option is refused.
it.each([
  [null, { kind: "clear", note: "Model reset to the claude-code default for this chat." }],
  ["zova/default", { kind: "clear" }],
  ["sonnet", { kind: "set", model: "sonnet", note: "Model set to sonnet for this chat." }],
  ["--yolo", { kind: "reject", note: expect.stringMatching(/^✗ /) }],
])("a change to %j", (model, change) => {
  expect(resolveModelChange(model, "claude-code")).toMatchObject(change);
});

it("a message is blocked by the first thing in its way, and by nothing during a turn", () => {
  const readinessIssue = { vendor: "codex", label: "Codex", blocking: true, detail: "No sign-in", fixHint: "" };
  const budget = { status: "exhausted", summaryLabel: "pool exhausted (0s of 2m)" } as const;
  const all = { running: false, readinessIssue, budget };
  // With everything in the way, readiness wins. An issue that doesn't block lets the budget come
  // forward, and a running turn lifts both.
  const kinds = [
    all,
    { ...all, readinessIssue: { ...readinessIssue, blocking: false } },
    { ...all, running: true },
  ].map((facts) => resolveComposerSubmitBlocker(facts)?.kind ?? null);
  expect(kinds).toEqual(["readiness", "budget-exhausted", null]);
  expect(resolveComposerSubmitBlocker(all)?.message).toBe("Set up Codex to send.");
});

it("queues words, not blanks", () => {
  // The text is trimmed; one that is blank after that adds no entry.
  expect(enqueueComposerMessage([], "  go on ", 5, "a")).toEqual([{ id: "a", text: "go on", enqueuedAt: 5 }]);
  expect(enqueueComposerMessage([], " \n")).toEqual([]);
});

it("tells a session's facts", () => {
  // Only the number of approvals counts here, so plain numbers will do.
  const facts = buildSessionEntryFacts({
    approvals: [1, 2],
    missionBudget: { status: "poll-fail", summaryLabel: "budget unavailable" },
  });
  expect(facts.map(({ label }) => label)).toEqual(["2 gates waiting", "Budget unread"]);
  // Without a budget there is no budget fact, while the gates are told even at zero.
  expect(buildSessionEntryFacts({ approvals: [], missionBudget: null })).toEqual([
    { id: "gate", label: "No pending gates", tone: "ready" },
  ]);
});
