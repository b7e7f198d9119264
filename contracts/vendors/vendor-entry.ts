import type { CrewRole } from "../roles/crew-role.ts";
import type { SessionCapability } from "./session-driver.ts";
import type { VendorId } from "./vendor-id.ts";

/** All that the product knows of one agent vendor. */
export interface VendorEntry {
  id: VendorId;
  displayName: string;
  shortLabel: string;
  iconKey: string;
  /** Who serves the models. */
  provider: string;
  /** "dev-test" rows are left out of every public list. */
  visibility: "public" | "dev-test";
  /** 0 to 1; a higher one is dearer. */
  cost: number;
  authority: VendorAuthority;
  /** How well the vendor suits a role, 0 to 1; a role that is absent has no stated affinity. */
  roleAffinity: Readonly<Partial<Record<CrewRole, number>>>;
  session: Readonly<SessionCapability>;
  execution: VendorExecution;
  readiness: VendorProbes;
  credentials: VendorCredentials;
  models: VendorModelPolicy | null;
}

export interface VendorAuthority {
  /** The roles that the vendor may hold at most. */
  supportedRoles: readonly CrewRole[];
  coordinatorSeat: boolean;
  dispatchable: boolean;
  delegatable: boolean;
  fleetSizeable: boolean;
  /** May run the evaluator of an objective loop. */
  evaluator: boolean;
  planner: boolean;
  /** The operator may take over its terminal. */
  terminalTakeover: boolean;
  tier1: boolean;
}

export interface VendorExecution {
  modes: readonly ("one-shot" | "interactive" | "background")[];
  /** Executables tried in order to launch a run. */
  commandCandidates: readonly string[];
  runtimeRequirement: string | null;
  /** What turns a lane profile into the vendor's command line. */
  compiler: "claude" | "codex" | "cursor" | "opencode" | "kiro" | "passthrough";
  guards: VendorGuards;
}

export interface VendorGuards {
  /** The tool takes "--strict-mcp-config", which only the compiler may place, as the first argument. */
  strictMcpConfigFlag: boolean;
  /** Set on every governed run to contain it. */
  launchEnv: readonly { name: string; purpose: string }[];
  /** Flags that would widen the vendor's authority; a governed command line never carries given ones. */
  wideningFlags: readonly string[];
  /** The vendor's own way of starting sub-agents, and how far it is suppressed. */
  nativeFanOut: {
    mechanism: string | null;
    /** "declared": the suppression is sent, but hasn't been observed to hold. */
    suppression: { state: "enforced" | "declared" | "none"; detail: string };
  };
  /** Other tools' hook files that the vendor would execute, and how far they are contained. */
  foreignHookReplay: {
    sources: readonly string[];
    containment: { state: "partial" | "none"; detail: string };
  };
}

/** How installation and sign-in are found out. "{bin}" in a hint stands for the executable that was found. */
export interface VendorProbes {
  installedCandidates: readonly string[];
  authCandidates: readonly string[];
  authArgs: readonly string[];
  versionArgs: readonly string[];
  loginHint: string;
  installHint: string;
  /** For the operator to copy; the product never runs it. */
  installCommand?: string;
  loginCommand?: string;
  /** "local-runtime": there is no account, the lane runs locally. */
  connectKind: "account" | "local-runtime";
}

export interface VendorCredentials {
  /** Variables through which the tool takes credentials and endpoint settings. */
  envKeys: readonly string[];
  /** Those of them that are the vendor's own secret keys. */
  ownedKeys: readonly string[];
  forwardToRunner: boolean;
}

export type ModelTier = "frontier" | "standard" | "economy";

export interface VendorModelPolicy {
  /** In display order. */
  known: readonly string[];
  modelTiers: Readonly<Record<string, ModelTier>>;
  /** An id outside `known` may be used, with a warning. */
  allowCustom: boolean;
  /** Rising; empty when the vendor has none. */
  effortLevels: readonly string[];
  modelEffortLevels?: Readonly<Record<string, readonly string[]>>;
  /** The models that accept the read-only guard; absent when all do. */
  readOnlyIds?: readonly string[];
  /** "provider-qualified": ids read "provider/model", and only that form is checked. */
  idShape: "provider-qualified" | null;
}
