/*
 * Defines who runs a chat and which model each lane falls back to, and turns any value into a
 * complete configuration of that shape. `normalizeCrewConfig` settles the seated vendor and the
 * lanes first, because the orchestrator's model is checked by that vendor's rules and may come
 * from its lane. The functions that change the seat expect a complete configuration and return a
 * new one, leaving the old untouched.
 */
import { validateModelForVendor } from "@zova/adapters/vendor-capabilities";
import { isPlainObject } from "@zova/contracts/base/canonical-json";
import type { CrewRole } from "@zova/contracts/roles/crew-role";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import { isVendorId } from "@zova/contracts/vendors/vendor-id";
import {
  coordinatorVendorIds,
  defaultCoordinatorVendor,
  modelRefusalForRole,
} from "@zova/contracts/vendors/vendor-sets";
import { DESKTOP_PRESET_EFFORTS, type DesktopPreset } from "./presets.ts";

export const CREW_LANE_VENDORS = ["claude-code", "codex", "cursor", "kiro"] as const;
export type CrewLaneVendor = (typeof CREW_LANE_VENDORS)[number];

export const ORCHESTRATOR_VENDORS: readonly string[] = coordinatorVendorIds();

export const ORCHESTRATOR_EFFORTS = ["low", "medium", "high", "xhigh", "max"] as const;
export type OrchestratorEffort = (typeof ORCHESTRATOR_EFFORTS)[number];

const MODEL_MAX_CHARS = 200;

/** Who runs the chat, and the model that each lane falls back to. An empty model leaves the choice to the vendor. */
export interface CrewConfig {
  orchestratorVendor: string;
  orchestratorModel: string;
  orchestratorEffort: OrchestratorEffort;
  /** What each vendor last ran with while it held the orchestrator's seat. */
  orchestratorByVendor: Record<string, OrchestratorPrefs>;
  laneDefaults: Record<CrewLaneVendor, { model: string; effort: DesktopPreset["effort"] }>;
}

export interface OrchestratorPrefs {
  model: string;
  effort: OrchestratorEffort;
}

export const DEFAULT_CREW_CONFIG: Readonly<CrewConfig> = {
  orchestratorVendor: defaultCoordinatorVendor(),
  orchestratorModel: "",
  orchestratorEffort: "medium",
  orchestratorByVendor: {},
  laneDefaults: {
    "claude-code": { model: "sonnet", effort: "medium" },
    codex: { model: "gpt-5.6-sol", effort: "medium" },
    cursor: { model: "auto", effort: "medium" },
    kiro: { model: "auto", effort: "medium" },
  },
};

export function isCrewLaneVendor(vendor: string): vendor is CrewLaneVendor {
  return CREW_LANE_VENDORS.includes(vendor as CrewLaneVendor);
}

/** Seats another vendor with what it last ran with, and remembers the leaving one's choice. */
export function selectOrchestratorVendor(crew: CrewConfig, vendor: string): CrewConfig {
  const remembered = crew.orchestratorByVendor[vendor];
  // The leaving vendor's entry is written after the spread, so its current choice replaces an
  // older one. Going from `claude-code` on "opus" and "high" to `codex` stores that pair, and
  // returning brings it back.
  return {
    ...crew,
    orchestratorVendor: vendor,
    orchestratorModel: remembered?.model ?? "",
    orchestratorEffort: remembered?.effort ?? "medium",
    orchestratorByVendor: {
      ...crew.orchestratorByVendor,
      [crew.orchestratorVendor]: { model: crew.orchestratorModel, effort: crew.orchestratorEffort },
    },
  };
}

export function rememberOrchestratorPrefs(crew: CrewConfig, change: Partial<OrchestratorPrefs>): CrewConfig {
  // Only an `undefined` member keeps the current value, so an empty model is a real change: it
  // hands the choice to the vendor.
  const { model = crew.orchestratorModel, effort = crew.orchestratorEffort } = change;
  return {
    ...crew,
    orchestratorModel: model,
    orchestratorEffort: effort,
    orchestratorByVendor: { ...crew.orchestratorByVendor, [crew.orchestratorVendor]: { model, effort } },
  };
}

export function knownModelsForVendor(vendor: string, role?: CrewRole): string[] {
  // An unknown vendor, or one without a model policy, gives an empty list and no error.
  const known = isVendorId(vendor) ? (VENDOR_REGISTRY[vendor].models?.known ?? []) : [];
  return known.filter((model) => !role || !modelRefusalForRole(vendor, model, role));
}

/** The known models that can't serve the role, each with the reason. */
export function readOnlyGuardRefusals(vendor: string, role: CrewRole): Record<string, string> {
  const refusals = knownModelsForVendor(vendor).map((model) => [model, modelRefusalForRole(vendor, model, role)]);
  // Models that can serve the role have no refusal text and drop out here.
  return Object.fromEntries(refusals.filter(([, refusal]) => refusal));
}

