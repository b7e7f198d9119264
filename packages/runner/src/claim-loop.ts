import { untilAnswered } from "@zova/client/until-answered";
import { CONTROL_WAIT_MAX_MS } from "@zova/contracts/control/wait";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { type JobHost, type RunningJob, runJob } from "./job-run.ts";

/** Far more than a fleet has seats, so that the operator's message never waits for a busy crew. */
const MOST_JOBS = 64;

/** Takes queued jobs and runs them side by side until it is stopped. Rejects when it may not work for this host any more. */
export async function claimJobs(host: JobHost, running: Map<string, RunningJob>, stopped: AbortSignal): Promise<void> {
  const { client } = host;
  const ask = <Answer>(call: () => Promise<Answer>) => untilAnswered(call, stopped);
  let lookAgain = () => {};

  async function followQueue(): Promise<void> {
    for (let cursor: string | undefined; ; lookAgain()) {
      const query = { topics: "queue", waitMs: CONTROL_WAIT_MAX_MS, ...(cursor !== undefined && { cursor }) } as const;
      ({ cursor } = await ask(() => client.waitForControl(query)));
    }
  }

  async function claimJob(): Promise<boolean> {
    if (running.size >= MOST_JOBS) return false;
    const claim = { vendors: [...VendorId.options], running: [...running.keys()] };
    const assignment = await ask(() => client.claimDispatchJob(claim));
    if (!assignment) return false;
    const { id } = assignment.job;
    const job = runJob(assignment, host);
    running.set(id, job);
    void job.ended.then(() => {
      running.delete(id);
      lookAgain();
    });
    return true;
  }

  let refusal: unknown;
  followQueue().catch((error) => {
    refusal = error;
    lookAgain();
  });
  stopped.addEventListener("abort", () => lookAgain());
  while (!stopped.aborted) {
    // Made first: what happens while jobs are claimed counts as well.
    const news = new Promise<void>((resolve) => {
      lookAgain = resolve;
    });
    while (!stopped.aborted && (await claimJob().catch(unlessStopped)));
    await news;
    if (refusal) unlessStopped(refusal);
  }

  function unlessStopped(error: unknown): false {
    if (!stopped.aborted) throw error;
    return false;
  }
}
