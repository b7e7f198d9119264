import {
  CheckoutAcquireResult,
  CheckoutBinding,
  CheckoutMaterialization,
  CheckoutMaterializationResult,
  WorkspaceDisclosure,
} from "@zova/contracts/work/checkout";
import { z } from "zod";
import { operation } from "./operation.ts";

const jobId = z.string();

/** The working tree of a task, which one job after the other holds. */
export const checkoutOperations = {
  /** Asked again, it answers the same. A refusal's `detail` says what to do instead. */
  acquireCheckout: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/checkout",
    access: "agent",
    needs: "lease",
    args: ["jobId"],
    input: z.strictObject({ jobId }),
    answer: CheckoutAcquireResult,
  }),
  materializeCheckout: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/checkout/materialized",
    access: "agent",
    needs: "lease",
    args: ["jobId"],
    input: CheckoutMaterialization.extend({ jobId }),
    answer: CheckoutMaterializationResult,
  }),
  /** What the agent left in the tree. Comes before the job's end is reported. */
  observeCheckoutEnd: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/checkout/end",
    access: "agent",
    needs: "lease",
    args: ["jobId"],
    pick: "binding",
    input: z.strictObject({ jobId, disclosure: WorkspaceDisclosure }),
    answer: z.strictObject({ binding: CheckoutBinding }),
  }),
};
