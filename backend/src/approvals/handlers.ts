/*
 * Connects the approval, gate and permission operations to the functions that do the work.
 * Decisions and requests for approvals or gates run inside a store write, so a refusal partway
 * leaves no half-made change. Reads that may wait do so outside of it, woken by the announcement
 * of the approval. An agent's tool call takes two steps here: it requests permission, then
 * consumes it once the question is settled.
 */
import type { approvalOperations } from "@zova/client/operations/approvals";
import type { gateOperations } from "@zova/client/operations/gates";
import type { permissionOperations } from "@zova/client/operations/permissions";
import { permissionRequestIsActionable } from "@zova/contracts/permission/request";
import type { Handlers } from "../http/call.ts";
import { once } from "../http/once.ts";
import { requireRunningJob } from "../runners/held-job.ts";
import type { Store } from "../storage/store.ts";
import { waitUntil } from "../storage/wait-until.ts";
import { approvalTopic, getApproval, listApprovals, listInbox } from "./approvals.ts";
import { decideApproval } from "./decide-approval.ts";
import { consumePermission, requestPermission } from "./permissions.ts";
import { listGrants, listReceipts, revokeGrant } from "./remembered-approvals.ts";
import { requestApproval } from "./request-approval.ts";
import { requestBudget, requestFleet } from "./request-gate.ts";

type Operations = typeof approvalOperations & typeof gateOperations & typeof permissionOperations;

export const approvalHandlers: Handlers<keyof Operations> = {
  listPendingApprovals: ({ store }) => ({ approvals: listInbox(store) }),
  listApprovals: ({ store, input }) => ({ approvals: listApprovals(store, input.status) }),
  // The result of the wait is ignored: after the time runs out the caller simply gets the approval
  // as it stands, perhaps still pending.
  getApproval: async ({ store, input, signal }) => {
    await waitForDecision(store, input, signal);
    return { approval: getApproval(store, input.approvalId) };
  },
  requestApproval: (call) => ({ approval: call.store.write(() => requestApproval(call)) }),
  resolveApproval: ({ store, input }) => store.write(() => decideApproval(store, input)),
  listReceipts: ({ store, input }) => ({ receipts: listReceipts(store, input.activeOnly) }),
  listApprovalGrants: ({ store, input }) => ({ grants: listGrants(store, input.activeOnly) }),
  revokeApprovalGrant: ({ store, input }) => ({ grant: store.write(() => revokeGrant(store, input.grantId)) }),

  requestPermission: (call) =>
    once(call, () => {
      // The job is checked on each run, before any evidence is built or a question is filed for
      // it.
      const { store, input, principal } = call;
      return requestPermission(store, requireRunningJob(store, input.jobId, principal), input);
    }),
  consumePermission: async (call) => {
    const { store, input, principal, signal } = call;
    // Checked before the wait, so a caller that doesn't hold this job is turned away at once.
    requireRunningJob(store, input.jobId, principal);
    // Still pending is an answer, not an error: the agent can ask again with the same id and
    // nonce. Nothing is used up by it.
    if (!(await waitForDecision(store, input, signal))) return { allowed: false, pending: true };
    // Only the use goes through `once`. A settled question may still have been refused, withdrawn
    // or expired, and then `consumePermission` throws.
    return once(call, () => {
      consumePermission(store, input.jobId, input.approvalId, input.requestNonce);
      return { allowed: true };
    });
  },
  requestFleet: (call) => ({ approval: call.store.write(() => requestFleet(call)) }),
  requestBudget: (call) => ({ approval: call.store.write(() => requestBudget(call)) }),
};

/** Answers whether there is nothing left to wait for. */
function waitForDecision(
  store: Store,
  { approvalId, waitMs }: { approvalId: string; waitMs: number },
  signal: AbortSignal,
): Promise<boolean> {
  // Reads the approval again on every check and takes the store's clock, so both a decision and a
  // passed deadline end the wait. An unknown id is refused with 404 here.
  const isSettled = () => !permissionRequestIsActionable(getApproval(store, approvalId), new Date(store.now()));
  return waitUntil(store, approvalTopic(approvalId), isSettled, { waitMs, signal });
}
