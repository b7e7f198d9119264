/*
 * Words the model of a run for the screen and tells which vendors offer a choice of model or
 * effort. modelDisplay tries its sources in order: a model named for the run, a lookup still under
 * way, a model reported for the vendor, and last the plain statement that the vendor picks.
 * vendorChoiceLabel builds on its result.
 */
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import { isVendorId } from "@zova/contracts/vendors/vendor-id";
import { effortLevelsOf, vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import type { ModelResolution } from "../../shared/requests.ts";

/** How the model of a run is written. */
export interface ModelDisplay {
  text: string;
  compact: string;
  title: string;
  /** The model is known. */
  resolved: boolean;
  model: string | null;
}

export function modelDisplay(run: {
  vendor: string;
  explicitModel?: string | null;
  resolution?: ModelResolution | null;
  resolving?: boolean;
}): ModelDisplay {
  const label = vendorLabel(run.vendor);
  // A name of only spaces trims to nothing and counts as no choice.
  const explicit = run.explicitModel?.trim();
  if (explicit) {
    const title = `ZOVA dispatched this run with ${explicit}.`;
    return { text: explicit, compact: explicit, title, resolved: true, model: explicit };
  }
  if (run.resolving) {
    const text = "Resolving…";
    return { text, compact: text, title: `Asking ${label} which model it will run.`, resolved: false, model: null };
  }
  // A resolution for another vendor is dropped, so its model doesn't show under this vendor's
  // name.
  const resolution = run.resolution?.vendor === run.vendor ? run.resolution : null;
  if (resolution?.state === "reported" && resolution.model) {
    const { model, probe } = resolution;
    const source = probe ? ` from \`${probe}\`` : "";
    return {
      text: `${model} · ${label} default`,
      compact: model,
      title: `ZOVA named no model, so ${label} picks. Resolved to "${model}"${source}.`,
      resolved: true,
      model,
    };
  }
  const text = `${label} picks`;
  // The resolution may bring its own reason; the stock sentence covers one that is absent or was
  // dropped above.
  const reason = resolution?.reason ?? `Nothing has reported a model for ${label}.`;
  const title = `ZOVA named no model for this run, so ${label} picks — and ZOVA has no report of which model that is. ${reason}`;
  return { text, compact: text, title, resolved: false, model: null };
}

/**
 * Names the model only if it is known; while it is being resolved, the label ends after "choose".
 */
export function vendorChoiceLabel(vendor: string, { model }: ModelDisplay): string {
  return `Let ${vendorLabel(vendor)} choose${model ? ` · ${model}` : ""}`;
}

export function vendorSupportsModelControl(vendor: string): boolean {
  // The id check comes first, because the registry is indexed by vendor id.
  return isVendorId(vendor) && VENDOR_REGISTRY[vendor].models !== null;
}

export function vendorSupportsEffortControl(vendor: string): boolean {
  return effortLevelsOf(vendor).length > 0;
}
