/*
 * Works out what work a vendor's lane may be given and puts it into words. The flags, the
 * managedFor phrase and the summary sentence are derived from the vendor's role ceiling and from
 * the dispatchable part of it. An unknown or non-public vendor gets an empty role list, and that
 * turns its summary into a refusal.
 */
import { CrewRole, isDispatchableRole, roleAuthorityOf } from "@zova/contracts/roles/crew-role";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import { isVendorId } from "@zova/contracts/vendors/vendor-id";
import {
  publicVendorIds,
  vendorLabel,
  vendorRoleCeiling,
  vendorWriteBoundary,
} from "@zova/contracts/vendors/vendor-sets";

/** Which work a vendor's lane may be given. */
export interface VendorRoleScope {
  vendor: string;
  label: string;
  roles: readonly CrewRole[];
  /** It may implement, so any task can go to it. */
  takesUnplannedWork: boolean;
  coordinates: boolean;
  readOnly: boolean;
  /** Some roles are not for it. */
  scoped: boolean;
  managedFor: string;
  summary: string;
}

export function vendorRoleScope(vendor: string): VendorRoleScope {
  // The isVendorId test comes first because it narrows the string; coordinates below reads the
  // registry entry only when this is true.
  const isPublic = isVendorId(vendor) && publicVendorIds().includes(vendor);
  const label = vendorLabel(vendor);
  const roles = isPublic ? vendorRoleCeiling(vendor) : [];
  const dispatchable = roles.filter(isDispatchableRole);
  // every() is true for an empty list, so without the length test a vendor with no dispatchable
  // role would count as read-only.
  const readOnly = dispatchable.length > 0 && dispatchable.every((role) => roleAuthorityOf(role) === "read-only");
  // Compares the whole ceiling, undispatchable roles included, with the full role list.
  const scoped = roles.length < CrewRole.options.length;
  const managedFor = managedForWords(dispatchable, { scoped, readOnly });
  return {
    vendor,
    label,
    roles,
    takesUnplannedWork: roles.includes("implementer"),
    coordinates: isPublic && VENDOR_REGISTRY[vendor].authority.coordinatorSeat && dispatchable.length < roles.length,
    readOnly,
    scoped,
    managedFor,
    summary: summaryOf(vendor, label, { empty: roles.length === 0, scoped, readOnly, managedFor }),
  };
}

function managedForWords(roles: readonly CrewRole[], { scoped, readOnly }: { scoped: boolean; readOnly: boolean }) {
  if (!scoped) return "every crew role";
  if (roles.length === 0) return "no crew role";
  return `${readOnly ? "read-only" : "a limited set of"} crew roles only: ${roles.join(", ")}`;
}

function summaryOf(
  vendor: string,
  label: string,
  scope: { empty: boolean; scoped: boolean; readOnly: boolean; managedFor: string },
): string {
  if (scope.empty) {
    return `${label} is not a managed dispatch lane in ZOVA: it holds no crew role, so ZOVA never assigns it work.`;
  }
  const lane = `${label} is a managed dispatch lane for ${scope.managedFor}`;
  if (scope.scoped) return `${lane}. ZOVA never assigns it ${scope.readOnly ? "write-class" : "other"} work.`;
  // Reached only by unscoped lanes, since scoped ones have returned above.
  return vendorWriteBoundary(vendor) === "zova-profile"
    ? `${lane}; ZOVA's own sandbox profile, the governed worktree and the human gate bound its writes.`
    : `${lane}.`;
}
