import type { AgentOutcome, AgentSession } from "@zova/adapters/agent-session";
import {
  type AgentControlAck,
  type AgentControlIntent,
  AgentControlRequest,
} from "@zova/contracts/control/agent-control";

interface SteeringOptions {
  readIntents(): Promise<AgentControlIntent[]>;
  acknowledge(intent: AgentControlIntent, ack: AgentControlAck): Promise<unknown>;
  /** Given when the job has to end. */
  stopped: AbortSignal;
}

export interface FollowUp {
  message: string;
  /** How the run before ended. */
  before: AgentOutcome;
}

/** Begins a run of the agent: the job's first one, or one that goes on after another. */
export type StartRun = (followUp?: FollowUp) => AgentSession;

const GO_ON = "Go on with your work where you stopped.";

/**
 * Runs an agent through a whole job. What it is told reaches it while it works; what comes too late for one run
 * begins the next, so that no word is lost.
 */
export function createSteering({ readIntents, acknowledge, stopped }: SteeringOptions) {
  const seen = new Set<string>();
  let late: { intent: AgentControlIntent; text: string }[] = [];
  let session: AgentSession | undefined;
  let pause: { over: Promise<void>; end(): void } | undefined;

  stopped.addEventListener("abort", () => {
    session?.interrupt();
    pause?.end();
  });

  async function carryOut(intent: AgentControlIntent): Promise<unknown> {
    const request = AgentControlRequest.parse(intent.payload);
    const applied = (detail: string) => acknowledge(intent, { state: "applied", detail });
    switch (request.verb) {
      case "message":
        if (session && (await session.send(request.text))) return applied("The agent got the message.");
        return late.push({ intent, text: request.text });
      case "soft_interrupt":
        session?.interrupt();
        return applied("The agent stopped what it did.");
      case "pause":
        pause ??= createPause();
        session?.interrupt();
        return applied("The agent pauses.");
      case "resume":
        pause?.end();
        return applied("The agent goes on.");
      case "cancel":
        // The job is being stopped; its end settles this.
        return;
      default:
        return acknowledge(intent, { state: "refused", detail: "This can't be done with an agent that runs." });
    }
  }

  /** Each is carried out once, however often it is listed. */
  async function takeIntents(): Promise<void> {
    const fresh = (await readIntents()).filter(({ id }) => !seen.has(id));
    for (const { id } of fresh) seen.add(id);
    // A message may take until the agent's turn is over; what comes after it doesn't wait.
    for (const intent of fresh) void carryOut(intent).catch(() => {});
  }

  async function runToEnd(run: StartRun, first?: FollowUp): Promise<AgentOutcome> {
    for (let followUp = first; ; ) {
      session = run(followUp);
      if (stopped.aborted) session.interrupt();
      const before = await session.ended;
      session = undefined;
      if (!stopped.aborted) await takeIntents();
      const wasPaused = pause !== undefined;
      await pause?.over;
      pause = undefined;
      if (stopped.aborted || (late.length === 0 && !wasPaused)) return before;
      followUp = { before, message: late.map(({ text }) => text).join("\n\n") || GO_ON };
      const told = late;
      late = [];
      for (const { intent } of told)
        await acknowledge(intent, { state: "applied", detail: "The agent goes on with it." });
    }
  }

  return { takeIntents, runToEnd };
}

function createPause() {
  let end = () => {};
  const over = new Promise<void>((resolve) => {
    end = resolve;
  });
  return { over, end };
}
