/*
 * Judges from the readiness rows whether the vendor behind the chats can work, and looks for a
 * substitute. Both exported functions share one test of readiness: installed and signed in.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { coordinatorPreference, vendorLabel } from "@zova/contracts/vendors/vendor-sets";
import type { OrchestratorIssue } from "./provider-readiness-notice.tsx";

/** What is amiss with the vendor that runs the chats, or null. An unchecked vendor has no issue. */
export function orchestratorReadinessIssue(
  readiness: readonly VendorReadiness[] | null,
  vendor: string,
): OrchestratorIssue | null {
  const row = readiness?.find((one) => one.vendor === vendor);
  if (!row || isReady(row)) return null;
  const label = vendorLabel(vendor);
  // Installed with an unknown sign-in means that the check couldn't tell, so the issue is raised
  // without blocking.
  const unverified = row.installed && row.authState === "unknown";
  const fixHint = row.installed
    ? `Finish ${label} setup in the vendor CLI, then re-check readiness.`
    : `Install ${label}, then re-check readiness.`;
  const checkHint = `Re-check readiness; if it stays unknown, run ${label}'s own status command.`;
  return {
    vendor,
    label,
    blocking: !unverified,
    detail: row.detail,
    fixHint: row.fixHint ?? (unverified ? checkHint : fixHint),
  };
}

/** Another vendor that could run the chats right now. */
export function readyOrchestratorFallback(readiness: readonly VendorReadiness[] | null, vendor: string): string | null {
  // With readiness null this is undefined for each id, so no fallback is found.
  const ready = (id: string) => readiness?.some((row) => row.vendor === id && isReady(row));
  // The preference order decides among several ready vendors, and the current vendor is never
  // offered.
  return coordinatorPreference().find((id) => id !== vendor && ready(id)) ?? null;
}

function isReady({ installed, authenticated }: VendorReadiness): boolean {
  // Compares with true because authenticated can also be null, when the sign-in is unknown.
  return installed && authenticated === true;
}
