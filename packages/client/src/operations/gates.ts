/*
 * Lets a coordinator file a request for other fleet counts or a bigger job budget. Both rows
 * answer the approval record, not a changed fleet or budget, and the budget row extends the direct
 * operation's input so that the two can't drift apart.
 */
import { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import { Fleet } from "@zova/contracts/fleet/fleet";
import { z } from "zod";
import { controlOperations } from "./control.ts";
import { operation } from "./operation.ts";

/**
 * Trimmed before it is measured: three spaces become an empty string and are refused.
 */
const reason = z.string().trim().min(1).max(300);
const filed = z.strictObject({ approval: ApprovalRecord });

/** What an orchestrator may want but not do. Nothing happens until the operator approves it. */
export const gateOperations = {
  requestFleet: operation({
    method: "POST",
    path: "/api/fleet/requests",
    access: "agent",
    needs: "coordinator",
    args: [],
    pick: "approval",
    input: z.strictObject({ counts: Fleet.shape.counts, reason }),
    answer: filed,
  }),
  requestBudget: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/budget/requests",
    access: "agent",
    needs: "coordinator",
    args: ["jobId"],
    pick: "approval",
    input: controlOperations.raiseDispatchBudget.input.extend({ reason }),
    answer: filed,
  }),
};
