import { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { z } from "zod";
import { requestId, waitMs } from "./forms.ts";
import { operation } from "./operation.ts";

const jobId = z.string();
const Allowed = z.strictObject({ allowed: z.literal(true) });

/** How a runner asks whether an agent may make a tool call that its profile doesn't allow by itself. */
export const permissionOperations = {
  requestPermission: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/permissions",
    access: "agent",
    needs: "lease",
    args: ["jobId"],
    key: "requestId",
    input: z.strictObject({
      jobId,
      toolName: z.string().min(1).max(160),
      /** The call's arguments, whole: the approval holds for exactly these. */
      input: z.record(z.string(), z.unknown()),
      /** The agent's own words for it. */
      reason: z.string().optional(),
      requestId,
    }),
    answer: z.discriminatedUnion("allowed", [
      Allowed,
      z.strictObject({ allowed: z.literal(false), approval: ApprovalRecord }),
    ]),
  }),
  /** Takes the operator's permission, once. Refused with "permission.<reason>" when there is none to be had any more. */
  consumePermission: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/permissions/:approvalId/consume",
    access: "agent",
    needs: "lease",
    args: ["jobId", "approvalId"],
    key: "requestId",
    input: z.strictObject({
      jobId,
      approvalId: z.string(),
      /** The approval's own, which only the one who asked got. */
      requestNonce: z.string(),
      /** Wait this long for the decision. */
      waitMs,
      requestId,
    }),
    answer: z.discriminatedUnion("allowed", [
      Allowed,
      z.strictObject({ allowed: z.literal(false), pending: z.literal(true) }),
    ]),
  }),
};
