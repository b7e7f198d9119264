import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorModelPolicy } from "@zova/contracts/vendors/vendor-entry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import type { Store } from "../storage/store.ts";
import { runTool } from "./run-tool.ts";

interface Model {
  id: string;
  label?: string;
}

interface ModelLister {
  args: readonly string[];
  read(output: string): Model[];
}

/** The tools that print which models their account can use. */
const listers: Partial<Record<VendorId, ModelLister>> = {
  codex: {
    args: ["debug", "models"],
    read: (output) => {
      const { models }: { models: { slug: string; display_name?: string; visibility: string }[] } = JSON.parse(output);
      const listed = models.filter(({ visibility }) => visibility === "list");
      return listed.map(({ slug, display_name: label }) => ({ id: slug, ...(label && { label }) }));
    },
  },
  opencode: {
    args: ["models"],
    read: (output) => output.match(/^[\w.-]+\/\S+$/gm)?.map((id) => ({ id })) ?? [],
  },
};

interface Discovery {
  models?: Model[];
  discoveredAt?: string;
  /** Why the newest look found nothing. */
  reason?: string;
}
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
  const lister = listers[vendor];
  const { models, discoveredAt, reason } = lister ? await discover(store, vendor, lister, refresh) : {};
  return {
    declared: known.length > 0 || models !== undefined,
    models: (models ?? known.map((id): Model => ({ id }))).map((model) => ({
      ...model,
      tier: modelTiers[model.id] ?? "other",
    })),
    allowCustom,
    idShape,
    discovery: {
      source: models ? ("vendor" as const) : ("registry" as const),
      listable: lister !== undefined,
      ...(models && reason && { stale: true as const }),
      ...(discoveredAt && { discoveredAt }),
      ...(reason && { reason }),
    },
  };
}

function discover(store: Store, vendor: VendorId, lister: ModelLister, refresh: boolean): Promise<Discovery> {
  const before = discoveries.get(vendor);
  if (before && !refresh) return before;
  const discovery = look(store, vendor, lister).catch(
    async (error: Error): Promise<Discovery> => ({ ...(await before), reason: error.message }),
  );
  discoveries.set(vendor, discovery);
  return discovery;
}

async function look(store: Store, vendor: VendorId, { args, read }: ModelLister): Promise<Discovery> {
  const { displayName, readiness } = VENDOR_REGISTRY[vendor];
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith("ZOVA_")));
  const output = await runTool(readiness.installedCandidates[0] ?? vendor, args, env, 8 * 1024 * 1024);
  if (!output) throw new Error(`${displayName} is not installed.`);
  const models = output.exitCode === 0 ? read(output.text) : [];
  if (models.length === 0) throw new Error(`${displayName} didn't list its models.`);
  return { models, discoveredAt: store.now() };
}
