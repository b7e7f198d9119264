/*
 * Feeds hand-built facts to `buildCapabilityPreflight` and checks what it concludes. The table
 * compares only the code and severity of the degradations, while the last test looks at ready
 * vendors, labels and sign-in states. `facts` supplies a healthy base, and a case overrides just
 * what it is about. The lists are compared exactly, so an extra degradation or another order fails
 * a case too.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { expect, test } from "vitest";
import { buildCapabilityPreflight, type PreflightFacts } from "./capability-preflight.ts";

const vendor = (id: string, installed: boolean, authenticated: boolean | null) =>
  ({ vendor: id, installed, authenticated, detail: `${id}'s state`, fixHint: `mend ${id}` }) as VendorReadiness;
const claude = vendor("claude-code", true, true);
const missing = vendor("codex", false, false);
const signedOut = vendor("opencode", true, false);
const live = { live: true, runner: null };
/**
 * Unsandboxed, unlike the copy that `facts` makes of it. Handing it over as it is, with its live
 * phase and a live runner, brings out RUNNER_UNCONFINED.
 */
const supervisor = { phase: "live", sandboxed: false, sandboxAvailability: "no sandbox" };

const facts = (vendors: VendorReadiness[], more: Partial<PreflightFacts> = {}): PreflightFacts => ({
  brain: { reachable: true },
  readiness: { vendors },
  runner: live,
  supervisor: { ...supervisor, sandboxed: true },
  ...more,
});

// Without a fleet an installed vendor counts as wanted, hence the warning; a seat count of 0 for
// opencode lowers it to info. In the last case the runner is down as well, but only the brain is
// reported.
test.each<[string, PreflightFacts, string[]]>([
  ["one agent works", facts([claude, missing]), ["VENDOR_MISSING info"]],
  ["one that is installed waits for its sign-in", facts([claude, signedOut]), ["VENDOR_SIGNED_OUT warning"]],
  [
    "it has no seat in the fleet",
    facts([claude, signedOut], { fleet: { counts: { opencode: 0 }, agents: [] } }),
    ["VENDOR_SIGNED_OUT info"],
  ],
  ["no agent works", facts([missing]), ["VENDOR_MISSING warning"]],
  ["the runner starts", facts([claude], { runner: null, supervisor: { ...supervisor, phase: "starting" } }), []],
  [
    "the runner comes back",
    facts([claude], { runner: null, supervisor: { ...supervisor, phase: "backoff" } }),
    ["RUNNER_OFFLINE warning"],
  ],
  ["agents run without a sandbox", facts([claude], { supervisor }), ["RUNNER_UNCONFINED info"]],
  [
    "no brain answers",
    { brain: { reachable: false, detail: "gone" }, readiness: null, runner: null, supervisor },
    ["BRAIN_UNREACHABLE error"],
  ],
])("%s", (_name, given, expected) => {
  const { degradations } = buildCapabilityPreflight(given);
  expect(degradations.map(({ code, severity }) => `${code} ${severity}`)).toEqual(expected);
});

test("a vendor is ready when it is installed and signed in", () => {
  // Kiro is installed, but null is not a confirmed sign-in, so it stays out of `readyVendors`.
  const preflight = buildCapabilityPreflight(facts([claude, missing, vendor("kiro", true, null)]));
  expect(preflight.readiness).toEqual({ source: "backend", readyVendors: ["claude-code"] });
  expect(preflight.vendors.map(({ label, auth }) => `${label}: ${auth}`)).toEqual([
    "Claude Code: authenticated",
    "Codex: signed-out",
    "Kiro: unknown",
  ]);
});
