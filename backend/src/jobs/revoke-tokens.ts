import type { Store } from "../storage/store.ts";

/** Takes ZOVA's tools from the agents of the job and of all jobs below it. Answers how many had them. */
export function revokeTokens(store: Store, jobId: string): number {
  return store.run(
    `DELETE FROM job_tokens WHERE job_id IN (
       WITH RECURSIVE tree (id) AS (
         VALUES (@jobId) UNION SELECT job.id FROM dispatch_jobs AS job JOIN tree ON job.parent_job_id = tree.id
       ) SELECT id FROM tree)`,
    { jobId },
  );
}
