import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { Principal } from "../http/authenticate.ts";
import { refuse } from "../http/refusal.ts";
import { getJob } from "../jobs/jobs.ts";
import type { Store } from "../storage/store.ts";

export function hostOf(principal: Principal): string {
  const host = principal.kind === "install" ? principal.host : null;
  return host ?? refuse(403, "runner.fenced", "Another runner works for this host now.");
}

/**
 * The job, if this runner is the one that has it. A new lease ends all jobs of the older ones,
 * so a running job of the host is always the present runner's.
 */
export function requireHeldJob(store: Store, jobId: string, principal: Principal): DispatchJob {
  const job = getJob(store, jobId);
  const holder = store.get<{ host: string | null }>("SELECT runner_host AS host FROM dispatch_jobs WHERE id = ?", [
    jobId,
  ]);
  if (holder?.host !== hostOf(principal)) refuse(403, "job.not_held", "Another runner has this job.");
  return job;
}

export function requireRunningJob(store: Store, jobId: string, principal: Principal): DispatchJob {
  const job = requireHeldJob(store, jobId, principal);
  return job.status === "running" ? job : refuse(409, "job.ended", "This job has ended.");
}
