import { classifyHandoffPacket } from "@zova/client/handoff-packet";
import type { ChatMessage, JobAssignment } from "@zova/contracts/jobs/job-assignment";
import { COORDINATOR_ROLE, WORKER_ROLE } from "./agent-roles.ts";
import { createFence, type Fence } from "./fence.ts";

interface AgentPrompt {
  /** Stands above the prompt, as the tool's system text. */
  instructions: string;
  prompt: string;
}

type Told = Pick<JobAssignment, "job" | "handoff" | "conversation">;

/**
 * What the orchestrator is told for its next turn. Its session begins anew each time, so the chat so far comes along.
 * Made where the turn runs, since forks, continuations and resumed loops begin turns as well.
 */
export function composeTurnPrompt({ job, handoff, conversation }: Told): AgentPrompt {
  const fence = createFence();
  const blocks = [...conversation.map((message) => messageBlock(message, fence)), ...handoffBlocks(handoff, fence)];
  const before =
    blocks.length > 0 ? `This was before, oldest first:\n\n${blocks.join("\n\n")}\n\nThis is your task now:\n\n` : "";
  return { instructions: COORDINATOR_ROLE, prompt: before + job.brief };
}

export function composeWorkerPrompt({ job, handoff }: Omit<Told, "conversation">): AgentPrompt {
  return { instructions: WORKER_ROLE, prompt: [job.brief, ...handoffBlocks(handoff, createFence())].join("\n\n") };
}

function messageBlock({ speaker, text }: ChatMessage, fence: Fence): string {
  return fence(speaker === "orchestrator" ? "you" : speaker, text);
}

function handoffBlocks(handoff: JobAssignment["handoff"], fence: Fence): string[] {
  if (!handoff) return [];
  const { packetTitle, packetBody, packetJson } = handoff;
  const lastWords = classifyHandoffPacket(packetJson).packet?.finalMessage ?? "";
  return [fence("handoff", `${packetTitle}\n\n${packetBody}\n\n${lastWords}`)];
}
