import type { approvalOperations } from "@zova/client/operations/approvals";
import type { Handlers } from "../http/call.ts";
import { listInbox, listReceipts } from "./approvals.ts";

export const approvalHandlers: Handlers<keyof typeof approvalOperations> = {
  listPendingApprovals: ({ store }) => ({ approvals: listInbox(store) }),
  listReceipts: ({ store, input }) => ({ receipts: listReceipts(store, input.activeOnly) }),
};
