/*
 * Turns raw facts about brain, runner, supervisor and vendors into one picture of what works, plus
 * a list of degradations with a severity and a next step. Vendor rows and runner health are worked
 * out first, because both the result and the degradations draw on them. A cause hides its
 * consequences: while the brain is unreachable, the runner gets no degradation of its own. The
 * degradations come in a fixed order: brain, runner, vendors.
 */
import type { Fleet } from "@zova/contracts/fleet/fleet";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { RunnerHeartbeat } from "@zova/contracts/runtime/runner-heartbeat";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";

/** Whether ZOVA can work right now, and what the operator can do about the rest. */
export interface CapabilityPreflight {
  brainHealth: { state: "ok" | "offline"; detail?: string };
  runnerHealth: { state: "live" | "starting" | "offline"; detail: string };
  /**
   * `readyVendors` is empty both when no vendor is ready and when readiness is unknown; `source`
   * tells the two apart.
   */
  readiness: { source: "backend" | "unavailable"; readyVendors: string[] };
  degradations: Degradation[];
  vendors: VendorCapability[];
}

export interface Degradation {
  code: string;
  surface: "brain" | "runner" | "vendor";
  severity: "info" | "warning" | "error";
  /**
   * Set for degradations of the vendor surface only.
   */
  vendor?: string;
  reason: string;
  nextAction: string;
}

export interface VendorCapability {
  vendor: string;
  label: string;
  detail: string;
  installed: boolean;
  auth: "authenticated" | "unknown" | "signed-out";
  authMethod?: string;
  dispatchReady: boolean;
}

export interface PreflightFacts {
  brain: { reachable: boolean; detail?: string };
  readiness: { vendors: readonly VendorReadiness[] } | null;
  /**
   * Null and a heartbeat whose `live` is false count the same.
   */
  runner: RunnerHeartbeat | null;
  fleet?: Fleet;
  supervisor?: { phase: string; sandboxed: boolean; sandboxAvailability: string; note?: string };
}

export function buildCapabilityPreflight(facts: PreflightFacts): CapabilityPreflight {
  // Unknown readiness gives an empty list, so no vendor is reported as missing just because nobody
  // could ask.
  const vendors = (facts.readiness?.vendors ?? []).map(vendorCapability);
  const runnerHealth = runnerHealthOf(facts);
  return {
    brainHealth: facts.brain.reachable
      ? { state: "ok" }
      : { state: "offline", detail: facts.brain.detail ?? "unreachable" },
    runnerHealth,
    readiness: {
      source: facts.readiness ? "backend" : "unavailable",
      readyVendors: vendors.filter((vendor) => vendor.dispatchReady).map((vendor) => vendor.vendor),
    },
    degradations: [
      ...brainDegradations(facts),
      ...runnerDegradations(facts, runnerHealth),
      ...vendorDegradations(facts, vendors),
    ],
    vendors,
  };
}

function vendorCapability(row: VendorReadiness): VendorCapability {
  // Null has to be told from false here: null means that the sign-in could not be determined and
  // becomes "unknown", false becomes "signed-out". Neither makes a vendor ready for dispatch.
  const auth = row.authenticated ? "authenticated" : row.authenticated === null ? "unknown" : "signed-out";
  return {
    vendor: row.vendor,
    label: vendorLabel(row.vendor),
    detail: row.detail,
    installed: row.installed,
    auth,
    ...(row.credentialMethod && { authMethod: row.credentialMethod }),
    dispatchReady: row.installed && row.authenticated === true,
  };
}

function runnerHealthOf({ brain, runner, supervisor }: PreflightFacts): CapabilityPreflight["runnerHealth"] {
  // The order decides: a live heartbeat wins even over an unreachable brain, and the brain is
  // blamed before the supervisor is looked at.
  if (runner?.live) return { state: "live", detail: "The runner is answering." };
  if (!brain.reachable) return { state: "offline", detail: "The runner waits for the brain." };
  // No word from a supervisor counts as starting, so with a reachable brain the runner is called
  // offline only when a supervisor reports another phase.
  if (!supervisor || supervisor.phase === "starting") {
    return { state: "starting", detail: "The runner is starting." };
  }
  return { state: "offline", detail: supervisor.note ?? "The runner is not answering." };
}

function brainDegradations({ brain }: PreflightFacts): Degradation[] {
  if (brain.reachable) return [];
  return [
    {
      code: "BRAIN_UNREACHABLE",
      surface: "brain",
      severity: "error",
      reason: `The local brain does not answer: ${brain.detail ?? "unreachable"}.`,
      nextAction: "ZOVA keeps trying. If this lasts, restart ZOVA.",
    },
  ];
}

function runnerDegradations(
  { brain, supervisor }: PreflightFacts,
  health: CapabilityPreflight["runnerHealth"],
): Degradation[] {
  // With the brain away the runner can only wait, and the brain's own degradation covers that.
  // Phase "backoff" gives a warning; other phases that get here, even "live" without a live
  // heartbeat, give an error.
  if (health.state === "offline" && brain.reachable) {
    return [
      {
        code: "RUNNER_OFFLINE",
        surface: "runner",
        severity: supervisor?.phase === "backoff" ? "warning" : "error",
        reason: health.detail,
        nextAction: "Queued work is safe and starts when the runner is back.",
      },
    ];
  }
  // The sandbox is judged only when heartbeat and supervisor both say live; in other phases
  // `sandboxed` is ignored.
  if (health.state === "live" && supervisor?.phase === "live" && !supervisor.sandboxed) {
    return [
      {
        code: "RUNNER_UNCONFINED",
        surface: "runner",
        severity: "info",
        reason: supervisor.sandboxAvailability,
        nextAction: "Task permissions still apply.",
      },
    ];
  }
  return [];
}

/** Agents that aren't installed are the operator's choice, as long as one works. */
function vendorDegradations({ fleet, readiness }: PreflightFacts, vendors: VendorCapability[]): Degradation[] {
  // The hints are looked up by vendor id because `VendorCapability` doesn't carry them. Without
  // readiness the map is simply empty.
  const hints = new Map(readiness?.vendors.map((row) => [row.vendor, row.fixHint]));
  const noneReady = !vendors.some((vendor) => vendor.dispatchReady);
  // Only a count of exactly 0 means unwanted. No fleet, or a vendor that the counts leave out,
  // gives undefined and so still counts as wanted. With claude-code ready, a signed-out opencode
  // is a warning at undefined or 2 seats and info at 0; with no vendor ready it is a warning
  // regardless.
  const isWanted = ({ vendor, installed }: VendorCapability) => installed && fleet?.counts[vendor] !== 0;
  return vendors
    .filter((vendor) => !vendor.dispatchReady)
    .map((vendor) => ({
      code: vendor.installed ? "VENDOR_SIGNED_OUT" : "VENDOR_MISSING",
      surface: "vendor",
      severity: noneReady || isWanted(vendor) ? "warning" : "info",
      vendor: vendor.vendor,
      reason: vendor.detail,
      nextAction: hints.get(vendor.vendor) ?? `Finish ${vendor.label} setup, then check again.`,
    }));
}
