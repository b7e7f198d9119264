/*
 * Holds the decisions of onboarding apart from its components: when the guide shows, which
 * approval belongs to the first task, and how outcomes and agent counts are put into words. Most
 * of it is pure and works only on its arguments. The exception is the skip mark, which lives in
 * session storage and is paired with a window event, so that a guide already mounted learns when
 * the mark is removed.
 */
import type { ProfileHealth } from "../../shared/desktop-state.ts";
import type { FirstTaskResult } from "../../shared/requests.ts";
import { forSession, readStored, removeStored, writeStored } from "../storage.ts";
import { vendorRoleScope } from "../vendors/vendor-role-scope.ts";
import type { OnboardingState } from "./onboarding-state.ts";

export interface OnboardingFacts {
  stateReady: boolean;
  online: boolean;
  /** For good, until the operator asks for the guide again. */
  dismissed: boolean;
  requested: boolean;
  firstTaskRunning: boolean;
  pendingApprovalCount: number;
  chatCount: number;
  readinessKnown: boolean;
  anyVendorReady: boolean;
}

export function shouldShowOnboarding(facts: OnboardingFacts): boolean {
  // These stops outrank everything below, even an explicit request.
  if (!facts.stateReady || !facts.online || facts.dismissed) return false;
  // The first task may need a decision: the card steps aside for it.
  if (facts.firstTaskRunning && facts.pendingApprovalCount > 0) return false;
  // As long as readiness isn't known, a missing agent proves nothing and must not bring up the
  // guide.
  const noAgent = facts.readinessKnown && !facts.anyVendorReady;
  return facts.requested || facts.firstTaskRunning || facts.chatCount === 0 || noAgent;
}

export function firstTaskApprovalId(running: boolean, approvals: readonly { id: string }[]): string | null {
  // The first approval in the list is taken as the task's own; an empty list gives null.
  return running ? (approvals[0]?.id ?? null) : null;
}

/** Otherwise a change couldn't be saved. */
export function profileTelemetryWritable(health: ProfileHealth | undefined): boolean {
  // Health that hasn't been reported yet counts as writable.
  return health === undefined || health === "ok" || health === "absent";
}

export interface FirstTaskOutcome {
  tone: "info" | "error";
  text: string;
}

export function firstTaskOutcome(result: FirstTaskResult): FirstTaskOutcome | null {
  if (result.ok) {
    const { label } = vendorRoleScope(result.vendor);
    const text = `First task completed with ${label}; memory ${result.memoryId} is captured for review.`;
    return { tone: "info", text };
  }
  if (result.reason === "error") {
    // Leaves out an empty message or hint, so no stray comma remains.
    return { tone: "error", text: [result.message, result.fixHint].filter(Boolean).join(", ") };
  }
  // The operator canceled it, so there is nothing to report.
  if (result.reason === "canceled") return null;
  return { tone: "info", text: "Connect a coding agent first (install its CLI and log in), then try again." };
}

/** How far the installed agents are. */
export function lanesLine({ vendors, canDispatch }: OnboardingState): string {
  const count = (test: (vendor: OnboardingState["vendors"][number]) => boolean) => vendors.filter(test).length;
  const installed = count((vendor) => vendor.installed);
  const connected = count((vendor) => vendor.step === "ready");
  const waiting = count((vendor) => vendor.step === "login");
  // Counts every installed agent with a role scope, signed in or not.
  const scoped = count((vendor) => vendor.installed && vendor.roleScope.scoped);
  const suffix = scoped > 0 ? ` ${scoped} ${lanes(scoped)} ${scoped === 1 ? "is" : "are"} role-scoped.` : "";

  if (canDispatch) {
    // With one ready agent free for any task and another awaiting sign-in, this gives 1/2.
    const free = count((vendor) => vendor.step === "ready" && vendor.roleScope.takesUnplannedWork);
    return `Dispatch-ready lanes: ${free}/${installed} installed.${suffix}`;
  }
  if (installed === 0) {
    return "No coding-agent CLIs found on this machine yet. Install one below — ZOVA drives your own copy and never sees its sign-in.";
  }
  const parts = [
    `${installed} installed ${lanes(installed)}`,
    ...(connected > 0 ? [`${connected} connected`] : []),
    ...(waiting > 0 ? [`${waiting} awaiting sign-in`] : []),
  ];
  // Signing in is suggested only if it would gain an agent that can take any task.
  const next = vendors.some((vendor) => vendor.step === "login" && vendor.roleScope.takesUnplannedWork)
    ? "Run the lane's own sign-in command below to connect it."
    : "None can take implementation work yet — connect Claude Code or Codex to unlock your first task.";
  return `${parts.join(", ")}. ${next}${suffix}`;
}

const lanes = (count: number) => (count === 1 ? "lane" : "lanes");

const SKIP_KEY = "zova.first-agent-skipped";
const REOPEN_EVENT = "zova:onboarding-reopen";

/** The step for the first agent was put off, until the program starts anew. */
export function readFirstAgentSkip(): boolean {
  return readStored(SKIP_KEY, forSession) === "1";
}

export function setFirstAgentSkip(): void {
  writeStored(SKIP_KEY, "1", forSession);
}

/** Brings the guide back where it was put off. */
export function requestOnboardingReopen(): void {
  // The mark has to go before the event: listeners run during the dispatch and read it again at
  // once.
  removeStored(SKIP_KEY, forSession);
  window.dispatchEvent(new Event(REOPEN_EVENT));
}

/**
 * Returns the function that unsubscribes, so an effect can hand it straight back.
 */
export function onOnboardingReopen(listener: () => void): () => void {
  window.addEventListener(REOPEN_EVENT, listener);
  return () => window.removeEventListener(REOPEN_EVENT, listener);
}
