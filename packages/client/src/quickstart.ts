/*
 * Starts a first, read-only task and puts its failure into words. One function picks an agent from
 * the readiness rows, another creates the task and dispatches the brief to the agent it is given,
 * and a third sorts an error into sign-in, limit or anything else. Refusals that concern the agent
 * come back as a value, while other errors are thrown.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { isVendorId, type VendorId } from "@zova/contracts/vendors/vendor-id";
import {
  coordinatorPreference,
  fleetVendorIds,
  vendorLabel,
  vendorRoleCeiling,
} from "@zova/contracts/vendors/vendor-sets";
import type { ZovaApiClient } from "./api-client.ts";
import { ZovaApiHttpError } from "./api-error.ts";

/** Scouts only read. */
const ROLE = "scout";

const BRIEF = `GOAL: Get to know this project

Read the most telling files of this folder: its readme, its manifest, its main program. Change nothing.
Then answer in at most five sentences: what the project does, how it is built and tested, and one thing worth doing next.`;

/** The brain's words for "this agent can't take the job now". */
const VENDOR_REFUSALS = ["role.ceiling", "fleet.no_seat", "dispatch.quota_exhausted"];

/** The agent for the first task: the best of those that are ready. */
export function pickQuickstartVendor(readiness: readonly VendorReadiness[] | null): VendorId | null {
  // Unknown readiness (null) counts as no agent ready. A missing quota doesn't rule an agent out;
  // only "exhausted" does.
  const ready = (readiness ?? [])
    .filter(({ installed, authenticated, quota }) => installed && authenticated && quota?.state !== "exhausted")
    .map(({ vendor }) => vendor);
  // A set keeps the order of insertion and drops repeats, so preferred coordinators are tried
  // first and the rest of the fleet after them. The order of the readiness rows has no influence.
  const preferred = new Set([...coordinatorPreference(), ...fleetVendorIds()]);
  const fits = (vendor: VendorId) => ready.includes(vendor) && vendorRoleCeiling(vendor).includes(ROLE);
  return [...preferred].find(fits) ?? null;
}

type Seeding = { ok: true; job: { id: string; taskId: string }; vendor: VendorId } | { ok: false };

/** Not ok when the brain has no seat for the agent, or the agent can't work now. */
export async function seedQuickstartTask(
  client: Pick<ZovaApiClient, "createTask" | "enqueueDispatch">,
  { chatId, workspacePath, vendor }: { chatId: string; workspacePath: string; vendor: VendorId },
): Promise<Seeding> {
  // Created first because the dispatch carries its id, and outside the `try`, so a failure here is
  // always thrown.
  const task = await client.createTask({ title: "First task", chatId, createdBy: "quickstart" });
  try {
    const wish = { chatId, taskId: task.id, workspacePath, vendor, role: ROLE, brief: BRIEF } as const;
    const { id } = await client.enqueueDispatch({ ...wish, dispatchedBy: "quickstart" });
    return { ok: true, job: { id, taskId: task.id }, vendor };
  } catch (error) {
    // An error without a code matches no refusal and is thrown on.
    if (error instanceof ZovaApiHttpError && VENDOR_REFUSALS.includes(error.code ?? "")) return { ok: false };
    throw error;
  }
}

interface VendorFailure {
  title: string;
  detail: string;
  fixHint?: string;
  retryable: boolean;
}

/** What the operator reads of an agent that failed, and can do about it. */
export function classifyVendorFailure(failure: {
  vendor: string;
  readiness: readonly VendorReadiness[] | null;
  error: unknown;
}): VendorFailure {
  const { vendor, readiness, error } = failure;
  const label = isVendorId(vendor) ? vendorLabel(vendor) : vendor;
  const row = readiness?.find((one) => one.vendor === vendor);
  // Anything thrown that isn't an Error, or has an empty message, gets the fallback sentence.
  const detail = (error instanceof Error && error.message) || "It gave no reason.";
  // Tested before the limit, so a message that matches both reads as a sign-in problem. The word
  // boundaries let "401" match alone but not inside "4012".
  if (/\b(log ?in|sign ?in|logged out|unauthori[sz]ed|authentication|401)\b/i.test(detail)) {
    const fixHint = row?.fixHint ?? `Sign in to ${label} in a terminal, then try again.`;
    return { title: `${label} is not signed in`, detail, fixHint, retryable: true };
  }
  // An exhausted quota in the row is enough, whatever the message says.
  if (row?.quota?.state === "exhausted" || /\b(quota|usage limit|rate limit|429)\b/i.test(detail)) {
    const fixHint = "Wait until the limit is lifted, or connect another agent.";
    return { title: `${label} has reached its limit`, detail, fixHint, retryable: false };
  }
  return { title: `${label} did not finish the first task`, detail, retryable: true };
}
