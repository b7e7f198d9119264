/*
 * Pins the wording of the health texts and which condition wins when several hold. Tables feed
 * varied desktop states through healthSummary and runnerBanner, and the remaining cases cover the
 * consent line and where decisions lead. The helpers build on each other: trouble makes one
 * degradation, withTrouble puts a list of them into an online state, and probing starts from a
 * state without any.
 */
import type { Degradation } from "@zova/client/capability-preflight";
import { describe, expect, it } from "vitest";
import type { DesktopState, RunnerStatus } from "../../shared/desktop-state.ts";
import { offlineState, onlineState } from "../testing/desktop-fixtures.ts";
import { consentText, gateDestination, healthSummary, runnerBanner, systemsSummary } from "./system-health.ts";

/**
 * Reason and next action can stay empty, as the summaries look at surface and severity alone.
 */
const trouble = (surface: Degradation["surface"], severity: Degradation["severity"] = "warning"): Degradation => ({
  code: "X",
  surface,
  severity,
  reason: "",
  nextAction: "",
});
/**
 * Replaces the fixture's degradations instead of adding to them, so a call without arguments gives
 * a state free of trouble.
 */
const withTrouble = (...degradations: Degradation[]) => {
  const state = onlineState();
  return { ...state, preflight: { ...state.preflight, degradations } };
};
/**
 * A first check takes both changes: systemIssues wants an unavailable source and a meta that
 * counts as checking.
 */
const probing = () => {
  const state = withTrouble();
  const preflight = { ...state.preflight, readiness: { source: "unavailable" as const, readyVendors: [] } };
  return { ...state, preflight, readinessMeta: { ...state.readinessMeta, state: "probing" as const } };
};

describe("the health at a glance", () => {
  const booting = { state: "booting", detail: "", elapsedMs: 1, startedAt: "" } as const;
  // Rows with two conditions show the precedence: a booting brain is also offline yet reads as
  // starting, and a failed graph beats the check still running.
  it.each<[string, DesktopState | null, string, string]>([
    ["before the first read", null, "idle", "Brain unknown"],
    ["while the brain starts", offlineState({ brainBoot: booting }), "idle", "Brain starting"],
    ["without the brain", offlineState(), "bad", "Brain offline"],
    ["without the runner", onlineState({ runnerLive: false }), "warn", "Runner offline"],
    ["with trouble at the core", withTrouble(trouble("brain")), "bad", "1 issue"],
    ["with an agent to set up", withTrouble(trouble("vendor")), "warn", "1 to set up"],
    ["with a mere hint", withTrouble(trouble("vendor", "info")), "ok", "Ready"],
    ["during the first check", probing(), "idle", "Checking"],
    ["with a broken graph", { ...probing(), gitnexus: { status: "error" } }, "warn", "Graph failed"],
  ])("%s", (_, state, tone, label) => expect(healthSummary(state)).toEqual({ tone, label }));

  // The same state reads "1 to set up" in healthSummary.
  it("is worded shorter on the way to the settings", () => {
    const { preflight, readinessMeta } = withTrouble(trouble("vendor"));
    expect(systemsSummary(preflight, readinessMeta).label).toBe("1 setup");
  });
});

describe("the runner's banner", () => {
  // Lays the row's fields over a healthy, sandboxed status, so a row names just what differs. A
  // null banner becomes undefined here, which is what the silent rows expect.
  const banner = (status: Partial<RunnerStatus>, runnerLive = false) =>
    runnerBanner(
      onlineState({
        runnerLive,
        runnerStatus: { phase: "live", host: "child", sandboxed: true, restartAttempt: 0, ...status },
      }),
    )?.text;

  // The last two rows go through cleanNote: "it crashed!!" loses its marks, and a note of one
  // blank counts as none and takes the fallback.
  it.each([
    ["nothing to say", { phase: "live" as const }, true, undefined],
    [
      "a runner of another program",
      { phase: "degraded" as const, note: "Runner live (started outside the app)." },
      true,
      undefined,
    ],
    [
      "no isolation",
      { sandboxed: false },
      true,
      "Agents are running without file isolation. Task permissions still apply.",
    ],
    [
      "a new start",
      { phase: "backoff" as const, restartAttempt: 3 },
      false,
      "Restarting the agent runner (attempt 3). Queued work is safe.",
    ],
    [
      "its end",
      { phase: "degraded" as const, note: "it crashed!!" },
      false,
      "Agents can't start right now (it crashed). Your queued work is safe. Restart ZOVA to recover.",
    ],
    [
      "an end without a note",
      { phase: "degraded" as const, note: " " },
      false,
      "Agents can't start right now (automatic recovery stopped). Your queued work is safe. Restart ZOVA to recover.",
    ],
  ])("%s", (_, status, live, text) => expect(banner(status, live)).toBe(text));
});

// Control needs a chat and an approval that isn't covered; in the third case the only approval is
// covered.
it("leads to where decisions are made", () => {
  expect(gateDestination(false, [{ id: "a" }])).toBe("attention");
  expect(gateDestination(true, [{ id: "a" }])).toBe("control");
  expect(gateDestination(true, [{ id: "a" }], ["a"])).toBe("attention");
});

it("reads the standing consent", () => {
  // A recorded flip is what makes an enabled consent a choice instead of the default.
  const flip = { actor: { surface: "cli" }, at: "" };
  expect(consentText({ enabled: true, lastFlip: null, source: "default" })).toContain("On (default)");
  expect(consentText({ enabled: true, lastFlip: flip, source: "stored" })).toBe("Approve all agents · on");
  expect(consentText({ enabled: false, lastFlip: null, source: "unreadable" })).toContain("could not be read");
  expect(consentText(null)).toBe("Approve all agents · unknown");
});
