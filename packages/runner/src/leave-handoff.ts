import type { AgentOutcome } from "@zova/adapters/agent-session";
import { goalOf } from "@zova/contracts/jobs/goal-of";
import { FINAL_MESSAGE_LIMIT, type HandoffPacket } from "@zova/contracts/work/handoff";
import { branchingPoint, worktreeChangedFiles } from "@zova/core/worktree-diff";
import type { JobWork } from "./job-run.ts";

const FILES_MAX = 200;
const FILES_NAMED = 10;
const PATH_MAX = 260;
const REASON_MAX = 200;

/**
 * What the next agent on the task has to know. Written from what ZOVA saw, so that it is there whatever the agent said.
 * The job counts as it ended, also when this fails.
 */
export async function leaveHandoff(work: JobWork, cwd: string, outcome: AgentOutcome): Promise<void> {
  const { assignment, host, ask } = work;
  const { job } = assignment;
  try {
    const packet = packetOf(work, outcome, await changedFiles(cwd, job.workspacePath));
    await ask(() => host.client.fileHandoff(job.id, packet, { requestId: `end-${job.id}` }));
  } catch (error) {
    host.output(`job ${job.id.slice(0, 8)} left no handoff: ${error}`);
  }
}

/** Only in a copy of its own can one tell who changed a file. */
async function changedFiles(cwd: string, original: string | null): Promise<string[]> {
  if (original === null || cwd === original) return [];
  const files = await worktreeChangedFiles(cwd, await branchingPoint(cwd, original));
  return files.filter((path) => path.length <= PATH_MAX);
}

function packetOf({ assignment: { job } }: JobWork, { status, text }: AgentOutcome, files: string[]) {
  const failed = status !== "done";
  const reason = text.trim().split("\n", 1)[0]?.slice(0, REASON_MAX) || "It gave no reason.";
  const rest = files.length - FILES_NAMED;
  const named = files.slice(0, FILES_NAMED).join(", ") + (rest > 0 ? ` and ${rest} more` : "");
  return {
    schemaVersion: 3,
    // A packet's texts have three letters at least.
    taskGoal: goalOf(job.brief).padEnd(3, "."),
    whatChanged: files.length > 0 ? `Changed: ${named}.` : "No files were changed.",
    whatFailed: failed ? reason : "Nothing that the agent told of.",
    nextLaneRequest: failed ? "Find out why it failed, then go on." : "Go on from its last message.",
    commandsRun: [],
    checksStatus: [],
    openQuestions: [],
    provenance: { lane: job.vendor, createdAt: new Date().toISOString() },
    changedFiles: files.slice(0, FILES_MAX),
    ...(text.trim() && { finalMessage: text.slice(-FINAL_MESSAGE_LIMIT) }),
    degraded: { flag: failed, reasons: failed ? [reason] : [] },
  } satisfies Partial<HandoffPacket>;
}
