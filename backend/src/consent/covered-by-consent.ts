import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { ActionClass } from "../approvals/tool-action.ts";
import type { Store } from "../storage/store.ts";
import { getConsentAll } from "./consent-all.ts";
import { isConsentGiven } from "./standing-consents.ts";

/** The operator's consent covers what other agents' helpers do on this machine; never the network, never unknown tools. */
export function isCoveredByConsent(store: Store, job: DispatchJob, action: ActionClass): boolean {
  if (job.parentJobId === null || action === "network" || action === "other") return false;
  return getConsentAll(store).enabled || isConsentGiven(store, job.vendor);
}
