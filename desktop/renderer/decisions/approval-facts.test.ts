/*
 * Checks the text that approvalEvidence makes of a tool call: the order of its parts, the dropped
 * description and the marking of hidden characters.
 */
import { expect, it } from "vitest";
import { approvalEvidence } from "./approval-facts.ts";

it.each<[string, Record<string, string>, string]>([
  [
    "a command without what is said of it",
    { command: "ls\n\tx", description: "Looks", timeout: "5" },
    "ls\n\tx\n\ntimeout: 5",
  ],
  ["all that another tool gets", { title: "Fix", description: "All of it" }, "title: Fix\n\ndescription: All of it"],
  [
    "characters that hide or reorder text",
    { command: "echo \u202eyas\u200b \u{e0041}" },
    "echo ⟨U+202E⟩yas⟨U+200B⟩ ⟨U+E0041⟩",
  ],
])("shows %s", (_, details, shown) => {
  // Complete enough to be parsed as evidence, so details alone are shown and not the whole object
  // as JSON.
  const evidence = { action: "Bash", scope: "/", riskLevel: "unknown", impactIfApproved: "It runs.", details };
  expect(approvalEvidence(evidence)).toBe(shown);
});
