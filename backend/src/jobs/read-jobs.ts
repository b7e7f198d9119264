import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { isCoordinatorCapabilityMode } from "@zova/contracts/tools/tiers";
import type { Principal } from "../http/authenticate.ts";
import type { Store } from "../storage/store.ts";
import { type Wait, waitUntil } from "../storage/wait-until.ts";
import { topicOf } from "../streams/streams.ts";
import { getJob } from "./jobs.ts";

/** The job at its end, or as it is when the time is over. */
export async function waitForEnd(store: Store, jobId: string, wait: Wait): Promise<DispatchJob> {
  await waitUntil(store, topicOf({ runId: jobId }), () => getJob(store, jobId).endedAt !== null, wait);
  return getJob(store, jobId);
}

/** What an orchestrator read of its workers' ends by itself, nobody has to tell it again. */
export function noteSeenEnds(store: Store, reader: Principal, jobs: readonly DispatchJob[]): void {
  if (reader.kind !== "job" || !isCoordinatorCapabilityMode(reader.mode)) return;
  const news = jobs.filter((job) => job.parentJobId !== null && job.endedAt !== null && !job.terminalSeenByParent);
  if (news.length === 0) return;
  store.write(() => {
    for (const { id } of news) store.run("UPDATE dispatch_jobs SET terminal_seen_by_parent = 1 WHERE id = ?", [id]);
  });
}
