import type { VendorReadiness } from "../fleet/vendor-readiness.ts";
import { coordinatorPreference, vendorLabel } from "./vendor-sets.ts";

type Readiness = readonly VendorReadiness[] | null;

/** Why the orchestrator's vendor isn't ready. */
export interface OrchestratorIssue {
  vendor: string;
  label: string;
  /** False when it may well work: its sign-in couldn't be read. */
  blocking: boolean;
  detail: string;
  fixHint: string;
}

/** What is amiss with the vendor that runs the chats, or null. An unchecked vendor has no issue. */
export function orchestratorReadinessIssue(readiness: Readiness, vendor: string): OrchestratorIssue | null {
  const row = readiness?.find((one) => one.vendor === vendor);
  if (!row || isReady(row)) return null;
  const label = vendorLabel(vendor);
  const isUnverified = row.installed && row.authState === "unknown";
  return {
    vendor,
    label,
    blocking: !isUnverified,
    detail: row.detail,
    fixHint: row.fixHint ?? fixHintFor(row, label),
  };
}

function fixHintFor({ installed, authState }: VendorReadiness, label: string): string {
  if (!installed) return `Install ${label}, then re-check readiness.`;
  if (authState !== "unknown") return `Finish ${label} setup in the vendor CLI, then re-check readiness.`;
  return `Re-check readiness; if it stays unknown, run ${label}'s own status command.`;
}

/** Another vendor that could run the chats right now. */
export function readyOrchestratorFallback(readiness: Readiness, vendor: string): string | null {
  const canRun = (id: string) => readiness?.some((row) => row.vendor === id && isReady(row));
  return coordinatorPreference().find((id) => id !== vendor && canRun(id)) ?? null;
}

export function orchestratorReadinessError({ label, detail, fixHint }: OrchestratorIssue): string {
  return `${label} is not ready for Mission chat. ${detail} ${fixHint}`;
}

/** Looks at the last report, and only when that forbids a turn asks for a new one. */
export async function verifyOrchestratorReadiness(
  vendor: string,
  read: (force: boolean) => Promise<Readiness>,
): Promise<OrchestratorIssue | null> {
  const rows = await read(false);
  const issue = orchestratorReadinessIssue(rows, vendor);
  return issue?.blocking ? orchestratorReadinessIssue((await read(true)) ?? rows, vendor) : issue;
}

function isReady({ installed, authenticated }: VendorReadiness): boolean {
  return installed && authenticated === true;
}
