/*
 * Turns the raw readiness rows into what the guide says. Each row becomes one step with its
 * guidance, and the steps together decide the phase, the headline and whether a first task can
 * run. What counts for that is not merely a ready agent but a ready one that takes unplanned work;
 * agents bound to a role are described but unlock nothing. The wording depends on the role scope
 * and on whether the vendor is a local runtime.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import { isVendorId } from "@zova/contracts/vendors/vendor-id";
import { type VendorRoleScope, vendorRoleScope } from "../vendors/vendor-role-scope.ts";

export interface OnboardingVendorStep {
  vendor: string;
  label: string;
  /** What the operator does next; "unknown" means to check again. */
  step: "unknown" | "install" | "login" | "ready";
  installed: boolean;
  guidance: string;
  roleScope: VendorRoleScope;
}

export interface OnboardingState {
  phase: "loading" | "unavailable" | "ready" | "connect";
  headline: string;
  subhead: string;
  vendors: readonly OnboardingVendorStep[];
  /** Some ready vendor takes any task, so the first one can run. */
  canDispatch: boolean;
  /** How to go on by hand, when ZOVA can't check the vendors. */
  manualSteps: readonly string[];
}

/** Null: the vendors couldn't be checked. Undefined: not yet. */
export function buildOnboardingState(readiness: readonly VendorReadiness[] | null | undefined): OnboardingState {
  // Spread first in each result, so that a phase only names the fields in which it differs.
  const nothing = { vendors: [], canDispatch: false, manualSteps: [] };
  if (readiness === undefined) {
    return {
      ...nothing,
      phase: "loading",
      headline: "Checking your coding agents…",
      subhead: "Looking for installed CLIs and usable sign-in or provider credentials.",
    };
  }
  if (readiness === null) {
    return {
      ...nothing,
      phase: "unavailable",
      headline: "Couldn't check agent readiness.",
      subhead: "Connect an agent with the manual steps below, then re-check.",
      manualSteps: MANUAL_STEPS,
    };
  }
  const vendors = readiness.map(vendorOnboardingStep);
  const ready = vendors.filter((vendor) => vendor.step === "ready");
  const free = ready.filter((vendor) => vendor.roleScope.takesUnplannedWork);
  // Ready agents that can't take any task still get their summary into the subhead, so the
  // operator sees why they don't suffice.
  const scoped = ready.filter((vendor) => !free.includes(vendor)).map((vendor) => vendor.roleScope.summary);
  const sentences = (...parts: string[]) => parts.join(" ");
  // One free agent is enough, however many others still need setup.
  if (free.length > 0) {
    const labels = free.map((vendor) => vendor.label).join(", ");
    return {
      ...nothing,
      phase: "ready",
      vendors,
      canDispatch: true,
      headline: "You're connected.",
      subhead: sentences(`Ready to dispatch: ${labels}. Run your first task.`, ...scoped),
    };
  }
  const unlock = "Connect a lane that can implement (Claude Code or Codex) to unlock your first task.";
  // Reached with an empty list as well: no rows means nothing is connected, not that the check
  // failed.
  return {
    ...nothing,
    phase: "connect",
    vendors,
    ...(scoped.length > 0
      ? { headline: "Connect a lane that can make changes.", subhead: sentences(...scoped, unlock) }
      : {
          headline: "Connect or configure a coding agent to get started.",
          subhead:
            "ZOVA drives your own installed CLIs. Install and configure or sign in to at least one below, then re-check.",
        }),
  };
}

/**
 * The order of the tests decides the step: unknown, then not installed, then not signed in, and
 * ready only when none of them holds.
 */
export function vendorOnboardingStep(row: VendorReadiness): OnboardingVendorStep {
  const roleScope = vendorRoleScope(row.vendor);
  const { label } = roleScope;
  const common = { vendor: row.vendor, label, installed: row.installed, roleScope };
  // The id is checked first because the registry can be indexed only by known vendors; an unknown
  // one counts as not local.
  const local = isVendorId(row.vendor) && VENDOR_REGISTRY[row.vendor].readiness.connectKind === "local-runtime";

  // Comes before the installed test, since a check without a result must not tell the operator to
  // install something.
  if (row.authState === "unknown") {
    // For an installed Codex whose detail says "timed out" the sentence reads "ZOVA could not
    // check Codex in time (it is installed)." Any other detail gives the general reason.
    const why = /\btimed out\b/i.test(row.detail) ? " in time" : ": its readiness could not be determined";
    const installed = row.installed ? " (it is installed)" : "";
    const guidance = `ZOVA could not check ${label}${why}${installed}. Re-check in a moment.`;
    return { ...common, step: "unknown", guidance };
  }
  if (!row.installed) {
    const guidance = local
      ? `Install ${label} — there is no account to create. ZOVA runs local models through the Codex CLI, so keep that installed too.`
      : `Install the ${label} CLI, then sign in or configure it, ZOVA drives your own copy.`;
    return { ...common, step: "install", guidance };
  }
  // A local runtime has no account, so for it the "login" step stands for starting the daemon and
  // pulling a model.
  if (!row.authenticated) {
    const next = local
      ? "No sign-in exists for this lane — start the daemon and pull at least one model."
      : "Sign in or configure its supported provider credentials.";
    return { ...common, step: "login", guidance: `${label} is installed · setup needed. ${next}` };
  }
  return { ...common, step: "ready", guidance: readyGuidance(row, roleScope, local) };
}

function readyGuidance(row: VendorReadiness, { label, ...scope }: VendorRoleScope, local: boolean): string {
  // A row without a credential method is worded like a vendor login, which for a local runtime
  // means "is running locally".
  const connected = {
    "api-key": "is configured with its own API key",
    "custom-provider": "is configured through its active provider",
    "local-provider": "is configured through a local provider",
    "vendor-login": local ? "is running locally" : "is connected",
  }[row.credentialMethod ?? "vendor-login"];
  if (!scope.scoped) return `${label} ${connected}, ready to dispatch.`;
  const locked = " It cannot take implementation work, so it does not unlock your first task on its own.";
  // The last sentence is added only for an agent that can't take unplanned work; a scoped one that
  // can is just said to be managed for its role.
  return `${label} ${connected}, managed for ${scope.managedFor}.${scope.takesUnplannedWork ? "" : locked}`;
}

/**
 * Takes the command from the registry, so the manual steps can't drift from it. It must stand
 * above `MANUAL_STEPS`, which calls it while the module loads.
 */
const install = (vendor: keyof typeof VENDOR_REGISTRY) => `\`${VENDOR_REGISTRY[vendor].readiness.installCommand}\``;

/**
 * The guide uses each text as its React key, so no two may be the same.
 */
const MANUAL_STEPS = [
  `Install a coding-agent CLI: Claude Code (${install("claude-code")}), Codex (${install("codex")}), or Cursor (${install("cursor")}).`,
  "Sign in with that CLI's own command, or configure its supported API-key/provider credentials.",
  `Optional: install OpenCode (${install("opencode")}) and run \`opencode auth login\`. ZOVA drives it like every other lane — any crew role, with ZOVA's own sandbox profile, the governed worktree and the human gate bounding its writes.`,
  `Optional: install Kiro (${install("kiro")}) and run \`kiro-cli login\`, or export KIRO_API_KEY. ZOVA runs it headless under a per-run agent it writes, with the same sandbox profile, worktree and human gate.`,
  "Re-check readiness, ZOVA detects usable credential evidence and unlocks your first task.",
];
