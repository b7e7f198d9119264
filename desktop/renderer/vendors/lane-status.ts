/*
 * Turns the readiness facts of a vendor into what the operator sees of its lane. buildLaneStatuses
 * gathers the row, count and agents for each vendor and passes them to buildLaneStatus, which
 * first settles on one state. The tone, chip, detail and advice follow from that state, with the
 * quota view supplying the words for an exhausted lane. freshnessLabel stands apart and words the
 * age of the check as a whole.
 */
import type { FleetAgent } from "@zova/contracts/fleet/fleet";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { ReadinessMeta } from "../../shared/desktop-state.ts";
import { describeLaneQuota, type LaneQuotaView } from "./vendor-quota.ts";
import { type VendorRoleScope, vendorRoleScope } from "./vendor-role-scope.ts";

/**
 * The keys make up the LaneState type, so a state added here extends the type and brings its chip
 * and tone along.
 */
const LANE_STATES = {
  checking: { chip: "checking", tone: "idle" },
  unchecked: { chip: "not checked", tone: "idle" },
  missing: { chip: "not installed", tone: "warn" },
  "signed-out": { chip: "signed out", tone: "warn" },
  "provider-unconfigured": { chip: "provider not configured", tone: "warn" },
  unknown: { chip: "check failed", tone: "danger" },
  exhausted: { chip: "exhausted", tone: "warn" },
  ready: { chip: "ready", tone: "ready" },
  "ready-byok": { chip: "ready · BYOK", tone: "ready" },
} as const;

export type LaneState = keyof typeof LANE_STATES;

/** What the operator sees of one vendor's lane. */
export interface LaneStatus {
  vendor: string;
  label: string;
  state: LaneState;
  tone: "idle" | "warn" | "danger" | "ready";
  chip: string;
  detail: string;
  /** What to do about it. */
  action: string | null;
  /**
   * True for a checked lane that isn't ready; a lane that is unchecked or being checked raises
   * nothing.
   */
  needsAttention: boolean;
  known: boolean;
  roleScope: VendorRoleScope;
  quota: LaneQuotaView;
  coordinatorEligible: boolean;
  count: number;
  working: number;
  version: string | null;
}

/**
 * The order of the tests decides. A signed-in row is settled first, then a missing install, which
 * would otherwise fall through and read as signed out or as a failed check.
 */
export function laneStateOf(row: VendorReadiness | undefined): LaneState {
  if (!row) return "unchecked";
  if (row.authenticated) {
    // Only exhausted takes a signed-in lane out of ready; a limited quota leaves the state as it
    // is.
    if (row.quota?.state === "exhausted") return "exhausted";
    // A missing credentialMethod counts like the vendor's own login, while "api-key" gives
    // ready-byok.
    return row.credentialMethod && row.credentialMethod !== "vendor-login" ? "ready-byok" : "ready";
  }
  if (!row.installed) return "missing";
  if (row.authState === "unknown") return "unknown";
  return row.authState === "provider-unconfigured" ? "provider-unconfigured" : "signed-out";
}

export interface LaneFacts {
  vendor: string;
  readiness?: VendorReadiness;
  meta?: ReadinessMeta;
  count?: number;
  agents?: readonly Pick<FleetAgent, "status">[];
}

export function buildLaneStatus({ vendor, readiness, meta, count = 0, agents = [] }: LaneFacts): LaneStatus {
  const roleScope = vendorRoleScope(vendor);
  const { label } = roleScope;
  // A row already in hand wins over a running check, so a refresh keeps showing the last known
  // state instead of "checking".
  const checking = !readiness && isChecking(meta);
  const state = checking ? "checking" : laneStateOf(readiness);
  const known = state !== "checking" && state !== "unchecked";
  // No clock is passed, so reset times are worded for the present moment in the machine's own
  // zone.
  const quota = describeLaneQuota(readiness?.quota);
  return {
    vendor,
    label,
    state,
    tone: LANE_STATES[state].tone,
    chip: chipOf(state, quota, roleScope),
    detail: detailOf(label, state, readiness, quota),
    action: actionOf(label, state, readiness, quota),
    needsAttention: known && !isReady(state),
    known,
    roleScope,
    quota,
    coordinatorEligible: roleScope.coordinates,
    count,
    working: agents.filter((agent) => agent.status === "working").length,
    version: readiness?.cliVersion ?? null,
  };
}

