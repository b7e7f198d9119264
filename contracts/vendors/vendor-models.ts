/*
 * Builds the model list for a picker from three sources: the registry gives the ids and their
 * order, the table here the readable labels and default efforts, and the vendor sets the effort
 * levels.
 */
import { VENDOR_REGISTRY } from "./registry.ts";
import type { VendorId } from "./vendor-id.ts";
import { effortLevelsOf } from "./vendor-sets.ts";

/** A model that a vendor offers, as pickers show it. */
export interface VendorModel {
  id: string;
  label: string;
  efforts: string[];
  defaultEffort?: string;
}

/**
 * An id may be absent here and still be offered; it then shows its bare id and has no default
 * effort.
 */
const labels: Record<string, { label: string; defaultEffort?: string } | undefined> = {
  fable: { label: "Fable (latest)" },
  opus: { label: "Opus (latest)" },
  sonnet: { label: "Sonnet (latest)" },
  haiku: { label: "Haiku (latest)" },
  "gpt-5.6-sol": { label: "GPT-5.6 Sol", defaultEffort: "medium" },
  "gpt-5.6-terra": { label: "GPT-5.6 Terra", defaultEffort: "medium" },
  "gpt-5.6-luna": { label: "GPT-5.6 Luna", defaultEffort: "low" },
  "gpt-5.5": { label: "GPT-5.5", defaultEffort: "medium" },
  "gpt-5.4": { label: "GPT-5.4", defaultEffort: "medium" },
  "gpt-5.4-mini": { label: "GPT-5.4 Mini", defaultEffort: "low" },
  auto: { label: "Auto (default)" },
  "gpt-5.6-sol-high": { label: "GPT-5.6 Sol 1M High" },
  "claude-opus-5-thinking-high": { label: "Opus 5 1M Thinking" },
  "claude-fable-5-thinking-high": { label: "Fable 5 1M Thinking" },
  "kimi-k3-high": { label: "Kimi K3 High" },
  "cursor-grok-4.5-high": { label: "Cursor Grok 4.5" },
  "composer-2.5": { label: "Composer 2.5" },
};

/** The models that ZOVA knows of without asking the vendor. */
export function knownVendorModels(vendor: VendorId): VendorModel[] {
  // A vendor without a model policy gets an empty list.
  const known = VENDOR_REGISTRY[vendor].models?.known ?? [];
  // The order of the keys matters: the id stands in as label until the table's entry, if any,
  // replaces it. Thus "auto" reads "Auto (default)".
  return known.map((id) => ({ id, label: id, ...labels[id], efforts: effortLevelsOf(vendor, id) }));
}
