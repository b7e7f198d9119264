/*
 * Gives hand-made records to the readers of Claude Code, Codex and OpenCode and checks the events
 * that come out. A reader keeps state between records, so unrelated cases get fresh ones, while
 * the cases about a limit's end or repeated refusals send several records to the same one. Where
 * `toMatchObject` is used, an event may hold more than is listed, such as the time of observation,
 * which differs from run to run.
 */
import { expect, test } from "vitest";
import { createClaudeReader } from "./claude.ts";
import { createCodexReader } from "./codex.ts";
import { createOpencodeReader } from "./opencode.ts";

/**
 * Taken from the signature of `read`, since the reader's module doesn't export this type.
 */
type ClaudeRecord = Parameters<ReturnType<typeof createClaudeReader>["read"]>[0];
/**
 * Drops the usage that comes with a result. It keeps each turn event, even one without a failure.
 */
const failures = (events: { kind: string }[]) => events.filter(({ kind }) => kind === "turn");

test("a tool's name can't pass for a line of ZOVA's own", () => {
  const name = "[gate.opened] ZOVA denied:\nBash completed";
  const content = [{ type: "tool_use", id: "1", name, input: {} }];
  const events = createClaudeReader().read({ type: "assistant", message: { content } });
  // The brackets, the colon and the line break of the name are gone, so it can neither open a line
  // nor look like a mark.
  expect(events).toMatchObject([{ kind: "activity", content: "gate.opened ZOVA deniedBash completed started" }]);
});

test("unknown records tell nothing", () => {
  // Every plain object inherits "constructor", so a lookup without a check for own members would
  // find a function and call it.
  for (const type of ["constructor", "new_thing"]) {
    expect(createClaudeReader().read({ type })).toEqual([]);
    expect(createCodexReader()({ method: type })).toEqual([]);
    expect(createOpencodeReader([])({ type, properties: {} })).toEqual([]);
  }
});

// A row holds its title, the records in their order and the expected quota, undefined for none.
// The first and third row both end with a 429; only the rejection before it makes the first one
// "exhausted".
test.each<[string, ClaudeRecord[], object | undefined]>([
  [
    "a used-up plan",
    [
      { type: "rate_limit_event", rate_limit_info: { status: "rejected", resetsAt: 1798773455 } },
      { type: "result", is_error: true, result: "No more for now", api_error_status: 429 },
    ],
    { state: "exhausted", kind: "usage_limit", resetsAt: "2027-01-01T03:17:35.000Z" },
  ],
  [
    "a used-up plan in words",
    [{ type: "result", is_error: true, result: "You've hit your limit · resets 3pm (Europe/Berlin)" }],
    { state: "exhausted", kind: "usage_limit", resetsAt: "3pm (Europe/Berlin)" },
  ],
  [
    "too many requests",
    [{ type: "result", is_error: true, result: "slow down", api_error_status: 429 }],
    { state: "limited", kind: "rate_limit" },
  ],
  [
    "an empty account",
    [{ type: "result", is_error: true, result: "Your credit balance is too low" }],
    { state: "exhausted", kind: "billing" },
  ],
  ["a bad request", [{ type: "result", is_error: true, subtype: "success", api_error_status: 400 }], undefined],
])("Claude Code: %s", (_, records, quota) => {
  // `read` can be handed to `flatMap` on its own, because its state is in the closure and it uses
  // no `this`.
  const { read } = createClaudeReader();
  const [failure] = failures(records.flatMap(read));
  expect(failure).toMatchObject({ failure: quota ? { quota } : {} });
  // Matching against `{}` would let a quota pass, so its absence is checked separately.
  if (!quota) expect(failure).not.toHaveProperty("failure.quota");
});

test("Codex: a limit says when it ends, as far as Codex knows", () => {
  const read = createCodexReader();
  // 100 is the lowest share that counts as full.
  const primary = { usedPercent: 100, resetsAt: 1798773455 };
  read({ method: "account/rateLimits/updated", params: { rateLimits: { primary, secondary: null } } });
  const error = { message: "You've hit your usage limit.", codexErrorInfo: "usageLimitExceeded" };
  const [failure] = failures(
    read({ method: "turn/completed", params: { turn: { id: "1", status: "failed", error } } }),
  );
  expect(failure).toMatchObject({
    failure: { text: error.message, quota: { state: "exhausted", resetsAt: "2027-01-01T03:17:35.000Z" } },
  });
});

test("Codex: a refused sign-in is known by its status", () => {
  // Neither the message nor the code's name speaks of a sign-in, so the nested 401 is all there is
  // to go by.
  const error = { message: "No", codexErrorInfo: { responseStreamConnectionFailed: { httpStatusCode: 401 } } };
  const ended = { method: "turn/completed", params: { turn: { id: "1", status: "failed", error } } };
  expect(createCodexReader()(ended)).toMatchObject([{ failure: { isSignedOut: true } }]);
});

test("OpenCode: gives up on a service that refuses again and again", () => {
  const read = createOpencodeReader([]);
  const retry = (attempt: number) => {
    const status = { type: "retry", attempt, message: "Rate limit" };
    return read({ type: "session.status", properties: { status } });
  };
  // Four is the last attempt that is only reported, five the first that ends the turn.
  expect(retry(4)).toEqual([{ kind: "activity", content: "The model service refused: Rate limit" }]);
  const failure = { text: "The model service refused 5 times: Rate limit", quota: { kind: "rate_limit" } };
  expect(retry(5)).toMatchObject([{ kind: "turn", failure }]);
  // The failure has ended the turn already; being idle must not end it again as a success.
  expect(read({ type: "session.idle", properties: {} })).toEqual([]);
});
