import { ApprovalReceipt } from "@zova/contracts/approvals/approval-receipt";
import { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { z } from "zod";
import { operation } from "./operation.ts";

export const approvalOperations = {
  /** The pending ones, oldest first, then the 40 newest decisions. */
  listPendingApprovals: operation({
    method: "GET",
    path: "/api/approvals/inbox",
    access: "operator",
    args: [],
    pick: "approvals",
    input: z.strictObject({}),
    answer: z.strictObject({ approvals: z.array(ApprovalRecord) }),
  }),
  listReceipts: operation({
    method: "GET",
    path: "/api/receipts",
    access: "operator",
    args: [],
    pick: "receipts",
    input: z.strictObject({ activeOnly: z.boolean().default(false) }),
    answer: z.strictObject({ receipts: z.array(ApprovalReceipt) }),
  }),
};
