/*
 * Defines the presets for worker lanes and brings lists of them into shape. Stock presets are
 * templates with a model for each vendor, from which defaultPresetsForVendor makes complete ones.
 * Lists from outside go through normalizeDesktopPresets, which drops what isn't valid;
 * alignStockPresetsToVendor then expects typed presets and moves the stock ones to another vendor.
 */
import { validateModelForVendor } from "@zova/adapters/vendor-capabilities";

export const DESKTOP_PRESET_VENDORS = ["claude-code", "codex"] as const;
export const DESKTOP_PRESET_EFFORTS = ["low", "medium", "high"] as const;
export const DESKTOP_PRESET_PERMISSIONS = ["strict", "default", "auto-edits"] as const;
export const MAX_DESKTOP_PRESETS = 12;

/** A named configuration of a worker lane, applied with one click. */
export interface DesktopPreset {
  id: string;
  name: string;
  vendor: (typeof DESKTOP_PRESET_VENDORS)[number];
  model: string;
  effort: (typeof DESKTOP_PRESET_EFFORTS)[number];
  permission: (typeof DESKTOP_PRESET_PERMISSIONS)[number];
}

interface StockPreset extends Pick<DesktopPreset, "id" | "name" | "effort" | "permission"> {
  /**
   * The Record asks for a model per vendor, so a vendor added to the list above won't compile
   * until each stock preset has one.
   */
  models: Record<DesktopPreset["vendor"], string>;
}

const STOCK_PRESETS: readonly StockPreset[] = [
  {
    id: "careful",
    name: "Careful",
    effort: "high",
    permission: "strict",
    models: { "claude-code": "opus", codex: "gpt-5.6-terra" },
  },
  {
    id: "balanced",
    name: "Balanced",
    effort: "medium",
    permission: "default",
    models: { "claude-code": "sonnet", codex: "gpt-5.6-sol" },
  },
  {
    id: "quick",
    name: "Quick",
    effort: "low",
    permission: "auto-edits",
    models: { "claude-code": "haiku", codex: "gpt-5.6-luna" },
  },
];

export function isPresetVendor(vendor: string): vendor is DesktopPreset["vendor"] {
  return DESKTOP_PRESET_VENDORS.includes(vendor as DesktopPreset["vendor"]);
}

/**
 * Builds new objects at each call, so a caller may change its list without touching the templates.
 */
export function defaultPresetsForVendor(vendor: DesktopPreset["vendor"] = "claude-code"): DesktopPreset[] {
  return STOCK_PRESETS.map(({ id, name, effort, permission, models }) => ({
    id,
    name,
    vendor,
    model: models[vendor],
    effort,
    permission,
  }));
}

/**
 * Runs as the module loads, so it must stay below STOCK_PRESETS.
 */
export const DEFAULT_DESKTOP_PRESETS: readonly DesktopPreset[] = defaultPresetsForVendor();

/** Stock presets follow the vendor that the crew runs on; own ones stay as they are. */
export function alignStockPresetsToVendor(
  presets: readonly DesktopPreset[],
  vendor: DesktopPreset["vendor"],
): DesktopPreset[] {
  const stock = defaultPresetsForVendor(vendor);
  const isStock = ({ id }: DesktopPreset) => stock.some((one) => one.id === id);
  // A list with nothing but stock ids is replaced as a whole: deleted ones come back and edits to
  // them are lost. The length is tested because `every` is true for an empty list, which must stay
  // empty.
  if (presets.length > 0 && presets.every(isStock)) return stock;
  return presets.map((preset) => alignStockPreset(preset, vendor));
}

export function alignStockPreset(preset: DesktopPreset, vendor: DesktopPreset["vendor"]): DesktopPreset {
  const stock = STOCK_PRESETS.find(({ id }) => id === preset.id);
  // A preset already on the vendor is returned as it is, with its edited model. Otherwise only
  // vendor and model change; name, effort and permission stay.
  return stock && preset.vendor !== vendor ? { ...preset, vendor, model: stock.models[vendor] } : preset;
}

/** The valid presets of a stored or sent list; without any list the stock ones. */
export function normalizeDesktopPresets(value: unknown): DesktopPreset[] {
  // Only undefined brings the stock presets; null or another value that isn't an array gives an
  // empty list.
  if (value === undefined) return defaultPresetsForVendor();
  if (!Array.isArray(value)) return [];
  const kept = new Map<string, DesktopPreset>();
  // Cut before the check, so invalid entries use up places too: of one bad entry and 14 good ones,
  // 11 are kept.
  for (const entry of value.slice(0, MAX_DESKTOP_PRESETS)) {
    const preset = presetOf(entry);
    // The first valid preset of an id wins; an invalid one doesn't claim the id. The Map keeps the
    // order of the list.
    if (preset && !kept.has(preset.id)) kept.set(preset.id, preset);
  }
  return [...kept.values()];
}

function presetOf(entry: unknown): DesktopPreset | undefined {
  if (typeof entry !== "object" || entry === null) return undefined;
  // A missing or wrongly typed member becomes an empty text, which the rules below then judge.
  const text = (key: keyof DesktopPreset) => {
    const value = (entry as Record<string, unknown>)[key];
    return typeof value === "string" ? value.trim() : "";
  };
  // Only these six members are copied, so others don't get through. The cast runs ahead of the
  // check and holds only once `valid` is true.
  const preset = {
    id: text("id"),
    name: text("name"),
    vendor: text("vendor"),
    model: text("model"),
    effort: text("effort"),
    permission: text("permission"),
  } as DesktopPreset;
  // The vendor is checked before validateModelForVendor is called, so that gets only a known one.
  // An id has 1 to 64 characters, the first a lowercase letter or digit.
  const valid =
    /^[a-z0-9][a-z0-9_-]{0,63}$/.test(preset.id) &&
    preset.name.length >= 1 &&
    preset.name.length <= 40 &&
    isPresetVendor(preset.vendor) &&
    preset.model.length <= 200 &&
    DESKTOP_PRESET_EFFORTS.includes(preset.effort) &&
    DESKTOP_PRESET_PERMISSIONS.includes(preset.permission) &&
    validateModelForVendor(preset.vendor, preset.model).ok;
  return valid ? preset : undefined;
}
