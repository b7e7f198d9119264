import { ApprovalGrant, ApprovalGrantDuration } from "@zova/contracts/approvals/approval-grant";
import { ApprovalReceipt } from "@zova/contracts/approvals/approval-receipt";
import { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { z } from "zod";
import { waitMs } from "./forms.ts";
import { operation } from "./operation.ts";

const approvals = z.strictObject({ approvals: z.array(ApprovalRecord) });
const activeOnly = z.boolean().default(false);

export const approvalOperations = {
  /** The pending ones, oldest first, then the 40 newest decisions. */
  listPendingApprovals: operation({
    method: "GET",
    path: "/api/approvals/inbox",
    access: "operator",
    args: [],
    pick: "approvals",
    input: z.strictObject({}),
    answer: approvals,
  }),
  /** Every pending one and the 1000 newest decisions. */
  listApprovals: operation({
    method: "GET",
    path: "/api/approvals",
    access: "operator",
    args: [],
    pick: "approvals",
    input: z.strictObject({ status: ApprovalRecord.shape.status.optional() }),
    answer: approvals,
  }),
  getApproval: operation({
    method: "GET",
    path: "/api/approvals/:approvalId",
    access: "either",
    needs: "job",
    args: ["approvalId"],
    pick: "approval",
    input: z.strictObject({
      approvalId: z.string(),
      /** Wait this long for the decision. */
      waitMs,
    }),
    answer: z.strictObject({ approval: ApprovalRecord }),
  }),
  /**
   * A merge of a job's finished work, or a gate after which the operator goes on with the chat himself.
   * While one waits, the same request is answered with it.
   */
  requestApproval: operation({
    method: "POST",
    path: "/api/approvals",
    access: "either",
    args: [],
    pick: "approval",
    bodyLimit: 16 * 1024,
    input: z.strictObject({
      kind: ApprovalRecord.shape.kind.extract(["merge", "gate"]),
      taskId: z.string(),
      jobId: z.string(),
      /** The vendor whose job did the work. */
      requestedBy: z.string(),
      reason: z.string().trim().min(1).max(300),
      evidence: z.record(z.string(), z.unknown()).optional(),
    }),
    answer: z.strictObject({ approval: ApprovalRecord }),
  }),
  /** What an approval stands for is carried out together with the decision, or neither happens. */
  resolveApproval: operation({
    method: "PATCH",
    path: "/api/approvals/:approvalId",
    access: "operator",
    args: [],
    timeoutMs: 120_000,
    input: z
      .strictObject({
        approvalId: z.string(),
        status: z.enum(["approved", "rejected"]),
        surface: z.string().min(1).max(100),
        decisionNotes: z.string().trim().min(1).max(2000).optional(),
        /** Exactly the same action of the same job passes without a question for this long … */
        receiptTtlMs: z.int().min(1).max(900_000).optional(),
        /** … or of every job in the same chat. */
        grantDuration: ApprovalGrantDuration.optional(),
      })
      .refine(
        ({ receiptTtlMs, grantDuration }) => receiptTtlMs === undefined || grantDuration === undefined,
        "An approval is remembered in one way, not in two.",
      ),
    answer: ApprovalRecord.extend({
      /** It was approved, but can't be remembered. */
      receiptSkipped: z.literal(true).optional(),
      receiptSkippedReason: z.string().optional(),
      grant: ApprovalGrant.optional(),
    }),
  }),
  listReceipts: operation({
    method: "GET",
    path: "/api/receipts",
    access: "operator",
    args: [],
    pick: "receipts",
    input: z.strictObject({ activeOnly }),
    answer: z.strictObject({ receipts: z.array(ApprovalReceipt) }),
  }),
  /** Newest first, at most 200. */
  listApprovalGrants: operation({
    method: "GET",
    path: "/api/approval-grants",
    access: "operator",
    args: [],
    pick: "grants",
    input: z.strictObject({ activeOnly }),
    answer: z.strictObject({ grants: z.array(ApprovalGrant) }),
  }),
  revokeApprovalGrant: operation({
    method: "DELETE",
    path: "/api/approval-grants/:grantId",
    access: "operator",
    args: ["grantId"],
    pick: "grant",
    input: z.strictObject({ grantId: z.string() }),
    answer: z.strictObject({ grant: ApprovalGrant }),
  }),
};
