import { type CrewRole, isDispatchableRole, CrewRole as Role } from "@zova/contracts/roles/crew-role";
import type { RoleBinding, RolePlan } from "@zova/contracts/roles/role-plan";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { vendorLabel, vendorRoleCeiling } from "@zova/contracts/vendors/vendor-sets";

/** What somebody wants for a role; the rest is ZOVA's choice. */
export interface RolePin {
  role: CrewRole;
  vendor: VendorId;
  model: string | null;
  effort: string | null;
  by: "human" | "zova";
}

export interface RoleChoice {
  roles: readonly CrewRole[];
  pins: readonly RolePin[];
}

/** The crew of a chat for which nobody chose. */
export const usualChoice: RoleChoice = { roles: Role.options.filter(isDispatchableRole), pins: [] };

/** The same choice and the same fleet always give the same plan. */
export function planRoles(chatId: string, { roles, pins }: RoleChoice, lanes: readonly VendorId[]): RolePlan {
  const wanted = Role.options.filter((role) => roles.includes(role) || pins.some((pin) => pin.role === role));
  const bindings = wanted.flatMap((role) => {
    const pin = pins.findLast((one) => one.role === role);
    return pin ? bindPin(pin, lanes) : (bindBest(role, lanes) ?? []);
  });
  const filled = new Set(bindings.map(({ role }) => role));
  return { version: 1, chatId, bindings, unfilled: wanted.filter((role) => !filled.has(role)) };
}

/** Those that may hold the role, the most suitable first. */
export function vendorsFor(role: CrewRole, lanes: readonly VendorId[]): VendorId[] {
  return lanes.filter((vendor) => mayHold(vendor, role)).sort((a, b) => fitOf(b, role) - fitOf(a, role));
}

function bindBest(role: CrewRole, lanes: readonly VendorId[]): RoleBinding | undefined {
  const [vendor] = vendorsFor(role, lanes);
  if (!vendor) return undefined;
  const reason = `${vendorLabel(vendor)} suits this role best of the agents in the fleet.`;
  return { vendor, role, fit: fitOf(vendor, role), reason, assignedBy: "zova", blocked: false };
}

/** A choice that can't be kept now is shown as blocked, never replaced in silence. */
function bindPin({ role, vendor, model, effort, by }: RolePin, lanes: readonly VendorId[]): RoleBinding {
  const blockedReason = mayHold(vendor, role)
    ? !lanes.includes(vendor) && `The fleet has no ${vendorLabel(vendor)}: add one on the Crew page.`
    : `${vendorLabel(vendor)} can't hold this role.`;
  return {
    vendor,
    role,
    fit: fitOf(vendor, role),
    reason: by === "human" ? "You chose this agent." : "The orchestrator chose this agent.",
    assignedBy: by,
    blocked: blockedReason !== false,
    ...(blockedReason && { blockedReason }),
    model,
    effort,
  };
}

function mayHold(vendor: VendorId, role: CrewRole): boolean {
  return vendorRoleCeiling(vendor).includes(role);
}

function fitOf(vendor: VendorId, role: CrewRole): number {
  return VENDOR_REGISTRY[vendor].roleAffinity[role] ?? 0;
}
