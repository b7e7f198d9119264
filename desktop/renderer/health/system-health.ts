/*
 * Turns the desktop state into the tones and short texts that tell how the brain, the runner, the
 * vendors, the graph and the standing consent are doing. The functions depend on their arguments
 * alone and change nothing. systemIssues is the common ground of healthSummary and systemsSummary,
 * which rank its results differently. Most decisions here are chains of early returns, so the
 * order of the lines is the order of importance: moving one changes what the operator gets to see.
 */
import type { Degradation, VendorCapability } from "@zova/client/capability-preflight";
import type {
  ConsentAllStatus,
  DesktopState,
  GitNexusIndexStatus,
  Preflight,
  ReadinessMeta,
} from "../../shared/desktop-state.ts";
import { countOf } from "../count-of.ts";
import { isChecking } from "../vendors/lane-status.ts";

export interface HealthSummary {
  tone: "ok" | "warn" | "bad" | "idle";
  label: string;
}

export interface SystemIssues {
  issues: readonly Degradation[];
  /** The brain or the runner is concerned: no agent can work. */
  core: boolean;
  /** The vendors are being checked for the first time. */
  checking: boolean;
}

export function systemIssues(preflight: Preflight, meta: ReadinessMeta | undefined): SystemIssues {
  // Hints of severity "info" drop out here, so they count neither towards the number shown nor
  // towards core.
  const issues = preflight.degradations.filter((one) => one.severity !== "info");
  return {
    issues,
    core: issues.some(({ surface }) => surface === "brain" || surface === "runner"),
    checking: preflight.readiness.source === "unavailable" && isChecking(meta),
  };
}

/** What the status bar says at a glance. */
export function healthSummary(state: DesktopState | null): HealthSummary {
  if (!state) return { tone: "idle", label: "Brain unknown" };
  // Has to come before the online test: a brain that is still starting isn't online yet and would
  // read as "Brain offline".
  if (state.brainBoot) return { tone: "idle", label: "Brain starting" };
  if (!state.online) return { tone: "bad", label: "Brain offline" };
  if (state.memoryDegraded) return { tone: "warn", label: "Memory links behind" };
  if (!state.runnerLive) return { tone: "warn", label: "Runner offline" };

  const { issues, core, checking } = systemIssues(state.preflight, state.readinessMeta);
  // The number covers all issues, not just those at the core: one for the brain and two for
  // vendors make 3.
  if (core) return { tone: "bad", label: countOf(issues.length, "issue") };
  if (issues.length > 0) return { tone: "warn", label: `${issues.length} to set up` };
  // The graph gets its turn after the vendors' issues but before a running check, so a failed
  // graph shows even while the vendors are being checked.
  const graph = graphAttention(state.gitnexus);
  if (graph) return { tone: "warn", label: graph };
  return checking ? { tone: "idle", label: "Checking" } : { tone: "ok", label: "Ready" };
}

/** The same for the systems check alone. */
export function systemsSummary(preflight: Preflight, meta: ReadinessMeta | undefined): HealthSummary {
  const { issues, core, checking } = systemIssues(preflight, meta);
  if (core) return { tone: "bad", label: countOf(issues.length, "issue") };
  // Ranked above the vendors' issues here but below them in healthSummary: with one vendor warning
  // during the first check this says "Checking", and the other "1 to set up".
  if (checking) return { tone: "idle", label: "Checking" };
  return issues.length > 0 ? { tone: "warn", label: `${issues.length} setup` } : { tone: "ok", label: "Ready" };
}

export function graphAttention(graph: GitNexusIndexStatus | undefined): string | null {
  // Without a repository there is nothing to index, so this reason silences even a status of
  // "error".
  if (!graph || graph.reason === "no-repo") return null;
  if (graph.status === "error") return "Graph failed";
  if (graph.status === "idle") return "Graph not indexed";
  // The cast tells the compiler the items' shape without checking it; anything but an array counts
  // as no repositories.
  const repos = Array.isArray(graph.repos) ? (graph.repos as { stale?: boolean }[]) : [];
  const stale = graph.stale === true || repos.some((repo) => repo.stale === true);
  // One stale repository is enough, but staleness is told for a "ready" graph alone; other states
  // left over here give null.
  return graph.status === "ready" && stale ? "Graph stale" : null;
}

export function runnerDot(state: DesktopState | null): string {
  if (!state) return "Runner status unknown, no reading yet";
  // Without the control plane the runner counts as unknown, whatever runnerLive says.
  if (!state.online) return "Runner status unknown, control plane unreachable";
  return state.runnerLive ? "Runner online" : "Runner offline, dispatched work stays queued";
}

