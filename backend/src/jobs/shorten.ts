import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";

/** Some readers refuse a list of more than 1 MiB. */
const MOST_BYTES = 900_000;
const SHORT_LENGTH = 200;

/** Keeps the texts of the first jobs and cuts those of the others when all together are too long. */
export function shortenWithin(jobs: readonly DispatchJob[]): DispatchJob[] {
  let bytes = 0;
  return jobs.map((job) => {
    bytes += Buffer.byteLength(JSON.stringify(job));
    if (bytes <= MOST_BYTES) return job;
    return { ...job, brief: job.brief.slice(0, SHORT_LENGTH), result: job.result?.slice(0, SHORT_LENGTH) ?? null };
  });
}
