/*
 * Sets up a brain, one chat and one runner, and gives tests short calls for the steps of a job's
 * life. A message queues an orchestrator turn, a claim hands it to the runner with its agent's
 * token, and finishing reports its result. The calls share the runner and the set of claimed jobs,
 * so a test can hold several jobs at once.
 */
import type { ZovaApiClient } from "@zova/client/api-client";
import type { DispatchInput } from "@zova/contracts/jobs/dispatch-input";
import type { JobAssignment } from "@zova/contracts/jobs/job-assignment";
import type { JobReport } from "@zova/contracts/jobs/job-report";
import { startTestBrain, type TestBrain } from "./test-brain.ts";

export interface TestWork {
  brain: TestBrain;
  runner: ZovaApiClient;
  chatId: string;
  /** The operator's message: queues the orchestrator's next turn. */
  say(message: string, more?: Partial<DispatchInput>): Promise<{ id: string }>;
  /** The next job, as the runner gets it. */
  claim(): Promise<JobAssignment>;
  finish(jobId: string, report?: Partial<JobReport>): ReturnType<ZovaApiClient["finishDispatchJob"]>;
  /** A turn that runs, and the client of its agent. */
  startTurn(message?: string): Promise<{ turnId: string; orchestrator: ZovaApiClient }>;
}

/** A brain with a chat and a runner, where a test plays the agents. */
export async function startTestWork(time?: Parameters<typeof startTestBrain>[0]): Promise<TestWork> {
  const brain = await startTestBrain(time);
  const runner = await brain.runnerOf("desk");
  const chatId = (await brain.operator.createChat({ workspacePath: brain.workspace })).id;
  // Each claim tells the brain which jobs this runner was handed before, so a worker can be
  // claimed beside its orchestrator's turn.
  const held = new Set<string>();
  const work: TestWork = {
    brain,
    runner,
    chatId,
    // Extra fields come last and replace the defaults whole: another opening isn't merged with
    // this one.
    say: (message, more) =>
      brain.operator.enqueueDispatch({
        vendor: "claude-code",
        capabilityMode: "orchestrator",
        chatId,
        brief: `GOAL: ${message}`,
        opening: { kind: "user.message", content: `[you] ${message}` },
        ...more,
      }),
    claim: async () => {
      const running = [...held];
      const assignment = await runner.claimDispatchJob({ vendors: ["claude-code", "codex", "opencode"], running });
      // No job counts as an error, so a test stops at the claim and not later on a missing
      // assignment.
      if (!assignment) throw new Error("No job was handed out.");
      held.add(assignment.job.id);
      return assignment;
    },
    // A test names only what differs: without a report the job ends as done with exit code 0.
    finish: (jobId, report) =>
      runner.finishDispatchJob(jobId, { status: "done", exitCode: 0, result: "Done.", ...report }),
    startTurn: async (message = "hello") => {
      await work.say(message);
      // Takes whichever job is handed out next, so other queued work can get in the way. The turn
      // isn't reported as launched yet; a test does that itself.
      const { job, token } = await work.claim();
      return { turnId: job.id, orchestrator: brain.clientOf(token) };
    },
  };
  return work;
}
