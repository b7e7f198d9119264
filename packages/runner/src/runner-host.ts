import { rmSync } from "node:fs";
import { terminateLanePtyChildren } from "@zova/adapters/pty-children";
import { defaultDataDir } from "@zova/client/data-dir";
import { claimJobs } from "./claim-loop.ts";
import { followEndedWorkers } from "./follow-ended-workers.ts";
import type { JobHost, RunningJob } from "./job-run.ts";
import { runsDirOf } from "./run-agent.ts";
import type { RunnerHostOptions } from "./runner-host-options.ts";

/** Agents that were asked to end and still run then are ended the hard way. */
const AGENT_PATIENCE_MS = 4000;
/** Whoever stops a runner waits six seconds for it. */
const BRAIN_PATIENCE_MS = 5500;

/** Claims jobs and runs their agents until a SIGTERM; then ends them and tells the brain. */
export async function runRunnerHost(options: RunnerHostOptions): Promise<void> {
  const stopping = new AbortController();
  const stop = () => stopping.abort();
  process.on("SIGTERM", stop);
  try {
    await runJobs(options, stopping.signal);
  } finally {
    process.off("SIGTERM", stop);
  }
}

export async function runJobs(options: RunnerHostOptions, stopped: AbortSignal): Promise<void> {
  const { client, apiBase, leaseToken, apiToken, currentApiToken, agentTools, output, refreshCodeGraph } = options;
  const { env = process.env, running = new Map<string, RunningJob>() } = options;
  const givenUp = new AbortController();
  const host: JobHost = {
    client,
    apiBase,
    env,
    dataDir: defaultDataDir(env),
    agentTools,
    refreshCodeGraph,
    secrets: () => [leaseToken, apiToken, currentApiToken()].filter((secret) => secret !== undefined),
    output,
    givenUp: givenUp.signal,
  };
  // A runner that was killed left its jobs' files behind.
  rmSync(runsDirOf(host), { recursive: true, force: true });
  followEndedWorkers(host, stopped).catch((error) => {
    if (!stopped.aborted) output(`ended workers stay untold: ${error}`);
  });
  output(`takes jobs for ${options.host}${options.confined ? "" : "; its agents run without a sandbox"}`);
  try {
    await claimJobs(host, running, stopped);
  } finally {
    await endJobs([...running.values()], givenUp);
  }
}

async function endJobs(jobs: readonly RunningJob[], givenUp: AbortController): Promise<void> {
  for (const job of jobs) job.stop();
  const kill = setTimeout(terminateLanePtyChildren, AGENT_PATIENCE_MS);
  const giveUp = setTimeout(() => givenUp.abort(), BRAIN_PATIENCE_MS);
  await Promise.all(jobs.map((job) => job.ended));
  clearTimeout(kill);
  clearTimeout(giveUp);
}
