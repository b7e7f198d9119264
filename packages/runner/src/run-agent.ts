/*
 * Carries one job from its assignment to its report. A watcher runs beside the work and turns the
 * operator's wishes into steering or into an abort of the signal that the steps share. Meanwhile
 * the workspace is opened, the launch is announced to the brain, and the agent runs once or in a
 * loop with checks. Then the workspace is closed, a handoff is left unless the job was stopped,
 * and the outcome becomes the report. The announcement has to come before the agent starts, and
 * the job's private folder lasts only as long as the run.
 */
import { randomBytes } from "node:crypto";
import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { agentEnvironment } from "@zova/adapters/agent-environment";
import type { AgentOutcome } from "@zova/adapters/agent-session";
import { startAgentSession } from "@zova/adapters/start-agent-session";
import type { JobReport } from "@zova/contracts/jobs/job-report";
import { preLaunchInterrupts } from "@zova/contracts/jobs/terminal-outcome";
import { VendorId } from "@zova/contracts/vendors/vendor-id";
import { composeTurnPrompt, composeWorkerPrompt } from "@zova/orchestrator/compose-prompt";
import { askPermission } from "./ask-permission.ts";
import { requireLeave } from "./check-leave.ts";
import { followUpPrompt } from "./follow-up-prompt.ts";
import { inOwnTree, jobProfile, withOwnTools } from "./job-profile.ts";
import type { JobHost, JobWork } from "./job-run.ts";
import { seatAgent } from "./job-seat.ts";
import { leaveHandoff } from "./leave-handoff.ts";
import { runLoop } from "./run-loop.ts";
import { createSteering, type StartRun } from "./steering.ts";
import { watchJob } from "./watch-job.ts";
import { openWorkspace, type Workspace } from "./workspace.ts";

const RESULT_MAX = 65_536;

/** Has a private folder for each running job. */
export function runsDirOf({ dataDir }: Pick<JobHost, "dataDir">): string {
  return join(dataDir, "runs");
}

/** Runs a job's agent in its workspace, and follows meanwhile what is wanted of it. */
export async function runAgent(work: JobWork): Promise<JobReport> {
  const { assignment, host, ask, stopping } = work;
  const { client } = host;
  const { id } = assignment.job;
  const steering = createSteering({
    stopped: stopping.signal,
    readIntents: async () => (await ask(() => client.listControlIntents(id))).intents,
    acknowledge: (intent, ack) => ask(() => client.ackControlIntent(id, intent.id, ack)),
  });
  // The watcher asks for this through a function, so setting it at the end is what tells it that
  // the job is over.
  let isOver = false;
  const stop = () => stopping.abort();
  // Not awaited, as it runs beside the agent. If watching fails the job is stopped too, since the
  // operator's wishes would no longer reach it.
  watchJob({ client, jobId: id, ask, onStop: stop, onIntents: steering.takeIntents, isOver: () => isOver }).catch(stop);

  const runDir = join(runsDirOf(host), id);
  // Only the user who runs this may open the folder. The agent's seat is set up with it.
  mkdirSync(runDir, { recursive: true, mode: 0o700 });
  try {
    const workspace = await openWorkspace(work);
    const unlaunched = await launch(work, workspace);
    // An early return still passes through the finally block, so watcher and folder are dealt with
    // here as well.
    if (unlaunched) return interrupted(unlaunched);
    // The agent needn't wait: it asks for the graph later, if at all.
    host.refreshCodeGraph?.(workspace.cwd).catch((error) => host.output(`the code graph is behind: ${error}`));
    const outcome = await workToEnd(work, workspace, steering.runToEnd, runDir);
    // Neither part can turn a finished job into a failed one: a failing close is caught here, and
    // leaveHandoff catches its own errors. For a stopped job the second entry is just false, which
    // Promise.all accepts.
    await Promise.all([
      // Whatever the agent did to its tree, its work counts as it ended.
      workspace.close().catch((error) => host.output(`job ${id.slice(0, 8)}: its tree can't be read: ${error}`)),
      !stopping.signal.aborted && leaveHandoff(work, workspace.cwd, outcome),
    ]);
    return reportOf(outcome, stopping.signal.reason);
  } finally {
    isOver = true;
    rmSync(runDir, { recursive: true, force: true });
  }
}

