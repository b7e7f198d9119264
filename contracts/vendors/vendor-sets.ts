import { isExternalAdapterId } from "../adapters/external.ts";
import { isTerminalAdapterId } from "../adapters/terminal.ts";
import { type CrewRole, roleAuthorityOf } from "../roles/crew-role.ts";
import { type LaneControl, laneControls } from "./lane-profile.ts";
import { VENDOR_REGISTRY } from "./registry.ts";
import { NO_SESSION_CAPABILITY, type SessionCapability, unenforceableControlsByDriver } from "./session-driver.ts";
import type { VendorEntry } from "./vendor-entry.ts";
import { isVendorId, VendorId } from "./vendor-id.ts";

export const DEFAULT_COORDINATOR_PREFERENCE: readonly VendorId[] = ["claude-code", "codex"];

/** The most agents of one vendor that a delegated resize of the fleet may ask for. */
export const FLEET_RESIZE_MAX_PER_VENDOR = 6;

export function vendorsWhere(test: (entry: Readonly<VendorEntry>) => boolean): VendorId[] {
  return VendorId.options.filter((id) => test(VENDOR_REGISTRY[id]));
}

export function publicVendorIds(): VendorId[] {
  return vendorsWhere(({ visibility }) => visibility === "public");
}

export function fleetVendorIds(): VendorId[] {
  return vendorsWhere(({ visibility, authority }) => visibility === "public" && authority.fleetSizeable);
}

export function coordinatorVendorIds(): VendorId[] {
  return vendorsWhere(({ authority }) => authority.coordinatorSeat);
}

export function terminalTakeoverVendorIds(): VendorId[] {
  return vendorsWhere(({ authority }) => authority.terminalTakeover);
}

/** What a vendor is called on screen; anything else stays as it is. */
export function vendorLabel<Value>(value: Value): Value | string {
  return isVendorId(value) ? VENDOR_REGISTRY[value].displayName : value;
}

export function vendorShortLabel<Value>(value: Value): Value | string {
  return isVendorId(value) ? VENDOR_REGISTRY[value].shortLabel : value;
}

/** The vendors that may coordinate, the preferred ones first. */
export function coordinatorPreference(preferred?: readonly string[] | null): VendorId[] {
  const eligible = coordinatorVendorIds();
  const first = (preferred ?? DEFAULT_COORDINATOR_PREFERENCE).filter(isVendorId).filter((id) => eligible.includes(id));
  return [...new Set([...first, ...eligible])];
}

export function defaultCoordinatorVendor(): VendorId {
  const [vendor] = coordinatorPreference();
  if (!vendor) throw new Error("vendor registry names no coordinator seat; refusing to seat an unauthorized vendor");
  return vendor;
}

export function sessionCapability(value: unknown): Readonly<SessionCapability> {
  return isVendorId(value) ? VENDOR_REGISTRY[value].session : NO_SESSION_CAPABILITY;
}

/** Why a model can't serve a role, or null. Only models that the vendor lists are ever refused here. */
export function modelRefusalForRole(vendor: string, model: string, role: CrewRole): string | null {
  const models = isVendorId(vendor) ? VENDOR_REGISTRY[vendor].models : null;
  const id = model.trim();
  if (!models?.readOnlyIds || !models.known.includes(id)) return null;
  if (roleAuthorityOf(role) === "write" || models.readOnlyIds.includes(id)) return null;
  return `This free model refuses ZOVA's read-only guard; use ${models.readOnlyIds.join(" or ")} or a paid model for read-only roles.`;
}

export function effortLevelsOf(vendor: string, model?: string): string[] {
  const models = isVendorId(vendor) ? VENDOR_REGISTRY[vendor].models : null;
  if (!models) return [];
  const ofModel = new Map(Object.entries(models.modelEffortLevels ?? {})).get(model ?? "");
  return [...(ofModel ?? models.effortLevels)];
}

export function vendorUnenforceableControls(id: string): LaneControl[] {
  if (isExternalAdapterId(id)) return [...laneControls];
  const driver = isTerminalAdapterId(id) ? "terminal" : sessionCapability(id).driver;
  return [...unenforceableControlsByDriver[driver]];
}

export function vendorMayHoldWriteAuthority(id: string): boolean {
  return vendorUnenforceableControls(id).length === 0;
}

/** Who confines a vendor's writes: its own session driver, or our sandbox profile. */
export function vendorWriteBoundary(value: unknown): "vendor-native" | "zova-profile" {
  const { driver } = sessionCapability(value);
  return driver === "claude-sdk" || driver === "codex-app-server" ? "vendor-native" : "zova-profile";
}

/** The roles that a vendor may hold; a vendor whose writes can't be bounded holds none that writes. */
export function vendorRoleCeiling(value: unknown): CrewRole[] {
  if (!isVendorId(value)) return [];
  const mayWrite = vendorMayHoldWriteAuthority(value);
  return VENDOR_REGISTRY[value].authority.supportedRoles.filter(
    (role) => mayWrite || roleAuthorityOf(role) !== "write",
  );
}
