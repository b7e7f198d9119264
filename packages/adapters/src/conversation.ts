import type { AgentOutcome, AgentPermissionAnswer, AgentPermissionRequest, AgentRecord } from "./agent-session.ts";

/** What a tool's output tells, in the words that every vendor shares. */
export type ToolEvent =
  | AgentRecord
  /** The agent waits for leave to do it. `tool` is what the stream calls the tool. */
  | { kind: "permission"; id: string | number; tool: string; request: AgentPermissionRequest }
  /** A message reached the agent. */
  | { kind: "taken"; messageId: string }
  /** The agent ended its turn. */
  | { kind: "turn"; failure?: TurnFailure };

export interface TurnFailure {
  text: string;
  quota?: AgentOutcome["quota"];
  /** The vendor's service doesn't know the operator any more. */
  isSignedOut?: boolean;
}

/** What a conversation has at hand besides the tool's output. */
export interface ToolLink {
  /** Sends one record to the tool's input. */
  write(record: object): void;
  /** For what the tool tells in another way; settles when it may tell more. */
  emit(events: readonly ToolEvent[]): Promise<void>;
  /** What the tool was started with. */
  env: Readonly<Record<string, string>>;
}

/** One run of a vendor's tool, read and perhaps talked to. */
export interface Conversation {
  readOutput(line: string): ToolEvent[];
  /** For a tool that tells by its exit code alone how it went. */
  readExit?(exitCode: number): ToolEvent[];
  /** What the tool gets after its last word to end by itself, when it would wait for nothing. */
  endPatienceMs?: number;
  /** Absent for a tool that takes its prompt and nothing more. */
  talk?: {
    open(): void;
    send(messageId: string, text: string): void;
    answer(id: string | number, answer: AgentPermissionAnswer): void;
    interrupt(): void;
  };
}
