/*
 * Shows one button for each worker preset and reports in a status line how applying it went. A
 * click passes the preset's id to onApply, waits, and writes either what was applied or why it
 * failed. While one preset is under way all the buttons are locked, so two can't overlap from
 * here.
 */
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import { useState } from "react";
import {
  alignStockPresetsToVendor,
  type DesktopPreset,
  isPresetVendor,
  normalizeDesktopPresets,
} from "../../shared/presets.ts";
import { Button } from "../controls/button.tsx";
import { reasonOf } from "../reason-of.ts";

export interface PresetButtonsProps {
  presets: readonly DesktopPreset[];
  /** Stock presets are meant for the vendor that leads. */
  leader: string;
  disabled: boolean;
  /** Answers the preset as it was applied. */
  onApply: (presetId: string) => Promise<DesktopPreset>;
}

/** One click sets up the workers of a vendor. */
export function PresetButtons({ presets, leader, disabled, onApply }: PresetButtonsProps) {
  // Id of the preset under way, or null. It locks the buttons and puts "…" on the one pressed.
  const [applying, setApplying] = useState<string | null>(null);
  const [status, setStatus] = useState("");
  // Alignment needs a leader that passes isPresetVendor. With another leader the presets stay as
  // they came.
  const shown = isPresetVendor(leader) ? alignStockPresetsToVendor(presets, leader) : presets;
  // Stands after both useState calls, because React needs the same hooks on every render.
  if (normalizeDesktopPresets(shown).length === 0) return null;

  const apply = async (id: string) => {
    setApplying(id);
    setStatus("");
    try {
      const { name, vendor } = await onApply(id);
      // Name and vendor come from the answer, so the sentence tells what was applied even if the
      // button said otherwise.
      setStatus(`${name} configured for the ${vendorLabel(vendor)} workers; the orchestrator keeps its model.`);
    } catch (error) {
      setStatus(`✗ ${reasonOf(error, "Could not apply preset.")}`);
    }
    // Reached after success and failure alike, since the catch ends the error. Without it the
    // buttons would stay locked.
    setApplying(null);
  };

  return (
    <section className="page-line" aria-label="Worker presets">
      <span className="page-note">Presets</span>
      {shown.map(({ id, name, vendor, model, effort, permission }) => (
        <Button
          key={id}
          size="sm"
          title={[vendorLabel(vendor), model, effort, permission].join(" · ")}
          aria-label={`Apply ${name} preset: ${vendorLabel(vendor)}, ${model}, ${effort} effort, ${permission} permission`}
          disabled={disabled || applying !== null}
          onClick={() => apply(id)}
        >
          {applying === id ? "…" : name}
        </Button>
      ))}
      <span className="page-note" role="status">
        {status}
      </span>
    </section>
  );
}
