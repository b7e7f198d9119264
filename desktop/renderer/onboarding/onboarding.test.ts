/*
 * Covers the pure part of onboarding: when the guide shows, which step and guidance a readiness
 * row leads to, and the lines that sum up the agents and the first task. Rows come from a shared
 * fixture that describes a ready agent unless fields are overridden.
 */
import { describe, expect, it } from "vitest";
import { readiness } from "../testing/desktop-fixtures.ts";
import { firstTaskOutcome, lanesLine, shouldShowOnboarding } from "./onboarding-rules.ts";
import { buildOnboardingState, vendorOnboardingStep } from "./onboarding-state.ts";

describe("onboarding shows", () => {
  // With these facts alone the guide stays hidden, so each case below changes only what its title
  // names.
  const settled = {
    stateReady: true,
    online: true,
    dismissed: false,
    requested: false,
    firstTaskRunning: false,
    pendingApprovalCount: 0,
    chatCount: 1,
    readinessKnown: true,
    anyVendorReady: true,
  };
  it.each([
    ["not beside a chat with a ready agent", {}, false],
    ["without a chat", { chatCount: 0 }, true],
    ["without an agent", { anyVendorReady: false }, true],
    ["not before the agents are known", { anyVendorReady: false, readinessKnown: false }, false],
    ["when asked for", { requested: true }, true],
    ["not once dismissed", { chatCount: 0, dismissed: true }, false],
    ["not while the brain is away", { chatCount: 0, online: false }, false],
    ["not over the first task's own question", { firstTaskRunning: true, pendingApprovalCount: 1 }, false],
  ])("%s", (_, facts, shows) => expect(shouldShowOnboarding({ ...settled, ...facts })).toBe(shows));
});

describe("an agent's step", () => {
  // Both fields are set because the step is read from `authenticated`, while `authState` only
  // singles out "unknown".
  const signedOut = { authenticated: false, authState: "signed-out" };
  it.each([
    [{}, "ready", "Codex is connected, ready to dispatch."],
    [{ credentialMethod: "api-key" as const }, "ready", "Codex is configured with its own API key, ready to dispatch."],
    [signedOut, "login", "Codex is installed · setup needed. Sign in or configure its supported provider credentials."],
    [
      { authState: "unknown", detail: "The probe timed out." },
      "unknown",
      "ZOVA could not check Codex in time (it is installed). Re-check in a moment.",
    ],
    [
      { ...signedOut, installed: false },
      "install",
      "Install the Codex CLI, then sign in or configure it, ZOVA drives your own copy.",
    ],
  ])("with %o is %s", (fields, step, guidance) => {
    // Compares just the step and the guidance; other fields may change freely.
    expect(vendorOnboardingStep(readiness("codex", fields))).toMatchObject({ step, guidance });
  });
});

it("tells how far all agents are", () => {
  // Goes through `buildOnboardingState`, so the line is tested with steps derived from real rows.
  const line = (...rows: ReturnType<typeof readiness>[]) => lanesLine(buildOnboardingState(rows));
  const login = readiness("codex", { authenticated: false, authState: "signed-out" });
  // Both agents are installed but only one is ready, hence 1/2.
  expect(line(readiness("claude-code"), login)).toBe("Dispatch-ready lanes: 1/2 installed.");
  expect(line(login)).toBe(
    "1 installed lane, 1 awaiting sign-in. Run the lane's own sign-in command below to connect it.",
  );
  expect(line({ ...login, installed: false })).toContain("No coding-agent CLIs found");
  // An empty list is a finished check without agents, while null is a check that failed.
  expect(buildOnboardingState([]).phase).toBe("connect");
  expect(buildOnboardingState(null)).toMatchObject({ phase: "unavailable", canDispatch: false });
});

it("says how the first task ended", () => {
  expect(firstTaskOutcome({ ok: false, reason: "canceled" })).toBeNull();
  // Only the message and the hint reach the text; `retryable` has no part in it.
  const failed = { ok: false, reason: "error", message: "No folder", fixHint: "pick one", retryable: true } as const;
  expect(firstTaskOutcome(failed)).toEqual({ tone: "error", text: "No folder, pick one" });
});
