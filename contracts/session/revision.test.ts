/*
 * Checks the limits of the revision schemas: labels and retry keys through changed sample records,
 * the other schemas by parsing small objects directly.
 */
import { expect, test } from "vitest";
import { refusalsOf } from "../sample-refusals.ts";
import { RetentionPolicy, SessionContinueRequest, SessionRewindRequest } from "./revision.ts";

const badLabel = "label: label must use NFC Unicode without control characters";

// NFC joins e and U+0301 into U+00E9, so only the composed spelling equals its normal form. The
// 201 letters fit the key's pattern, which leaves length as the sole refusal.
test.each<[Record<string, unknown>, string[]]>([
  [{ label: "" }, []],
  [{ label: "caf\u00e9" }, []],
  [{ label: "cafe\u0301" }, [badLabel]],
  [{ label: "a\tb" }, [badLabel]],
  [{ retryKey: "a.b" }, ["retryKey: invalid_format"]],
  [{ retryKey: "x".repeat(201) }, ["retryKey: too_big"]],
])("a fork with %j", (changes, refusals) => {
  expect(refusalsOf("SessionForkRequest", changes)).toEqual(refusals);
});

// Days 0 and 3650 are the accepted ends; 30 with enabled false breaks only the rule that ties the
// two fields.
test.each([
  [{ days: 0, enabled: false }, true],
  [{ days: 30, enabled: false }, false],
  [{ days: 3650, enabled: true }, true],
  [{ days: 3651, enabled: true }, false],
])("retention %j is valid: %s", (policy, valid) => {
  expect(RetentionPolicy.safeParse(policy).success).toBe(valid);
});

test("a rewind names the epoch that it expects, and a continuation is approximate unless it says so", () => {
  // Only the epoch is absent here; the next line adds 0, the lowest that is accepted.
  expect(SessionRewindRequest.safeParse({ to: 1, retryKey: "a" }).success).toBe(false);
  expect(SessionRewindRequest.safeParse({ to: 1, retryKey: "a", expectedEpoch: 0 }).success).toBe(true);
  expect(SessionContinueRequest.parse({ brief: "Go on", retryKey: "a" }).replay).toBe("approximate");
});
