import type { LaneProfile } from "./lane-profile.ts";
import { VENDOR_ACTIONS, type VendorAction, type VendorRunMode } from "./vendor-actions.ts";
import { isVendorId } from "./vendor-id.ts";
import { vendorLabel } from "./vendor-sets.ts";

export interface ResolvedVendorAction {
  supported: boolean;
  gate: VendorAction["gate"];
  /** Applies the action to a lane; absent when it reaches the vendor another way. */
  profilePatch?: Partial<LaneProfile>;
  /** Why it can't be had. */
  reason?: string;
}

/** What a vendor's command with its arguments means for a lane's profile. */
export function resolveVendorAction(
  vendor: string,
  actionId: string,
  { mode, args }: { mode: VendorRunMode; args: readonly string[] },
): ResolvedVendorAction {
  const action = isVendorId(vendor) ? VENDOR_ACTIONS[vendor].find(({ id }) => id === actionId) : undefined;
  const label = vendorLabel(vendor);
  if (!action) return refused("refuse", `${label} has no action '${actionId}'.`);
  const { channel, gate } = action;
  if (gate === "refuse") return refused(gate, action.note ?? `'${action.label}' is blocked.`);
  if (!action.modes.includes(mode)) return refused(gate, `'${action.label}' doesn't work in ${mode} runs of ${label}.`);

  const value = args[0]?.trim() ?? "";
  if (action.arg?.required && !value) return refused(gate, `'${action.label}' needs a ${action.arg.name}.`);
  if (action.argValues && !action.argValues.includes(value)) {
    return refused(gate, `'${value}' is no ${action.arg?.name} of ${label}: ${action.argValues.join(", ")}.`);
  }
  const patch = patchOf(channel, value, args.join(" "));
  if (!patch) return { supported: true, gate };
  return { supported: true, gate, profilePatch: { ...patch, ...action.extraPatch } };
}

/** Lists grow and records are joined; anything else is replaced. */
export function mergeProfilePatch(profile: LaneProfile, patch: Partial<LaneProfile>): LaneProfile {
  return {
    ...profile,
    ...patch,
    env: { ...profile.env, ...patch.env },
    rawConfig: { ...profile.rawConfig, ...patch.rawConfig },
    extraArgs: [...profile.extraArgs, ...(patch.extraArgs ?? [])],
  };
}

function patchOf(channel: VendorAction["channel"], arg: string, args: string): Partial<LaneProfile> | undefined {
  // Each text is one element of the command line, whatever stands in it.
  const fill = (text: string) => text.replaceAll("{args}", () => args).replaceAll("{arg}", () => arg);
  if (channel.kind === "flag") return { extraArgs: channel.args.map(fill) };
  if (channel.kind !== "profileField") return undefined;
  const filled = (value: unknown): unknown =>
    typeof value === "string"
      ? fill(value)
      : Object.fromEntries(Object.entries(Object(value)).map(([key, member]) => [key, filled(member)]));
  return filled(channel.patch) as Partial<LaneProfile>;
}

function refused(gate: VendorAction["gate"], reason: string): ResolvedVendorAction {
  return { supported: false, gate, reason };
}
