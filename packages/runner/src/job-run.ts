import type { ZovaApiClient } from "@zova/client/api-client";
import { messageOf } from "@zova/client/message-of";
import { untilAnswered } from "@zova/client/until-answered";
import type { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import type { JobReport } from "@zova/contracts/jobs/job-report";
import { redact } from "@zova/core/redact";
import { createJournal } from "./job-journal.ts";
import { runAgent } from "./run-agent.ts";

/** What all jobs of a runner share. */
export interface JobHost {
  client: ZovaApiClient;
  apiBase: string;
  dataDir: string;
  /** The program that gives an agent ZOVA's own tools. */
  agentTools: string;
  /** The runner's; an agent gets only what it needs of it. */
  env: NodeJS.ProcessEnv;
  refreshCodeGraph: ((workspacePath: string) => Promise<void>) | undefined;
  /** The runner's own, which no agent may let out. */
  secrets(): string[];
  output(line: string): void;
  /** Given when nothing can wait for the brain any more. */
  givenUp: AbortSignal;
}

export interface RunningJob {
  /** Ends the agent with all that it started. */
  stop(): void;
  /** Never rejects. Settles when the agent is gone and the brain knows. */
  ended: Promise<void>;
}

/** What a job needs of its surroundings. */
export interface JobWork {
  assignment: JobAssignment;
  host: JobHost;
  journal: ReturnType<typeof createJournal>;
  ask<Answer>(call: () => Promise<Answer>): Promise<Answer>;
  stopping: AbortController;
}

/** Carries out one job, from its assignment to the report of its end. */
export function runJob(assignment: JobAssignment, host: JobHost): RunningJob {
  const stopping = new AbortController();
  return {
    stop: () => stopping.abort("ZOVA was stopped while this agent worked."),
    ended: carryOut(assignment, host, stopping),
  };
}

async function carryOut(assignment: JobAssignment, host: JobHost, stopping: AbortController): Promise<void> {
  const { job, token } = assignment;
  const { client, output } = host;
  const shortId = job.id.slice(0, 8);
  const ask = <Answer>(call: () => Promise<Answer>) => untilAnswered(call, host.givenUp);
  const clean = (text: string) => redact(text, [token, ...host.secrets()]);
  const journal = createJournal({ client, job, ask, clean, onRefused: () => stopping.abort() });

  output(`▶ ${job.vendor} · ${job.kind} · job ${job.id}`);
  const report = await runAgent({ assignment, host, journal, ask, stopping }).catch(failureOf);
  await journal.end();
  try {
    await ask(() => client.finishDispatchJob(job.id, { ...report, result: clean(report.result) }));
  } catch (error) {
    output(`job ${shortId} ended, but the brain didn't take the report: ${messageOf(error)}`);
  }
  output(`■ job ${shortId} → ${report.status}`);
}

function failureOf(error: unknown): JobReport {
  return { status: "failed", exitCode: null, result: messageOf(error), failureClass: null };
}
