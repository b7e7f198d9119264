/*
 * Files the merge gate that asks the operator whether an agent's work may land, once the request
 * fits the selected chat and the job behind it. Nothing is landed here: the caller gets the gate's
 * id, marked as pending.
 */
import type { ShipRequest } from "../shared/requests.ts";
import type { DecisionDesk } from "./approval-decisions.ts";
import { requireRendererDispatchJob } from "./renderer-chat-scope.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import { holdSelection } from "./selected-chat.ts";

const REASON_MAX = 300;

/** Landing an agent's work starts with a gate that the operator decides like any other. */
export function registerShipGate({ handle }: RequestHandlers, desk: DecisionDesk): void {
  handle("shipTask", async (request) => {
    const { id } = await fileShipGate(desk, request);
    // Not awaited, so the answer doesn't wait for the poll.
    void desk.approvalsMonitor?.poll();
    return { approvalId: id, pending: true } as const;
  });
}

async function fileShipGate(desk: DecisionDesk, { taskId, jobId, kind, reason, requestedBy }: ShipRequest) {
  // Taken before the job is looked up, as the selection may change during that wait.
  const requireSameChat = holdSelection(desk);
  const { chatId } = desk.selection;
  if (!chatId) throw new Error("Select a chat before landing a dispatch's work.");
  if (kind !== "merge") throw new Error("The desktop can file only a merge gate.");
  // A reason of blanks alone trims to nothing and is refused below.
  const why = String(reason ?? "")
    .trim()
    .slice(0, REASON_MAX);
  if (!why) throw new Error("A merge gate needs a reason for the audit record.");
  const job = await requireRendererDispatchJob(desk.client, chatId, jobId);
  if (job.taskId !== taskId) throw new Error("That task does not belong to the dispatch being landed.");
  if (job.vendor !== requestedBy) throw new Error("A merge gate is attributed to the lane that produced the work.");
  // Has to stand after the last wait and right before the filing.
  requireSameChat("The selected chat changed before the gate was filed.");
  return desk.client.requestApproval({ taskId, requestedBy, kind, reason: why, jobId });
}
