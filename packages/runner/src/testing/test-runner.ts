import { randomBytes } from "node:crypto";
import { lockfileTokenRebase, ZovaApiClient } from "@zova/client";
import { fetchWithLease } from "@zova/client/lease";
import { programs } from "@zova/client/testing/programs";
import { untilAnswered } from "@zova/client/until-answered";
import { runJobs } from "../runner-host.ts";

export interface RunningBrain {
  dataDir: string;
  baseUrl: string;
  agentToken: string;
  operator: ZovaApiClient;
}

interface TestRunner {
  /** What it logged. */
  log: string[];
  /** Rejects when the runner may not work any more. */
  ended: Promise<void>;
  /** Like a SIGTERM. */
  stop(): Promise<void>;
}

/** A whole runner in this process; it follows its brain over restarts. */
export async function startTestRunner(
  { operator, dataDir, baseUrl, agentToken }: RunningBrain,
  env: NodeJS.ProcessEnv,
  host = "test",
): Promise<TestRunner> {
  const lease = randomBytes(32).toString("hex");
  // Tests start side by side, and a busy brain may miss the client's short limit.
  await untilAnswered(() => operator.authorizeRunnerLease({ host, lease }));
  const rebase = lockfileTokenRebase({ dataDir, baseUrl, tokenField: "agentToken" });
  const stopping = new AbortController();
  const log: string[] = [];
  const ended = runJobs(
    {
      client: new ZovaApiClient(baseUrl, fetchWithLease(fetch, lease), agentToken, undefined, rebase),
      host,
      apiBase: baseUrl,
      apiToken: agentToken,
      currentApiToken: () => agentToken,
      leaseToken: lease,
      confined: false,
      agentTools: programs.agentTools,
      output: (line) => log.push(line),
      env,
    },
    stopping.signal,
  );
  return {
    log,
    ended,
    async stop() {
      stopping.abort();
      await ended.catch(() => {});
    },
  };
}
