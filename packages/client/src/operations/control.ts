/*
 * Describes the requests that act on one dispatched job or look into it: interrupt, steer,
 * control, budget, grants and terminal. Each route carries the job's id, and each input is built
 * on the same strict base. Reading is open to either side, while acting needs more: a coordinator,
 * a direct caller, or the operator alone for revoking grants.
 */
import { AgentControlAnswer, AgentControlInventory, AgentControlRequest } from "@zova/contracts/control/agent-control";
import {
  DELEGATION_MAX_CHILDREN_PER_PARENT,
  DELEGATION_MAX_DESCENDANT_WALL_MS,
  DELEGATION_MAX_TOTAL_DESCENDANTS,
} from "@zova/contracts/delegation/limits";
import { DispatchBudget } from "@zova/contracts/jobs/dispatch-budget";
import { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { JobConsole } from "@zova/contracts/jobs/job-console";
import { z } from "zod";
import { requestId } from "./forms.ts";
import { operation } from "./operation.ts";

const jobId = z.string();
/**
 * Strict, also where it is extended below: a member that the schema doesn't name is refused rather
 * than dropped, so a new one must be added here or in the operation first. Extending makes a new
 * schema and leaves this one as it is. A steering message is trimmed before it is measured, so one
 * of blanks alone fails. Raising a budget must name the wall time, even when only the number of
 * children is to change. A terminal is read from `afterSeq` 0 with at most 300 entries unless the
 * caller says otherwise; 301 is refused, not cut down.
 */
const onJob = z.strictObject({ jobId });

/** How the operator and the orchestrator act on a job that was dispatched. Agents reach the workers of their chat only. */
export const controlOperations = {
  interruptDispatchJob: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/interrupt",
    access: "either",
    needs: "coordinator",
    args: ["jobId"],
    pick: "job",
    input: onJob,
    answer: z.strictObject({ job: DispatchJob }),
  }),
  steerDispatchJob: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/steer",
    access: "either",
    needs: "coordinator",
    args: ["jobId", "message"],
    key: "requestId",
    input: onJob.extend({
      message: z.string().trim().min(1).max(16_000),
      requestId,
    }),
    answer: z.strictObject({ ok: z.literal(true), intentId: z.string() }),
  }),
  controlDispatchJob: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/control",
    access: "either",
    needs: "coordinator",
    args: ["jobId", "request"],
    input: onJob.extend({ request: AgentControlRequest }),
    answer: AgentControlAnswer,
  }),
  getDispatchControlInventory: operation({
    method: "GET",
    path: "/api/dispatch/:jobId/control",
    access: "either",
    args: ["jobId"],
    input: onJob,
    answer: AgentControlInventory,
  }),
  /** Of the mission that the job belongs to. */
  getDispatchBudget: operation({
    method: "GET",
    path: "/api/dispatch/:jobId/budget",
    access: "either",
    args: ["jobId"],
    input: onJob,
    answer: DispatchBudget,
  }),
  raiseDispatchBudget: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/budget",
    access: "either",
    needs: "direct",
    args: ["jobId"],
    input: onJob.extend({
      maxDescendantWallMs: z.int().min(1).max(DELEGATION_MAX_DESCENDANT_WALL_MS),
      maxTotalDescendants: z.int().min(1).max(DELEGATION_MAX_TOTAL_DESCENDANTS).optional(),
      maxChildren: z.int().min(1).max(DELEGATION_MAX_CHILDREN_PER_PARENT).optional(),
    }),
    answer: DispatchBudget,
  }),
  /** The agents of the job and of all below it work on without ZOVA's tools. */
  revokeDispatchGrants: operation({
    method: "POST",
    path: "/api/dispatch/:jobId/revoke-grants",
    access: "operator",
    args: ["jobId"],
    input: onJob,
    answer: z.strictObject({ revoked: z.int().min(0) }),
  }),
  /** What the job's terminal shows, from memory: kept for ten minutes after the job's end. */
  readJobTerminal: operation({
    method: "GET",
    path: "/api/dispatch/:jobId/terminal",
    access: "either",
    args: ["jobId"],
    input: onJob.extend({
      afterSeq: z.int().min(0).default(0),
      limit: z.int().min(1).max(300).default(300),
    }),
    answer: JobConsole,
  }),
};
