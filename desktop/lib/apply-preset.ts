/*
 * Handles the request to apply a preset: finds it by id, fits it to the leading vendor, writes the
 * result to that vendor's lane and mirrors model and effort in the crew settings. The lane is
 * written first, so a failed write leaves the settings untouched. The answer holds the preset as
 * applied, which may differ from the configured one, and the new profile version.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import type { CrewConfig } from "../shared/crew-config.ts";
import { alignStockPreset, type DesktopPreset, isPresetVendor, normalizeDesktopPresets } from "../shared/presets.ts";
import { configureLane } from "./lane-settings.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import type { SettingsStore } from "./settings-store.ts";

const ID_MAX = 64;

interface PresetDesk {
  readonly client: Pick<ZovaApiClient, "getLaneProfile" | "listLanes" | "putLaneProfile">;
  readonly settings: Pick<SettingsStore, "profile" | "change" | "saveBestEffort">;
}

/** One click that sets up a worker lane: its model, its effort and how much it asks. */
export function registerPresets({ handle }: RequestHandlers, desk: PresetDesk): void {
  handle("applyPreset", async ({ presetId }) => {
    const { client, settings } = desk;
    // A missing id becomes an empty string and is refused before the client is asked anything.
    const preset = findPreset(settings.profile, String(presetId ?? "").trim());
    const lane = (await client.listLanes()).find(({ key }) => key === preset.vendor);
    if (!lane) throw new Error(`Lane '${preset.vendor}' is not available.`);
    const { vendor, model, effort, permission } = preset;
    // The stored profile is the starting point, so settings the preset doesn't name are carried
    // over.
    const { profile } = await client.getLaneProfile(lane.id);
    const configured = configureLane(profile, vendor, { model, effort, "permission-mode": permission });
    const { version } = await client.putLaneProfile(lane.id, configured);

    // The crew panel shows the same lane.
    const { crew } = settings.profile;
    settings.change({ crew: withLane(crew, preset) });
    // Its result isn't looked at: the lane is already set up, so the answer doesn't depend on the
    // save.
    settings.saveBestEffort("preset");
    return { preset, laneProfileVersion: version };
  });
}

function findPreset({ presets, crew }: SettingsStore["profile"], id: string): DesktopPreset {
  // An id of 64 characters is still accepted, one of 65 is not.
  if (!id || id.length > ID_MAX) throw new Error("A valid preset id is required.");
  const configured = presets.find((preset) => preset.id === id);
  if (!configured) throw new Error(`Preset '${id}' is not configured.`);
  const leader = crew.orchestratorVendor;
  // Other vendors have no stock presets of their own.
  const aligned = isPresetVendor(leader) ? alignStockPreset(configured, leader) : configured;
  // Normalizing takes and gives a list and can drop an entry it doesn't accept, so an empty result
  // means the preset was invalid. It runs after aligning, so that the values really applied are
  // the ones checked.
  const [preset] = normalizeDesktopPresets([aligned]);
  if (!preset) throw new Error("Preset is invalid or requests an unsupported capability.");
  return preset;
}

/**
 * Returns a new crew. The vendor's entry is replaced whole, and the other lanes keep theirs.
 */
function withLane(crew: CrewConfig, { vendor, model, effort }: DesktopPreset): CrewConfig {
  return { ...crew, laneDefaults: { ...crew.laneDefaults, [vendor]: { model, effort } } };
}
