import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { AgentOutcome, AgentSession, StartAgentSession } from "@zova/adapters/agent-session";
import type { ZovaApiClient } from "@zova/client";
import type { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import type { JobReport } from "@zova/contracts/jobs/job-report";
import { preLaunchInterrupts } from "@zova/contracts/jobs/terminal-outcome";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { askPermission } from "./ask-permission.ts";
import { watchJob } from "./control.ts";
import { followUpPrompt } from "./follow-up-prompt.ts";
import { createJournal } from "./job-journal.ts";
import { jobProfile } from "./job-profile.ts";
import { seatAgent } from "./job-seat.ts";
import { createSteering, type FollowUp } from "./steering.ts";
import { untilAnswered } from "./until-answered.ts";

const RESULT_MAX = 65_536;

/** What all jobs of a runner share. */
export interface JobHost {
  client: ZovaApiClient;
  apiBase: string;
  /** The runner's; an agent gets only what it needs of it. */
  env: NodeJS.ProcessEnv;
  startSession: StartAgentSession;
  dataDir: string;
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
  const report = await runAgent(assignment, host, { journal, ask, stopping }).catch(failureOf);
  await journal.end();
  try {
    await ask(() => client.finishDispatchJob(job.id, { ...report, result: clean(report.result) }));
  } catch (error) {
    output(`job ${shortId} ended, but the brain didn't take the report: ${messageOf(error)}`);
  }
  output(`■ job ${shortId} → ${report.status}`);
}

interface JobTools {
  journal: ReturnType<typeof createJournal>;
  ask<Answer>(call: () => Promise<Answer>): Promise<Answer>;
  stopping: AbortController;
}

async function runAgent(assignment: JobAssignment, host: JobHost, tools: JobTools): Promise<JobReport> {
  const { job } = assignment;
  const { client } = host;
  const { journal, ask, stopping } = tools;
  const cwd = job.workspacePath;
  if (!cwd) throw new Error("The job has no folder to work in.");
  const runDir = join(runsDirOf(host), job.id);
  mkdirSync(runDir, { recursive: true, mode: 0o700 });

  // Told before it is done: a job whose agent may have begun is never run again by itself.
  const { interruptRequested, deadlineAt } = await ask(() =>
    client.reportJobProgress(job.id, { executionPath: cwd, launched: true }),
  );
  if (interruptRequested || stopping.signal.aborted) {
    if (Date.parse(deadlineAt) <= Date.now()) return interrupted(preLaunchInterrupts.deadline);
    return interrupted(interruptRequested ? "Stopped before the agent started." : preLaunchInterrupts.beforeLaunch);
  }

  const profile = jobProfile(assignment, seatAgent(assignment, runDir, host));
  let sessionId = assignment.resumeSessionId ?? undefined;
  const run = (followUp?: FollowUp): AgentSession =>
    host.startSession(
      {
        vendor: VendorId.parse(job.vendor),
        cwd,
        runDir,
        prompt: followUp ? followUpPrompt(job.brief, followUp, sessionId !== undefined) : job.brief,
        profile,
        ...(job.effort && { effort: job.effort }),
        coordinator: job.capabilityMode === "orchestrator",
        ...(sessionId && { resumeSessionId: sessionId }),
        env: host.env,
      },
      {
        onRecord(record) {
          if (record.kind === "session") sessionId = record.sessionId;
          return journal.note(record);
        },
        onPermission: (request, signal) => askPermission({ client, jobId: job.id, ask, request, signal }),
      },
    );

  const steering = createSteering({
    run,
    stopped: stopping.signal,
    readIntents: async () => (await ask(() => client.listControlIntents(job.id))).intents,
    acknowledge: (intent, ack) => ask(() => client.ackControlIntent(job.id, intent.id, ack)),
  });
  let isOver = false;
  void watchJob({
    client,
    jobId: job.id,
    ask,
    onStop: () => stopping.abort(),
    onIntents: steering.takeIntents,
    isOver: () => isOver,
  }).catch(() => stopping.abort());
  try {
    return reportOf(await steering.runToEnd());
  } finally {
    isOver = true;
    rmSync(runDir, { recursive: true, force: true });
  }
}

function reportOf({ status, exitCode, text, quota }: AgentOutcome): JobReport {
  const limit = quota && { quota };
  return { status, exitCode, result: text.slice(-RESULT_MAX), failureClass: limit ? "quota" : null, ...limit };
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
