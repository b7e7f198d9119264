/*
 * Finds the job on whose behalf a request is made. The operator and the installation's own token
 * are refused as well, since neither stands for a job.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { Principal } from "../http/authenticate.ts";
import { refuse } from "../http/refusal.ts";
import type { Store } from "../storage/store.ts";
import { getJob } from "./jobs.ts";

/** The job whose agent asks: told by its token alone. */
export function callingJob(store: Store, principal: Principal): DispatchJob {
  if (principal.kind !== "job") return refuse(403, "capability.tier", "Only the agent of a running job can do this.");
  return getJob(store, principal.jobId);
}
