import type { ZovaApiClient } from "@zova/client/api-client";
import { CONTROL_WAIT_MAX_MS } from "@zova/contracts/control/wait";

interface JobWatch {
  client: ZovaApiClient;
  jobId: string;
  ask<Answer>(call: () => Promise<Answer>): Promise<Answer>;
  /** The job has to end: somebody stopped it, or it isn't this runner's any more. */
  onStop(): void;
  onIntents(): Promise<void>;
  isOver(): boolean;
}

/** Follows what is wanted of a running job until it is over. */
export async function watchJob({ client, jobId, ask, onStop, onIntents, isOver }: JobWatch): Promise<void> {
  for (let cursor: string | undefined; !isOver(); ) {
    const query = { jobIds: jobId, waitMs: CONTROL_WAIT_MAX_MS, ...(cursor !== undefined && { cursor }) };
    const seen = await ask(() => client.waitForControl(query));
    cursor = seen.cursor;
    if (isOver()) return;
    const [job] = seen.jobs;
    if (job?.status !== "running" || job.interruptRequested) return onStop();
    if (job.steerPending + job.controlPending > 0) await onIntents();
  }
}
