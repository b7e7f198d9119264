/*
 * Pins down which control requests parse, which verbs each authority gets, and how the long poll's
 * query and cursor are read. The request and query cases go straight through the schemas, while
 * the cursors are checked by the refusals they cause.
 */
import { expect, test } from "vitest";
import { refusalsOf } from "../sample-refusals.ts";
import {
  AGENT_CONTROL_REQUEST_VERBS,
  AGENT_CONTROL_VERBS,
  type AgentControlAuthority,
  AgentControlRequest,
  agentControlStatusClass,
  agentControlVerbsForAuthority,
  BARE_AGENT_CONTROL_VERBS,
} from "./agent-control.ts";
import { ControlWaitQuery } from "./wait.ts";

// The first two rows sit on the text limit of 64 * 1024 = 65,536 characters and one past it.
test.each<[Record<string, unknown>, boolean]>([
  [{ verb: "message", text: "x".repeat(65_536) }, true],
  [{ verb: "message", text: "x".repeat(65_537) }, false],
  [{ verb: "message", text: "" }, false],
  [{ verb: "inspect", note: "why" }, false],
  [{ verb: "cancel" }, true],
  [{ verb: "review" }, false],
  [{ verb: "create" }, false],
  [{ verb: "steer", sessionConfig: { kind: "session_config", verb: "set_mode", modeId: "plan" } }, true],
])("request %# is valid: %s", (request, valid) => {
  expect(AgentControlRequest.safeParse(request).success).toBe(valid);
});

test("each authority has its verbs", () => {
  // The matrix has 14 verbs, 13 have a request as "create" has none, and 9 of those need nothing
  // but the verb.
  expect([AGENT_CONTROL_VERBS.length, AGENT_CONTROL_REQUEST_VERBS.length, BARE_AGENT_CONTROL_VERBS.length]).toEqual([
    14, 13, 9,
  ]);
  expect(agentControlVerbsForAuthority("reader")).toEqual(["inspect"]);
  expect(agentControlVerbsForAuthority("job_control").join(" ")).toBe(
    "message steer soft_interrupt cancel pause resume inspect review archive",
  );
  // Compares order too, which holds the matrix and the request shapes in step.
  expect(agentControlVerbsForAuthority("operator")).toEqual(AGENT_CONTROL_REQUEST_VERBS);
  // The cast lets an unknown rank through; its index of -1 lies below the reader's 0.
  expect(agentControlVerbsForAuthority("nobody" as AgentControlAuthority)).toEqual([]);
  expect(["queued", "running", "paused", "done"].map(agentControlStatusClass)).toEqual([
    "queued",
    "running",
    "terminal",
    "terminal",
  ]);
});

// Null stands for a refused query. "a,,b,a" loses its empty part and its repeat, 30000 is cut to
// 25,000, and the unknown key is dropped. 65 distinct ids exceed the limit of 64.
test.each<[Record<string, unknown>, Record<string, unknown> | null]>([
  [{}, { jobIds: [], waitMs: 10_000 }],
  [
    { jobIds: "a,,b,a", waitMs: "30000", other: 1 },
    { jobIds: ["a", "b"], waitMs: 25_000 },
  ],
  [{ waitMs: "-5" }, { jobIds: [], waitMs: 0 }],
  [{ waitMs: "12.9" }, { jobIds: [], waitMs: 12 }],
  [{ waitMs: "soon" }, null],
  [{ jobIds: Array.from({ length: 65 }, (_, i) => i).join() }, null],
  [{ topics: "jobs" }, null],
])("the wait query %j reads as %j", (query, read) => {
  expect(ControlWaitQuery.safeParse(query).data ?? null).toEqual(read);
});

// The counter may be 0 but takes no leading zero, and the hex part must be lower case.
test.each([
  ["v1.0123456789abcdef.0", []],
  ["v1.0123456789abcdef.01", ["cursor: invalid_format"]],
  ["v1.0123456789ABCDEF.0", ["cursor: invalid_format"]],
])("the cursor %s", (cursor, refusals) => {
  expect(refusalsOf("ControlWaitResult", { cursor })).toEqual(refusals);
});
