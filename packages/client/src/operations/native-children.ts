/*
 * Puts two rows on one path, told apart by their method: a runner with a lease posts the facts it
 * saw for a job, and the operator reads that job's governed descendants.
 */
import {
  GovernedDescendants,
  NativeChildReport,
  NativeChildReportAnswer,
} from "@zova/contracts/delegation/native-child";
import { z } from "zod";
import { operation } from "./operation.ts";

/**
 * Both inputs must carry it, since `:jobId` in the path and the leading argument are filled from
 * this member.
 */
const jobId = z.string();

export const nativeChildOperations = {
  /** What a runner saw of helpers that an agent's own tool started. */
  reportNativeChildren: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/native-children",
    access: "agent",
    needs: "lease",
    args: ["jobId"],
    input: z.strictObject({ jobId, facts: NativeChildReport.shape.facts }),
    answer: NativeChildReportAnswer,
  }),
  getGovernedDescendants: operation({
    method: "GET",
    path: "/api/dispatch/:jobId/native-children",
    access: "operator",
    args: ["jobId"],
    input: z.strictObject({ jobId }),
    answer: GovernedDescendants,
  }),
};
