import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { agentEnvironment } from "@zova/adapters/agent-environment";
import type { AgentOutcome, StartAgentSession } from "@zova/adapters/agent-session";
import type { ZovaApiClient } from "@zova/client";
import type { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import type { JobReport } from "@zova/contracts/jobs/job-report";
import { preLaunchInterrupts } from "@zova/contracts/jobs/terminal-outcome";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { askPermission } from "./ask-permission.ts";
import { watchJob } from "./control.ts";
import { followUpPrompt } from "./follow-up-prompt.ts";
import { createJournal } from "./job-journal.ts";
import { jobProfile, withOwnTools } from "./job-profile.ts";
import { seatAgent } from "./job-seat.ts";
import { runLoop } from "./run-loop.ts";
import { createSteering, type StartRun } from "./steering.ts";
import { untilAnswered } from "./until-answered.ts";
import { openWorkspace } from "./workspace.ts";

const RESULT_MAX = 65_536;

/** What all jobs of a runner share. */
export interface JobHost {
  client: ZovaApiClient;
  apiBase: string;
  dataDir: string;
  /** The runner's; an agent gets only what it needs of it. */
  env: NodeJS.ProcessEnv;
  startSession: StartAgentSession;
  /** Takes the secrets out of what an agent says. */
  clean(text: string): string;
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

/** Has a private folder for each running job. */
export function runsDirOf({ dataDir }: Pick<JobHost, "dataDir">): string {
  return join(dataDir, "runs");
}

/** Carries out one job, from its assignment to the report of its end. */
export function runJob(assignment: JobAssignment, host: JobHost): RunningJob {
  const stopping = new AbortController();
  return { stop: () => stopping.abort(), ended: carryOut(assignment, host, stopping) };
}

async function carryOut(assignment: JobAssignment, host: JobHost, stopping: AbortController): Promise<void> {
  const { job, token } = assignment;
  const { client, output } = host;
  const shortId = job.id.slice(0, 8);
  const ask = <Answer>(call: () => Promise<Answer>) => untilAnswered(call, host.givenUp);
  const clean = (text: string) => host.clean(text.replaceAll(token, "[redacted]"));
  const journal = createJournal({ client, job, ask, clean, onRefused: () => stopping.abort() });

  output(`▶ ${job.vendor} · ${job.kind} · job ${job.id}`);
  const report = await work({ assignment, host, journal, ask, stopping }).catch(failureOf);
  await journal.end();
  try {
    await ask(() => client.finishDispatchJob(job.id, { ...report, result: clean(report.result) }));
  } catch (error) {
    output(`job ${shortId} ended, but the brain didn't take the report: ${messageOf(error)}`);
  }
  output(`■ job ${shortId} → ${report.status}`);
}

interface Work {
  assignment: JobAssignment;
  host: JobHost;
  journal: ReturnType<typeof createJournal>;
  ask<Answer>(call: () => Promise<Answer>): Promise<Answer>;
  stopping: AbortController;
}

/** Follows what is wanted of the job while its agent works. */
async function work(job: Work): Promise<JobReport> {
  const { assignment, host, ask, stopping } = job;
  const { client } = host;
  const { id } = assignment.job;
  const steering = createSteering({
    stopped: stopping.signal,
    readIntents: async () => (await ask(() => client.listControlIntents(id))).intents,
    acknowledge: (intent, ack) => ask(() => client.ackControlIntent(id, intent.id, ack)),
  });
  let isOver = false;
  const stop = () => stopping.abort();
  watchJob({ client, jobId: id, ask, onStop: stop, onIntents: steering.takeIntents, isOver: () => isOver }).catch(stop);
  const runDir = join(runsDirOf(host), id);
  mkdirSync(runDir, { recursive: true, mode: 0o700 });
  try {
    return await runAgent(job, steering.runToEnd, runDir);
  } finally {
    isOver = true;
    rmSync(runDir, { recursive: true, force: true });
  }
}

type RunToEnd = ReturnType<typeof createSteering>["runToEnd"];

async function runAgent(work: Work, runToEnd: RunToEnd, runDir: string): Promise<JobReport> {
  const { assignment, host, journal, ask, stopping } = work;
  const { job, loop, harness } = assignment;
  const { client } = host;
  const isCoordinator = job.capabilityMode === "orchestrator";
  const profile = jobProfile(assignment);
  const workspace = await openWorkspace({
    client,
    job,
    writes: !isCoordinator && profile.sandbox !== "read-only",
    ask,
    onStage: (progress) => journal.note({ kind: "checkout.stage", content: JSON.stringify(progress) }),
  });
  const { cwd } = workspace;

  // Told before it is done: a job whose agent may have begun is never run again by itself.
  const launch = { executionPath: cwd, launched: true } as const;
  const { interruptRequested, deadlineAt } = await ask(() => client.reportJobProgress(job.id, launch));
  if (interruptRequested || stopping.signal.aborted) {
    if (Date.parse(deadlineAt) <= Date.now()) return interrupted(preLaunchInterrupts.deadline);
    return interrupted(interruptRequested ? "Stopped before the agent started." : preLaunchInterrupts.beforeLaunch);
  }

  const vendor = VendorId.parse(job.vendor);
  let sessionId = assignment.resumeSessionId ?? undefined;
  const agent = {
    vendor,
    cwd,
    runDir,
    profile: withOwnTools(profile, seatAgent(assignment, runDir, host)),
    coordinator: isCoordinator,
    env: host.env,
    ...(job.effort && { effort: job.effort }),
  };
  const run: StartRun = (followUp) =>
    host.startSession(
      {
        ...agent,
        prompt: followUp ? followUpPrompt(job.brief, followUp, sessionId !== undefined) : job.brief,
        ...(sessionId && { resumeSessionId: sessionId }),
      },
      {
        onRecord(record) {
          if (record.kind === "session") sessionId = record.sessionId;
          return journal.note(record);
        },
        onPermission: (request, signal) => askPermission({ client, jobId: job.id, ask, request, signal }),
      },
    );
  const outcome = loop
    ? await runLoop({
        checks: harness?.checks ?? [],
        cwd,
        env: agentEnvironment(vendor, host.env),
        work: (followUp) => runToEnd(run, followUp),
        record: (iteration) => ask(() => client.recordLoopIteration(job.id, iteration)),
        stopped: stopping.signal,
      })
    : await runToEnd(run);
  await workspace.close();
  return reportOf(outcome);
}

function reportOf({ status, exitCode, text, quota }: AgentOutcome): JobReport {
  return { status, exitCode, result: text.slice(-RESULT_MAX), failureClass: quota ? "quota" : null };
}

function interrupted(result: string): JobReport {
  return { status: "interrupted", exitCode: null, result, failureClass: null };
}

function failureOf(error: unknown): JobReport {
  return { status: "failed", exitCode: null, result: messageOf(error), failureClass: null };
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
