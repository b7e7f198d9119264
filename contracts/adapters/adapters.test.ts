/*
 * Checks both kinds of adapter manifest and the ids made from their slugs. The two tables change
 * one member of a sample entry and compare the refusals, with paths written relative to that
 * entry. The remaining tests cover the slug's length, the defaults and the size computed from the
 * limits.
 */
import { expect, test } from "vitest";
import { refusalsOf } from "../sample-refusals.ts";
import { isExternalAdapterId } from "./external.ts";
import {
  isTerminalAdapterId,
  TERMINAL_ADAPTER_LIMITS,
  TerminalAdapterManifest,
  terminalAdapterManifestMaxBytesFromLimits,
} from "./terminal.ts";

/**
 * One key above the limit of 16. The names are well formed, so the count is the sole reason for
 * refusal.
 */
const seventeenKeys = Object.fromEntries(Array.from({ length: 17 }, (_, i) => [`KEY_${i}`, ""]));

// In a terminal command `&` and a tab pass, while `|` and `$` do not.
test.each<[string, unknown, string[]]>([
  ["command", "agent | tee", ["command: command is argv0 only — no shell metacharacters"]],
  ["command", "$HOME/agent", ["command: command is argv0 only — no shell metacharacters"]],
  ["command", "/opt/a&b\tagent", []],
  ["args", ["a\u0007"], ["args.0: argument contains a control character"]],
  ["env", seventeenKeys, ["env: too many env keys"]],
  ["env", { PATH: "/tmp" }, ["env.PATH: env key is in the process-control refusal set"]],
  ["env", { lower: "x" }, ["env.lower: invalid_format"]],
  ["slug", "other", ["slug: entry slug must match its record key"]],
  ["shell", true, [": unrecognized_keys"]],
])("a terminal adapter with %s %j", (member, value, refusals) => {
  const entry = "entries.my-agent";
  // A refusal of the entry itself starts with a colon and is joined without a dot, giving
  // "entries.my-agent: unrecognized_keys". The others name a member, as in
  // "entries.my-agent.args.0: ...".
  expect(refusalsOf("TerminalAdapterManifest", { [`${entry}.${member}`]: value })).toEqual(
    refusals.map((refusal) => (refusal.startsWith(":") ? `${entry}${refusal}` : `${entry}.${refusal}`)),
  );
});

// Here `$` passes and `&` does not, the reverse of terminal commands. Advertising just
// `models.list` gives two refusals, because the checks for start and wait both run.
test.each<[string, unknown, string[]]>([
  ["command", "a & b", ["command: command is one argv0 path, never a shell expression"]],
  ["command", "$HOME/agent", []],
  ["displayName", "a\tb", ["displayName: control characters are not allowed"]],
  ["operations", ["session.start"], ["operations: session.wait must be advertised"]],
  [
    "operations",
    ["models.list"],
    ["operations: session.start must be advertised", "operations: session.wait must be advertised"],
  ],
  ["auth", undefined, []],
  ["auth.envKeys", ["ZOVA_API_TOKEN"], ["auth.envKeys.0: ZOVA_* control-plane keys are never adapter auth"]],
  ["auth.envKeys", ["HOME"], ["auth.envKeys.0: process-control keys are never adapter auth"]],
  ["auth.envKeys", ["GITHUB_TOKEN"], ["auth.envKeys.0: operator credentials are never adapter auth"]],
])("an external adapter with %s %j", (member, value, refusals) => {
  const entry = "entries.my-adapter";
  expect(refusalsOf("ExternalAdapterManifest", { [`${entry}.${member}`]: value })).toEqual(
    refusals.map((refusal) => `${entry}.${refusal}`),
  );
});

test.each<[unknown, boolean]>([
  ["my-agent", true],
  ["My-agent", false],
  ["-agent", false],
  ["a".repeat(64), true],
  ["a".repeat(65), false],
])("the slug %s makes an adapter id: %s", (slug, valid) => {
  expect([isTerminalAdapterId(`term:${slug}`), isExternalAdapterId(`ext:${slug}`)]).toEqual([valid, valid]);
  // A valid slug does not help under the other kind's prefix.
  expect(isTerminalAdapterId(`ext:${slug}`)).toBe(false);
});

test("a terminal adapter needs only its command", () => {
  // The spaces around the command are trimmed, and members without a default, such as
  // `displayName`, stay out of the result.
  const manifest = TerminalAdapterManifest.parse({ version: 1, entries: { a: { slug: "a", command: " a " } } });
  expect(manifest.entries.a).toEqual({
    slug: "a",
    command: "a",
    args: [],
    env: {},
    inputEncoding: "utf8-newline",
    processModel: "foreground",
    interrupt: "process-group",
  });
  // The exact number guards the formula: a changed limit or term shows up here.
  expect(terminalAdapterManifestMaxBytesFromLimits(TERMINAL_ADAPTER_LIMITS)).toBe(2_217_280);
});
