import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { knownVendorModels, type VendorModel } from "@zova/contracts/vendors/vendor-models";
import { askVendorModels } from "./ask-vendor-models.ts";

/** The models that a vendor offers: its tool's own list, else ZOVA's. */
export async function listVendorModels(
  vendor: VendorId,
  env: NodeJS.ProcessEnv = process.env,
): Promise<{ models: VendorModel[]; source: "cli" | "registry" }> {
  const answer = await askVendorModels(vendor, env);
  return answer ? { models: answer.models, source: "cli" } : { models: knownVendorModels(vendor), source: "registry" };
}

/** What a vendor says of the model that it runs when none is named. */
export interface ModelResolution {
  vendor: VendorId;
  state: "reported" | "unreported";
  model: string | null;
  probe?: string;
  reason?: string;
}

export async function resolveVendorModel(
  vendor: VendorId,
  env: NodeJS.ProcessEnv = process.env,
): Promise<ModelResolution> {
  const answer = await askVendorModels(vendor, env);
  if (answer?.defaultModel) return { vendor, state: "reported", model: answer.defaultModel, probe: answer.probe };
  const reason = `${VENDOR_REGISTRY[vendor].displayName} doesn't say which model it picks.`;
  return { vendor, state: "unreported", model: null, reason };
}
