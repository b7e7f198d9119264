/*
 * Decides whether a job may be queued: first by who asks, then by whether the vendor fits the
 * mode, role and model. Neither check returns a verdict; each passes silently or ends the call
 * through refuse. enqueueJob calls requireMayDispatch before it touches any task, and
 * requireSuitableVendor once the task is settled.
 */
import { validateModelForVendor } from "@zova/adapters/vendor-capabilities";
import type { DispatchInput } from "@zova/contracts/jobs/dispatch-input";
import { CrewRole, isDispatchableRole, roleAuthorityOf } from "@zova/contracts/roles/crew-role";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import { VENDOR_REGISTRY } from "@zova/contracts/vendors/registry";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import { fleetVendorIds, vendorLabel, vendorRoleCeiling } from "@zova/contracts/vendors/vendor-sets";
import { getFleet } from "../fleet/fleet.ts";
import type { Principal } from "../http/authenticate.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { quotaOf } from "../vendors/quota.ts";

/** The operator starts what he likes, an agent its own helpers, a runner the turn that goes on with a chat. */
export function requireMayDispatch(principal: Principal, input: DispatchInput): void {
  if (principal.kind === "operator") return;
  const isTurn = input.capabilityMode === "orchestrator";
  // An install bound to a host may start turns and nothing else. Its other requests fall through
  // to the refusal below, because leadsOthers holds for jobs only.
  if (principal.kind === "install" && principal.host !== null && isTurn) return;
  const leadsOthers =
    principal.kind === "job" && (isCoordinatorCapabilityMode(principal.mode) || principal.mode === "delegate");
  // The last two are compared with undefined, so even a descendant limit of 0 counts as giving
  // orders.
  const givesOrders = input.opening || input.workspacePath !== undefined || input.maxDescendantWallMs !== undefined;
  if (!leadsOthers || isTurn || givesOrders) {
    refuse(403, "dispatch.posture_denied", "This agent may not start such a job.");
  }
  if (principal.kind === "job" && onlyReads(principal.role) && !onlyReads(input.role)) {
    refuse(403, "role.ceiling", "An agent that only reads can't have others write: name a role that reads.");
  }
}

/**
 * A missing or unknown role doesn't count as reading only. So a reviewer that names no role for
 * its helper is refused, while a calling job without a role isn't held back by this rule.
 */
function onlyReads(role: string | null | undefined): boolean {
  const known = CrewRole.safeParse(role).data;
  return known !== undefined && roleAuthorityOf(known) === "read-only";
}

export function requireSuitableVendor(store: Store, input: DispatchInput): void {
  const { vendor, capabilityMode, role, model } = input;
  const { authority, visibility } = VENDOR_REGISTRY[vendor];
  const label = vendorLabel(vendor);
  if (visibility === "dev-test" && process.env.ZOVA_FAKE_VENDOR !== "1") {
    refuse(400, "vendor.unknown", `${label} works in tests only.`);
  }
  const isTurn = capabilityMode === "orchestrator";
  if (isTurn ? !authority.coordinatorSeat : !authority.dispatchable) {
    refuse(409, "role.ceiling", `${label} can't do this job: choose another agent.`);
  }
  // No role means nothing to check. A turn may take a role that isn't dispatchable, but the
  // vendor's ceiling must list it in either case.
  const isFit = !role || (vendorRoleCeiling(vendor).includes(role) && (isTurn || isDispatchableRole(role)));
  if (!isFit) {
    refuse(409, "role.ceiling", `${label} can't work as ${role}: choose another agent for this role.`);
  }
  const quota = quotaOf(store, vendor);
  // An exhausted quota without a known reset time doesn't block the job.
  if (quota?.state === "exhausted" && quota.resetsAt !== undefined) {
    refuse(
      409,
      "dispatch.quota_exhausted",
      `${label} has reached its limit until ${quota.resetsAt}: choose another agent.`,
    );
  }
  const checked = model === undefined ? undefined : validateModelForVendor(vendor, model, role ? { role } : {});
  if (checked?.ok === false) refuse(400, "model.invalid", checked.reason);
  // A vendor missing from the counts is treated like one with 0 seats.
  if (needsSeat(vendor, capabilityMode) && !getFleet(store).counts[vendor]) {
    refuse(409, "fleet.no_seat", `There is no ${label} in the fleet: add one on the Crew page.`);
  }
}

/** The orchestrator sits in the chat itself; the fake vendor has no place in a fleet. */
export function needsSeat(vendor: VendorId, capabilityMode: string | null | undefined): boolean {
  return fleetVendorIds().includes(vendor) && !isCoordinatorCapabilityMode(capabilityMode);
}