export interface RunnerBanner {
  tone: "info" | "warning" | "error";
  text: string;
}

const STARTING: RunnerBanner = {
  tone: "info",
  text: "Starting the agent runner. Queued work starts when it is ready.",
};
/**
 * Compared word for word with the trimmed note, so a runner started outside stays silent in
 * runnerBanner only while the two texts match.
 */
const OUTSIDE_RUNNER_NOTE = "Runner live (started outside the app).";

/** One sentence on the runner, when there is something to say. */
export function runnerBanner(state: DesktopState): RunnerBanner | null {
  if (!state.online) return null;
  const { runnerStatus: status, runnerLive: live } = state;
  // Before any status has come in, a live runner needs no words and one that isn't live is taken
  // to be starting.
  if (!status) return live ? null : STARTING;
  const warning = (text: string): RunnerBanner => ({ tone: "warning", text });
  switch (status.phase) {
    case "starting":
      return STARTING;
    case "backoff":
      return warning(`Restarting the agent runner (attempt ${status.restartAttempt}). Queued work is safe.`);
    case "stopped":
      return warning("The agent runner is stopped. Queued work starts when ZOVA restarts it.");
    case "live":
      // Phase and live flag are separate readings and can disagree; a runner that doesn't answer
      // matters more than its isolation, so this is tested first.
      if (!live) return warning("The agent runner stopped answering. New work waits until it answers again.");
      return status.sandboxed
        ? null
        : warning("Agents are running without file isolation. Task permissions still apply.");
    case "degraded": {
      if (live && status.note?.trim() === OUTSIDE_RUNNER_NOTE) return null;
      if (live) {
        return warning(
          "ZOVA's own runner stopped, but another runner is working. Check Settings › Status that it is the one you meant to use.",
        );
      }
      // Reached just when no runner is live, hence the error tone instead of a warning.
      const note = cleanNote(status.note, "automatic recovery stopped");
      return {
        tone: "error",
        text: `Agents can't start right now (${note}). Your queued work is safe. Restart ZOVA to recover.`,
      };
    }
    default:
      return null;
  }
}

/** A note that fits inside a sentence. */
export function cleanNote(note: string | undefined, fallback: string): string {
  // Uses || so that a blank note takes the fallback as well as a missing one. Closing marks go
  // because the caller sets the note in brackets mid-sentence: "it crashed!!" becomes "it
  // crashed".
  return (note?.trim() || fallback).replace(/[.!?]+$/, "");
}

export function brainStartingText(elapsedMs: number): string {
  return `ZOVA is starting… ${Math.round(elapsedMs / 1000)}s`;
}

export const BRAIN_STARTING_NOTE =
  "the brain is opening the ledger and graph; this usually takes a few seconds, a first launch longer.";

export function capabilityChip(vendor: VendorCapability): string {
  // Sign-in is asked before installation, so `installed` matters just for a vendor known not to be
  // signed in.
  if (vendor.auth === "authenticated") {
    return vendor.authMethod && vendor.authMethod !== "vendor-login" ? "BYOK" : "ready";
  }
  if (vendor.auth === "unknown") return "unknown";
  return vendor.installed ? "setup" : "missing";
}

/** Where waiting decisions are made. */
export function gateDestination(
  hasChat: boolean,
  approvals: readonly { id: string }[],
  coveredIds: readonly string[] = [],
): "control" | "attention" {
  // No chat, no approvals, or approvals that are all covered lead to "attention"; one uncovered
  // approval in a chat is enough for "control".
  return hasChat && approvals.some(({ id }) => !coveredIds.includes(id)) ? "control" : "attention";
}

export function isConsentAllDefault(consent: ConsentAllStatus | null): boolean {
  // On without a recorded flip means that nobody has chosen it yet; the source field isn't
  // consulted.
  return consent?.enabled === true && !consent.lastFlip;
}

export function isConsentAllUnreadable(consent: ConsentAllStatus | null): boolean {
  return consent?.enabled === false && consent.source === "unreadable";
}

/** How the standing consent reads, wherever it is shown. */
export function consentText(consent: ConsentAllStatus | null): string {
  if (isConsentAllDefault(consent)) return "Approve all agents: On (default). Turn off any time.";
  if (isConsentAllUnreadable(consent)) {
    return "Approve all agents: Off — the stored setting could not be read; turn it on or off to reset it";
  }
  // Null reads as "unknown" and not as "off", so a setting not yet read doesn't pass for a choice.
  return `Approve all agents · ${consent ? (consent.enabled ? "on" : "off") : "unknown"}`;
}