export function withLaneDefaultModel<Input extends { vendor: string; model?: string | null }>(
  crew: CrewConfig,
  input: Input,
): Input {
  // A missing, null or blank model counts as none; a vendor without a lane passes unchanged.
  if (input.model?.trim() || !isCrewLaneVendor(input.vendor)) return input;
  const model = crew.laneDefaults[input.vendor].model.trim();
  // An empty lane default adds nothing, so the input goes back as the same object.
  return model ? { ...input, model } : input;
}

/** A complete configuration from anything: what doesn't fit falls back to its default. */
export function normalizeCrewConfig(value: unknown): CrewConfig {
  const input = isPlainObject(value) ? value : {};
  const orchestratorVendor = ORCHESTRATOR_VENDORS.includes(input.orchestratorVendor as string)
    ? (input.orchestratorVendor as string)
    : DEFAULT_CREW_CONFIG.orchestratorVendor;
  const laneDefaults = normalizeLaneDefaults(input.laneDefaults);
  // `??` lets an empty model through as a choice; only a missing or null one takes the lane's
  // model.
  const orchestratorModel = normalizeModel(
    orchestratorVendor,
    input.orchestratorModel ?? (isCrewLaneVendor(orchestratorVendor) ? laneDefaults[orchestratorVendor].model : ""),
  );
  const orchestratorEffort = oneOf(ORCHESTRATOR_EFFORTS, input.orchestratorEffort);
  // Remembered entries are spread last, so one for the seated vendor replaces the entry made from
  // the seat's current model and effort.
  return {
    orchestratorVendor,
    orchestratorModel,
    orchestratorEffort,
    orchestratorByVendor: {
      [orchestratorVendor]: { model: orchestratorModel, effort: orchestratorEffort },
      ...normalizeRemembered(input.orchestratorByVendor),
    },
    laneDefaults,
  };
}

function normalizeLaneDefaults(value: unknown): CrewConfig["laneDefaults"] {
  const lanes = isPlainObject(value) ? value : {};
  // Walks the known lanes and not the input's keys, so each lane is present and unknown ones
  // vanish. A lane that isn't an object gets a copy of its default, which keeps the shared default
  // from being changed through the result.
  const normalized = CREW_LANE_VENDORS.map((vendor) => {
    const lane = lanes[vendor];
    return [
      vendor,
      isPlainObject(lane)
        ? { model: normalizeModel(vendor, lane.model), effort: oneOf(DESKTOP_PRESET_EFFORTS, lane.effort) }
        : { ...DEFAULT_CREW_CONFIG.laneDefaults[vendor] },
    ];
  });
  return Object.fromEntries(normalized);
}

function normalizeRemembered(value: unknown): CrewConfig["orchestratorByVendor"] {
  const remembered = isPlainObject(value) ? value : {};
  return Object.fromEntries(
    ORCHESTRATOR_VENDORS.flatMap((vendor) => {
      const prefs = remembered[vendor];
      // A vendor without a usable record is left out, not filled in; `selectOrchestratorVendor`
      // then starts it with an empty model at medium.
      if (!isPlainObject(prefs)) return [];
      const model = normalizeModel(vendor, prefs.model ?? "");
      // Stricter than for the seat: a model that passes the vendor's check but isn't listed is
      // forgotten, while the effort is kept.
      return [
        [vendor, { model: isListed(vendor, model) ? model : "", effort: oneOf(ORCHESTRATOR_EFFORTS, prefs.effort) }],
      ];
    }),
  );
}

/** Vendors that check only an id's form list no complete set of models. */
function isListed(vendor: string, model: string): boolean {
  const policy = isVendorId(vendor) ? VENDOR_REGISTRY[vendor].models : null;
  // Membership counts only where the vendor has a policy with no id shape and a non-empty list; in
  // the other cases the model passes.
  return !policy || policy.idShape !== null || policy.known.length === 0 || policy.known.includes(model);
}

function normalizeModel(vendor: string, value: unknown): string {
  const fallback = isCrewLaneVendor(vendor) ? DEFAULT_CREW_CONFIG.laneDefaults[vendor].model : "";
  if (typeof value !== "string") return fallback;
  const model = value.trim();
  // A blank model is a valid choice and must not become the fallback, or "let the vendor choose"
  // would be lost.
  if (!model) return "";
  // The length is measured after trimming; a model that is too long or refused gives way to the
  // lane's built-in default, or to an empty one for vendors without a lane.
  return model.length <= MODEL_MAX_CHARS && validateModelForVendor(vendor, model).ok ? model : fallback;
}

function oneOf<Effort extends string>(efforts: readonly Effort[], value: unknown): Effort | "medium" {
  return efforts.includes(value as Effort) ? (value as Effort) : "medium";
}