/** Told before it is done: a job whose agent may have begun is never run again by itself. Answers why it may not begin. */
async function launch({ assignment, host, ask, stopping }: JobWork, { cwd }: Workspace): Promise<string | undefined> {
  const { id } = assignment.job;
  // Under this name the job's terminal is shown.
  const ptySessionId = `pty:job:${id}:${randomBytes(8).toString("hex")}`;
  const progress = { executionPath: cwd, ptySessionId, launched: true } as const;
  const { interruptRequested, deadlineAt } = await ask(() => host.client.reportJobProgress(id, progress));
  // A stop can be known to the brain or only to this process, so either one is enough to hold the
  // agent back.
  if (!interruptRequested && !stopping.signal.aborted) return undefined;
  // Here the deadline only chooses the words. It comes first, so a job stopped after its time is
  // said to have run out of it, also when an interrupt was requested.
  if (Date.parse(deadlineAt) <= Date.now()) return preLaunchInterrupts.deadline;
  return interruptRequested ? "Stopped before the agent started." : preLaunchInterrupts.beforeLaunch;
}

/**
 * Prepares what stays the same for all runs of the agent, then starts it once, or again and again
 * when the job has a loop.
 */
async function workToEnd(
  { assignment, host, journal, ask, stopping }: JobWork,
  { cwd, isOwnTree }: Workspace,
  runToEnd: ReturnType<typeof createSteering>["runToEnd"],
  runDir: string,
): Promise<AgentOutcome> {
  const { job, loop, harness } = assignment;
  const { client, env } = host;
  // Throws for a vendor it doesn't know, before anything is started.
  const vendor = VendorId.parse(job.vendor);
  const coordinator = job.capabilityMode === "orchestrator";
  const { instructions, prompt } = coordinator ? composeTurnPrompt(assignment) : composeWorkerPrompt(assignment);
  const wanted = jobProfile(assignment);
  const profile = withOwnTools(isOwnTree ? inOwnTree(wanted) : wanted, seatAgent(assignment, runDir, host));
  const effort = job.effort ?? undefined;
  // Changes while the job runs: it begins with the session of the assignment, if there is one, and
  // then follows what the agent reports.
  let resumeSessionId = assignment.resumeSessionId ?? undefined;

  const run: StartRun = (followUp) =>
    startAgentSession(
      {
        ...{ vendor, cwd, runDir, instructions, profile, coordinator, env, effort, resumeSessionId },
        prompt: followUp ? followUpPrompt(prompt, followUp, resumeSessionId !== undefined) : prompt,
      },
      {
        onRecord(record) {
          // A later run of the same job picks this up, so a follow-up goes on in the session that
          // the agent had last.
          if (record.kind === "session") resumeSessionId = record.sessionId;
          return journal.note(record);
        },
        onPermission: (request, signal) => askPermission({ client, jobId: job.id, ask, request, signal }),
      },
    );
  if (!loop) return runToEnd(run);
  const { checks = [] } = loop;
  // Asked before the agent begins, so that no work is done for checks that may not run. It covers
  // the loop's own checks, while those of the harness are put before them in the list below.
  await requireLeave(checks, { client, jobId: job.id, ask, signal: stopping.signal });
  return runLoop({
    checks: [...(harness?.checks ?? []), ...checks],
    cwd,
    env: agentEnvironment(vendor, env),
    work: (followUp) => runToEnd(run, followUp),
    record: (iteration) => ask(() => client.recordLoopIteration(job.id, iteration)),
    onRecord: journal.note,
    stopped: stopping.signal,
  });
}

/**
 * Keeps the end of a long text and fits the reason in front of it. With the reason "Too late." and
 * its line break, 10 characters, the text is cut by slice(-65526), so both together have 65536 at
 * most. A stop by the watcher carries no string as its reason, so nothing is put in front then.
 */
function reportOf({ status, exitCode, text, quota }: AgentOutcome, stopReason: unknown): JobReport {
  const reason = status === "interrupted" && typeof stopReason === "string" ? `${stopReason}\n` : "";
  return {
    status,
    exitCode,
    result: reason + text.slice(reason.length - RESULT_MAX),
    failureClass: quota ? "quota" : null,
  };
}

/**
 * There is no exit code, as no agent was started.
 */
function interrupted(result: string): JobReport {
  return { status: "interrupted", exitCode: null, result, failureClass: null };
}
