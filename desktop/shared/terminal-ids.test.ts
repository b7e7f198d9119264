import { expect, test } from "vitest";
import { chatTerminalSessionId, parseChatTerminalScope, parseChatTerminalSessionId } from "./terminal-ids.ts";

test.each([
  ["abc:shell.1", { chatId: "abc", kind: "shell", ordinal: 1 }],
  ["a:b:claude-code.12", { chatId: "a:b", kind: "claude-code", ordinal: 12 }],
  ["abc:shell.0", { chatId: "abc:shell.0", kind: null, ordinal: null }],
  ["abc:shell.10000", { chatId: "abc:shell.10000", kind: null, ordinal: null }],
  [":shell.1", { chatId: ":shell.1", kind: null, ordinal: null }],
  ["", null],
])("the scope %j", (scope, parsed) => expect(parseChatTerminalScope(scope)).toEqual(parsed));

test("an id is made and read back", () => {
  const id = chatTerminalSessionId("c", "shell", 2);
  expect(parseChatTerminalSessionId(id)).toEqual({ chatId: "c", kind: "shell", ordinal: 2 });
  expect(() => chatTerminalSessionId("c", "Shell", 2)).toThrow("'Shell.2' is not a valid terminal tab slot");
});
