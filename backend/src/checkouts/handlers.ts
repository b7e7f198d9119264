/*
 * Lets the job that the caller names get, fill and report on its checkout. Each operation first
 * passes the job id and principal to requireRunningJob, and both that check and the work on the
 * checkout run inside one store.write.
 */
import type { checkoutOperations } from "@zova/client/operations/checkouts";
import type { Handlers } from "../http/call.ts";
import { hostOf, requireRunningJob } from "../runners/held-job.ts";
import { acquireCheckout, discloseCheckout, materializeCheckout } from "./checkouts.ts";

export const checkoutHandlers: Handlers<keyof typeof checkoutOperations> = {
  acquireCheckout: ({ store, input, principal }) =>
    store.write(() => acquireCheckout(store, requireRunningJob(store, input.jobId, principal), hostOf(principal))),
  materializeCheckout: ({ store, input: { jobId, ...materialization }, principal }) =>
    store.write(() => materializeCheckout(store, requireRunningJob(store, jobId, principal), materialization)),
  // The disclosure is handed on whole, and what discloseCheckout returns becomes the answer's
  // binding.
  observeCheckoutEnd: ({ store, input: { jobId, disclosure }, principal }) => ({
    binding: store.write(() => discloseCheckout(store, requireRunningJob(store, jobId, principal), disclosure)),
  }),
};
