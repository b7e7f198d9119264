/*
 * Connects the control operations of the API to the jobs and their intents. Interrupting, steering
 * and controlling a job go through requireControllable, which keeps agents from acting on
 * orchestrators. Budget calls go to the root job, and the others only need the job to be found.
 */
import type { controlOperations } from "@zova/client/operations/control";
import type { Handlers } from "../http/call.ts";
import { once } from "../http/once.ts";
import { refuse } from "../http/refusal.ts";
import { getBudget, raiseBudget } from "../jobs/budget.ts";
import { readConsole } from "../jobs/consoles.ts";
import { interruptJob } from "../jobs/interrupt-job.ts";
import { getJob } from "../jobs/jobs.ts";
import { revokeTokens } from "../jobs/revoke-tokens.ts";
import { controlJob, inventoryOf, requireControllable } from "./control-job.ts";

export const controlHandlers: Handlers<keyof typeof controlOperations> = {
  // The check and the interrupt share one write, so the job can't change between them.
  interruptDispatchJob: ({ store, input, principal }) => ({
    job: store.write(() => interruptJob(store, requireControllable(store, input.jobId, principal).id)),
  }),
  steerDispatchJob: (call) =>
    once(call, () => {
      const { store, input, principal } = call;
      const job = requireControllable(store, input.jobId, principal);
      // Checked here so that a steer to a job that isn't running gets its own code,
      // job.not_running, before any rule of the verbs is asked.
      if (job.status !== "running")
        refuse(409, "job.not_running", `This job is ${job.status}: only a running one listens.`);
      const { intent } = controlJob(store, job, { verb: "message", text: input.message }, principal);
      // Only inspect answers without an intent, so a message has an id here and the fallback just
      // satisfies the type.
      return { ok: true as const, intentId: intent?.id ?? "" };
    }),
  controlDispatchJob: ({ store, input, principal }) =>
    store.write(() => controlJob(store, requireControllable(store, input.jobId, principal), input.request, principal)),
  getDispatchControlInventory: ({ store, input }) => inventoryOf(store, input.jobId),
  // The time is shared by a whole tree of jobs, so asking for a worker's budget shows the pool of
  // its root.
  getDispatchBudget: ({ store, input }) => getBudget(store, getJob(store, input.jobId).rootJobId),
  raiseDispatchBudget: ({ store, input }) => {
    const { jobId, maxDescendantWallMs, maxTotalDescendants, maxChildren } = input;
    // The API's names are mapped to those of the budget. The wall time for descendants is the pool
    // they share.
    const wished = { poolMs: maxDescendantWallMs, maxDescendants: maxTotalDescendants, maxChildren };
    return store.write(() => raiseBudget(store, getJob(store, jobId).rootJobId, wished));
  },
  revokeDispatchGrants: ({ store, input }) => ({
    revoked: store.write(() => revokeTokens(store, getJob(store, input.jobId).id)),
  }),
  readJobTerminal: ({ store, input }) => readConsole(getJob(store, input.jobId), input.afterSeq, input.limit),
};
