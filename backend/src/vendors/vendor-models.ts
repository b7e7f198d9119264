/*
 * Combines what the registry says about a vendor's models with what the vendor's own tool answers,
 * and tells callers which of the two they got. A look at the tool is kept as a promise per vendor
 * for the life of the process, and a refresh replaces it. A failed look becomes a reason beside
 * the last good answer instead of an error for the caller.
 */
import { askVendorModels, canAskVendorModels, type VendorModelAnswer } from "@zova/adapters/ask-vendor-models";
import { isUngovernableOpencodeModel } from "@zova/adapters/vendor-capabilities";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorModelPolicy } from "@zova/contracts/vendors/vendor-entry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { knownVendorModels } from "@zova/contracts/vendors/vendor-models";
import type { Store } from "../storage/store.ts";

interface Discovery {
  answer?: VendorModelAnswer;
  discoveredAt?: string;
  /** Why the newest look found nothing. */
  reason?: string;
}
/**
 * Holds promises rather than results, so callers that come while a look is under way share it. A
 * failed look stays here too, until a refresh.
 */
const discoveries = new Map<VendorId, Promise<Discovery>>();

const unknownModels: VendorModelPolicy = {
  known: [],
  modelTiers: {},
  allowCustom: false,
  effortLevels: [],
  idShape: null,
};

/** The vendor's own list where its tool has one, else the one that ZOVA was built with. */
export async function getVendorModels(store: Store, vendor: VendorId, refresh: boolean) {
  const { known, modelTiers, allowCustom, idShape } = VENDOR_REGISTRY[vendor].models ?? unknownModels;
  const listable = canAskVendorModels(vendor);
  const { answer, discoveredAt, reason } = listable ? await discover(store, vendor, refresh) : {};
  // When a refresh fails after a good look, the old answer and the new reason meet: source stays
  // "vendor", stale is set and discoveredAt is still the time of the good look.
  return {
    declared: known.length > 0 || answer !== undefined,
    models: (answer?.models ?? knownVendorModels(vendor)).map(({ id, label }) => ({
      id,
      label,
      tier: modelTiers[id] ?? "other",
      ...(id === answer?.defaultId && { default: true }),
      ...(vendor === "opencode" && isUngovernableOpencodeModel(id) && { governable: false }),
    })),
    allowCustom,
    idShape,
    discovery: {
      source: answer ? ("vendor" as const) : ("registry" as const),
      listable,
      ...(answer && reason && { stale: true as const }),
      ...(discoveredAt && { discoveredAt }),
      ...(reason && { reason }),
    },
  };
}

function discover(store: Store, vendor: VendorId, refresh: boolean): Promise<Discovery> {
  const before = discoveries.get(vendor);
  if (before && !refresh) return before;
  // Without an earlier look, awaiting undefined spreads nothing and just the reason remains.
  const discovery = look(store, vendor).catch(
    async (error: Error): Promise<Discovery> => ({ ...(await before), reason: error.message }),
  );
  discoveries.set(vendor, discovery);
  return discovery;
}

async function look(store: Store, vendor: VendorId): Promise<Discovery> {
  const answer = await askVendorModels(vendor, process.env);
  if (!answer) throw new Error(`${VENDOR_REGISTRY[vendor].displayName} didn't list its models.`);
  return { answer, discoveredAt: store.now() };
}
