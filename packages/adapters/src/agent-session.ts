import type { StreamChunk } from "@zova/contracts/chat/stream-chunk";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { LaneProfile } from "@zova/contracts/vendors/lane-profile";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";

/** One job for an agent's tool, in words that hold for every vendor. */
export interface AgentJob {
  vendor: VendorId;
  /** The folder that the agent works in. */
  cwd: string;
  /** A private folder for what the tool needs in this run; the caller removes it after the end. */
  runDir: string;
  prompt: string;
  /** Stands above the prompt, as the tool's system text. */
  instructions?: string;
  /** Its `mcpServers` are the only ones that the agent gets. */
  profile: LaneProfile;
  effort?: string;
  /** Reads by itself, and does everything else through ZOVA's own tools. */
  coordinator?: boolean;
  /** Goes on with an earlier session of the same vendor. */
  resumeSessionId?: string;
  /** The runner's environment; the tool gets only what it needs of it. */
  env: NodeJS.ProcessEnv;
}

/** What an agent did. The kinds of a stream chunk go into the job's stream as they are. */
export type AgentRecord =
  | {
      /** "output.message" begins a new message, "output" goes on with it. */
      kind: "output.message" | "output" | "reasoning" | "activity";
      content: string;
      detail?: StreamChunk["detail"];
    }
  | { kind: "session"; sessionId: string }
  /** The model that really answers. */
  | { kind: "model"; model: string }
  /** What was used since the last such record. */
  | { kind: "usage"; usage: AgentUsage };

interface AgentUsage {
  inputTokens: number;
  outputTokens: number;
  cacheReadTokens: number;
  cacheWriteTokens: number;
  reasoningTokens: number;
  /** As the tool reckons it; some name no price. */
  costUsd?: number;
}

export interface AgentPermissionRequest {
  toolName: string;
  /** What the tool would do: a command, a file … */
  input: Record<string, unknown>;
  /** The agent's own words for it. */
  reason?: string;
}
export type AgentPermissionAnswer = { allow: true } | { allow: false; message: string };

export interface AgentOutcome {
  status: "done" | "failed" | "interrupted";
  exitCode: number;
  /** The agent's last message, or why it failed. */
  text: string;
  /** Set when the vendor refused the run for a limit. */
  quota?: VendorReadiness["quota"];
}

export interface AgentHandlers {
  /** While an answered promise is open, the tool's output isn't read further: so a fast tool can't fill the memory. */
  onRecord(record: AgentRecord): void | Promise<void>;
  /** Asked before a call that the profile doesn't allow by itself. `signal` ends the question with the run. */
  onPermission(request: AgentPermissionRequest, signal: AbortSignal): Promise<AgentPermissionAnswer>;
}

export interface AgentSession {
  pid: number | undefined;
  /**
   * Steers the agent: live where its tool can, else as a further turn of the same session.
   * Answers false when the session ended before the agent got the message.
   */
  send(message: string): Promise<boolean>;
  /** Stops the agent with every process that it started. */
  interrupt(): void;
  /** Never rejects. Settles when no process of the agent is left. */
  ended: Promise<AgentOutcome>;
}

export type StartAgentSession = (job: AgentJob, handlers: AgentHandlers) => AgentSession;
