/*
 * Checks which registrations of a custom agent are accepted and with what message others are
 * refused.
 */
import { expect, test } from "vitest";
import { CustomAgentRegistration } from "./custom-agent.ts";

/**
 * The spaces around the display name are there to show that it gets trimmed.
 */
const registration = { slug: "aider", displayName: " Aider ", command: "aider" };

test("an agent of the operator's own takes no arguments unless told", () => {
  expect(CustomAgentRegistration.parse(registration)).toEqual({ ...registration, displayName: "Aider", args: [] });
});

test.each([
  [{ slug: "shell" }, "'shell' is reserved"],
  [{ slug: "Shell" }, "must be a lowercase slug"],
  [{ slug: "a".repeat(65) }, "must be a lowercase slug"],
  [{ args: Array(33).fill("x") }, "Too big"],
])("refused: %j", (change, message) => {
  const { error } = CustomAgentRegistration.safeParse({ ...registration, ...change });
  // Looks at the first issue alone and at part of its message, so further issues would not fail
  // the test.
  expect(error?.issues[0]?.message).toContain(message);
});