export function buildLaneStatuses(facts: {
  vendors: readonly string[];
  readiness: readonly VendorReadiness[] | null;
  meta?: ReadinessMeta;
  counts?: Readonly<Record<string, number>>;
  agents?: readonly FleetAgent[];
}): LaneStatus[] {
  // A vendor without a row still gets a status, and agents with an ordinal below 1 are left out of
  // the working count.
  return facts.vendors.map((vendor) =>
    buildLaneStatus({
      vendor,
      readiness: facts.readiness?.find((row) => row.vendor === vendor),
      meta: facts.meta,
      count: facts.counts?.[vendor],
      agents: facts.agents?.filter((agent) => agent.vendor === vendor && agent.ordinal >= 1),
    }),
  );
}

/** A vendor check is under way and has told nothing yet. */
export function isChecking(meta: ReadinessMeta | undefined): boolean {
  return meta?.state === "probing" || meta?.state === "refreshing";
}

export function freshnessLabel(meta: ReadinessMeta | undefined): string {
  if (!meta) return "";
  const age = ageWords(meta.ageMs ?? 0);
  return {
    probing: "Checking providers…",
    unknown: "Providers not checked yet",
    refreshing: `Re-checking · last checked ${age}`,
    stale: `Last checked ${age} · refresh stalled`,
    fresh: `Checked ${age}`,
  }[meta.state];
}

function ageWords(ageMs: number): string {
  // Rounds down at each unit, so 3,599 seconds read as 59m and 3,600 as 1h. There is no unit above
  // hours.
  const seconds = Math.floor(ageMs / 1000);
  if (seconds < 5) return "just now";
  if (seconds < 60) return `${seconds}s ago`;
  return seconds < 3600 ? `${Math.floor(seconds / 60)}m ago` : `${Math.floor(seconds / 3600)}h ago`;
}

function isReady(state: LaneState): boolean {
  return state === "ready" || state === "ready-byok";
}

function chipOf(state: LaneState, quota: LaneQuotaView, { scoped }: VendorRoleScope): string {
  // The quota's chip tells what is known of the reset, which the fixed "exhausted" chip can't.
  if (state === "exhausted") return quota.chip;
  const { chip } = LANE_STATES[state];
  return isReady(state) && scoped ? `${chip} · role-scoped` : chip;
}

function detailOf(label: string, state: LaneState, row: VendorReadiness | undefined, quota: LaneQuotaView): string {
  if (!row) {
    return state === "checking"
      ? `Checking whether ${label} is installed and signed in…`
      : `${label} has not been checked yet.`;
  }
  return state === "exhausted" ? `${row.detail} ${quota.sentence}` : row.detail;
}

function actionOf(label: string, state: LaneState, row: VendorReadiness | undefined, quota: LaneQuotaView) {
  if (!row || isReady(state)) return null;
  // Comes before fixHint, so an exhausted lane gets advice about its quota even where the row
  // carries a hint.
  if (state === "exhausted") return exhaustedAction(quota);
  if (row.fixHint) return row.fixHint;
  return state === "unknown"
    ? `Re-check providers. If it stays unresolved, run ${label}'s own status command in a terminal.`
    : `Finish ${label} setup in its own CLI, then re-check.`;
}

function exhaustedAction({ reset, resetPassed, sentence }: LaneQuotaView): string {
  // Must come first: a passed reset still has the kind "clock", and the next test would tell the
  // operator to wait for a time already gone.
  if (resetPassed) return `${sentence} Re-check providers, or send this work to another ready lane.`;
  return reset.kind === "clock"
    ? `Wait until ${reset.clock}, or send this work to another ready lane.`
    : "Wait for the vendor's reset — ZOVA cannot say when — or send this work to another ready lane.";
}
