import { isDeepStrictEqual } from "node:util";
import type { ZovaApiClient } from "@zova/client/api-client";
import { type LaneProfile, laneProfileSchema } from "@zova/contracts/vendors/lane-profile";
import { mergeProfilePatch, resolveVendorAction } from "@zova/contracts/vendors/resolve-vendor-action";
import { effortLevelsOf } from "@zova/contracts/vendors/vendor-sets";
import type { CrewConfig } from "../shared/crew-config.ts";

type LaneClient = Pick<ZovaApiClient, "getLaneProfile" | "putLaneProfile">;

/**
 * Has each lane's workers launched as the crew says, where the crew says something new. Without the crew of before, only
 * lanes that nobody has set up yet.
 */
export async function publishLaneDefaults(
  client: LaneClient,
  { laneDefaults }: CrewConfig,
  before?: CrewConfig,
): Promise<void> {
  const changed = Object.entries(laneDefaults).filter(
    ([vendor, lane]) => !isDeepStrictEqual(lane, before?.laneDefaults[vendor as keyof typeof laneDefaults]),
  );
  await Promise.all(
    changed.map(async ([vendor, { model, effort }]) => {
      const { profile, version } = await client.getLaneProfile(vendor);
      if (!before && version > 0) return;
      const configured = configureLane(profile, vendor, effortLevelsOf(vendor).length > 0 ? { effort } : {});
      await client.putLaneProfile(vendor, { ...configured, model: model || undefined });
    }),
  );
}

/** The lane's profile with these of the vendor's own commands applied. Throws when one would need the operator's word. */
export function configureLane(
  profile: LaneProfile,
  vendor: string,
  actions: Readonly<Record<string, string>>,
): LaneProfile {
  const configured = Object.entries(actions).reduce(
    (next, [action, value]) => {
      const { supported, gate, profilePatch, reason } = resolveVendorAction(vendor, action, {
        mode: "one-shot",
        args: [value],
      });
      if (!supported || gate !== "none" || !profilePatch) {
        throw new Error(reason ?? "Preset action is not safely available for this lane.");
      }
      return mergeProfilePatch(next, profilePatch);
    },
    withoutEffort(laneProfileSchema.parse(profile)),
  );
  return laneProfileSchema.parse(configured);
}

/** Each vendor keeps its effort in one of these two places. */
function withoutEffort(profile: LaneProfile): LaneProfile {
  const { model_reasoning_effort: _, ...rawConfig } = profile.rawConfig;
  const extraArgs = profile.extraArgs.filter(
    (arg, index, args) => arg !== "--effort" && args[index - 1] !== "--effort" && !arg.startsWith("--effort="),
  );
  return { ...profile, rawConfig, extraArgs };
}
