import { setTimeout as sleep } from "node:timers/promises";
import { ZovaApiClient } from "@zova/client/api-client";
import { defaultDataDir } from "@zova/client/data-dir";
import { readJsonFile } from "@zova/client/read-json-file";
import { lockfileTokenRebase } from "@zova/client/token-rebase";
import { JobSeat } from "@zova/contracts/jobs/job-seat";
import type { Caller } from "./tool.ts";

const PAUSE_MS = 250;

/** The agent as which this program speaks. Undefined when nobody was given a seat. */
export function openSeat(env: NodeJS.ProcessEnv): Caller | undefined {
  const seat = env.ZOVA_MCP_SEAT ? readJsonFile(env.ZOVA_MCP_SEAT, JobSeat) : undefined;
  if (!seat) return undefined;
  const { apiBase, apiToken, jobId } = seat;
  const followBrain = lockfileTokenRebase({ dataDir: defaultDataDir(env), baseUrl: apiBase, tokenField: "agentToken" });
  // A job keeps its own token wherever the brain is.
  const rebase = async () => {
    const moved = await followBrain();
    return moved && { baseUrl: moved.baseUrl };
  };
  return { brain: new ZovaApiClient(apiBase, fetchPatiently, apiToken, undefined, rebase), jobId };
}

/** A brain that restarts is back in a moment. What never reached it can be sent again, until the request's time is over. */
const fetchPatiently: typeof fetch = async (address, request) => {
  for (;;) {
    try {
      return await fetch(address, request);
    } catch (error) {
      const { code } = ((error as Error).cause ?? {}) as { code?: string };
      if (code !== "ECONNREFUSED") throw error;
      await sleep(PAUSE_MS, undefined, { signal: request?.signal ?? undefined });
    }
  }
};
