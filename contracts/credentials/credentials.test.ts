/*
 * Holds the two secret detectors and the remote token format to their limits, mostly with pairs of
 * inputs that lie just on either side of one.
 */
import { expect, test } from "vitest";
import { hasHighEntropyValue, hasSecretAssignment } from "./detectors.ts";
import { REMOTE_MCP_TOOLS, REMOTE_MCP_USER_CODE_ALPHABET, RemoteMcpToken } from "./remote-mcp.ts";

// The first two values have 11 and 12 characters, around the shortest length that counts. The last
// row repeats an unclosed assignment 50,000 times to show that long input stays cheap.
test.each([
  ["db_password = hunter2hunt", false],
  ["db_password = hunter2hunte", true],
  ['{"accessToken": "abcdefghij0123456789"}', true],
  ['token: "two words here"', false],
  ["password=<your password here>", false],
  ["password=<your-password-here>", false],
  [`password=\${DATABASE_PASSWORD}`, false],
  ["password=xxxxxxxxxxxxxxxx", false],
  ["password=your-password-here", false],
  ["name=my-secret-value", false],
  ["a=b, api-key: 0123456789ab", true],
  [`token='${"token='".repeat(50_000)}`, false],
])("%s assigns a secret: %s", (text, found) => {
  expect(hasSecretAssignment(text)).toBe(found);
});

/**
 * Forty different letters, about 5.3 bits each. Cutting one leaves 39, too short a run, while
 * repeated hex digits reach exactly 4 bits, which isn't enough.
 */
const random = "ABCDEFGHIJKLMNOPQRSTabcdefghijklmnopqrst";
test.each([
  [`the secret is ${random}`, true],
  [`the secret is ${random.slice(1)}`, false],
  [`the value is ${random}`, false],
  [`the secret is <${random}>`, false],
  [`the secret is \${${random}}`, false],
  [`secret digest ${"0123456789abcdef".repeat(4)}`, false],
  [`secret ${"a".repeat(100_000)}`, false],
])("%s holds a random value: %s", (text, found) => {
  expect(hasHighEntropyValue(text)).toBe(found);
});

// The id needs 20 to 32 lower-case letters or digits, the secret exactly 43 characters; a trailing
// newline is refused as well.
test.each([
  ["a".repeat(32), "_".repeat(43), true],
  ["a".repeat(19), "_".repeat(43), false],
  ["A".repeat(20), "_".repeat(43), false],
  ["a".repeat(20), "_".repeat(42), false],
  ["a".repeat(20), `${"_".repeat(42)}+`, false],
  ["a".repeat(20), `${"_".repeat(43)}\n`, false],
])("a remote token of id %s and secret %j is valid: %s", (id, secret, valid) => {
  expect(RemoteMcpToken.safeParse(`zova_rmcp_${id}_${secret}`).success).toBe(valid);
});

test("outside agents reach seventeen tools and type codes of 31 characters", () => {
  expect([REMOTE_MCP_TOOLS.length, REMOTE_MCP_USER_CODE_ALPHABET.length]).toEqual([17, 31]);
});
