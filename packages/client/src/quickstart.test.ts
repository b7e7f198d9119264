/*
 * Checks two decisions of the quickstart: which agent gets the first task, and how a failure is
 * put to the operator. Rows default to an installed, signed-in agent, so a case states only what
 * differs.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { expect, test } from "vitest";
import { classifyVendorFailure, pickQuickstartVendor } from "./quickstart.ts";

const row = (vendor: string, more: Partial<VendorReadiness> = {}) =>
  ({ vendor, installed: true, authenticated: true, ...more }) as VendorReadiness;
const exhausted = { quota: { state: "exhausted", observedAt: "now" } } as const;

// An `authenticated` of null counts as not ready, and "fake" is passed over although its row is
// ready.
test.each([
  [null, null],
  [[row("codex", { authenticated: null }), row("fake")], null],
  [[row("kiro"), row("codex"), row("claude-code")], "claude-code"],
  [[row("codex"), row("claude-code", exhausted)], "codex"],
])("picks the best agent that is ready (%#)", (readiness, vendor) => {
  expect(pickQuickstartVendor(readiness)).toBe(vendor);
});

test.each([
  ["Invalid API key · Please log in", { title: "Codex is not signed in", fixHint: "codex login", retryable: true }],
  ["You hit your usage limit.", { title: "Codex has reached its limit", retryable: false }],
  ["It broke.", { title: "Codex did not finish the first task", detail: "It broke." }],
])("explains %j", (message, failure) => {
  // The row's own hint must win over the general sign-in sentence.
  const readiness = [row("codex", { fixHint: "codex login" })];
  expect(classifyVendorFailure({ vendor: "codex", readiness, error: new Error(message) })).toMatchObject(failure);
});
