import type { ZovaApiClient } from "@zova/client/api-client";
import type { RunningJob } from "./job-run.ts";
import type { RunnerPtySpawn } from "./runner-pty.ts";

/** What the process around the job loop gives it. */
export interface RunnerHostOptions {
  client: ZovaApiClient;
  host: string;
  apiBase: string;
  /** The agent token at the start; `currentApiToken` answers the one of now. */
  apiToken: string | undefined;
  currentApiToken: () => string | undefined;
  leaseToken: string;
  /** Whether each agent gets a sandbox of its own. */
  confined: boolean;
  /** The program that gives an agent ZOVA's own tools. */
  agentTools: string;
  output: (line: string) => void;
  /** Holds the jobs at work, by their id. */
  running?: Map<string, RunningJob>;
  /** Of which the agents get what they need; this process's own unless given. */
  env?: NodeJS.ProcessEnv;
  /** For agents that need a terminal; all of today's work on pipes. Absent when this machine can't make any. */
  ptySpawn?: RunnerPtySpawn;
  /** Brings the code graph of a workspace up to date when a job begins to work in it. */
  refreshCodeGraph?: (workspacePath: string) => Promise<void>;
}
