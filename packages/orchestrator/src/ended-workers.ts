import type { ZovaApiClient } from "@zova/client/api-client";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { goalOf } from "@zova/contracts/jobs/goal-of";
import { ownFolderOf } from "@zova/contracts/jobs/own-folder";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import { vendorLabel } from "@zova/contracts/vendors/vendor-sets";

const REASON_LENGTH = 300;

/** A worker whose end the orchestrator doesn't know of by itself. */
export function isWatchedWorkerJob(job: DispatchJob): boolean {
  const { chatId, parentJobId, capabilityMode, terminalSeenByParent } = job;
  return (
    chatId !== null && parentJobId !== null && !isCoordinatorCapabilityMode(capabilityMode) && !terminalSeenByParent
  );
}

/** Tells of the end in the chat, and where the changes lie. What the worker said stays out: a word of it could read as a failure. */
export function jobTerminalMilestone(job: DispatchJob): string {
  const { vendor, brief, status } = job;
  const what = `${vendorLabel(vendor)}: ${goalOf(brief)}`;
  const folder = ownFolderOf(job);
  const end = status === "done" ? `[task.completed] ${what}` : `[task.blocked] ${what} (${status})`;
  return folder ? `${end}\nIts files: ${folder}` : end;
}

/**
 * Nobody knows how far the worker got, so the operator has to look before the mission goes on. The mission's first job
 * asks: while its gate is open, further workers that were cut off with this one add none.
 */
export async function fileJobTerminalGate(
  client: Pick<ZovaApiClient, "getDispatchJob" | "requestApproval">,
  { rootJobId, vendor, brief, status, result }: DispatchJob,
): Promise<void> {
  const root = await client.getDispatchJob(rootJobId);
  const reason = `${vendorLabel(vendor)} was cut off at “${goalOf(brief)}”. Look at what the crew did, then tell the orchestrator how to go on.`;
  await client.requestApproval({
    kind: "gate",
    taskId: root.taskId,
    jobId: root.id,
    requestedBy: root.vendor,
    reason: reason.slice(0, REASON_LENGTH),
    evidence: { status, result: (result ?? "").slice(-REASON_LENGTH) },
  });
}
