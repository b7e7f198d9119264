import type { Chat } from "@zova/contracts/chat/chat";
import type { StreamChunk, ToolCallDetail } from "@zova/contracts/chat/stream-chunk";
import type { Fleet } from "@zova/contracts/fleet/fleet";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { PagePort } from "@zova/shell/shell";
import type { BridgeEventChannel, REQUESTS, RequestMethod } from "./channels.ts";
import type { CrewConfig } from "./crew-config.ts";
import type { DeskAppearanceState, DeskThemeSource } from "./desk-theme.ts";
import type { DesktopState, GitNexusIndexStatus } from "./desktop-state.ts";
import type { DesktopPreset } from "./presets.ts";
import type { UpdateStatus } from "./update-status.ts";

/**
 * What a page gives each method of the bridge, and what it gets. A method without a line here still works, untyped:
 * add its line with the feature. Methods and channels themselves stand in `channels.ts`.
 */
export interface RequestTypes {
  // settings, updates and the window itself
  getState(): DesktopState;
  pickFolder(): string | null;
  observatorySummary(): ObservatorySummary;
  saveSettings(settings: { apiBase: string; apiToken?: string }): DesktopState;
  repairSettingsProfile(choice: { telemetryEnabled: boolean }): DesktopState;
  setTelemetryEnabled(enabled: boolean): DesktopState;
  setAutoUpdate(enabled: boolean): void;
  setAutoContinue(enabled: boolean): void;
  setAttentionSoundEnabled(enabled: boolean): void;
  setPortPreviewEnabled(enabled: boolean): void;
  savePresets(presets: DesktopPreset[]): DesktopState;
  saveCrewConfig(crew: CrewConfig): DesktopState;
  checkForUpdates(): void;
  downloadUpdate(): void;
  installUpdate(options?: { force?: boolean }): void;
  setDeskTheme(theme: DeskThemeSource): DeskAppearanceState;
  getDeskAppearance(): DeskAppearanceState;
  runFirstTask(): FirstTaskResult;

  // terminals
  "terminal.close"(sessionId: string): void;
  "terminal.scrollback"(sessionId: string): unknown;

  // chats and turns
  createChat(chat: { workspacePath: string }): Chat;
  selectChat(chatId: string | null): void;
  listChats(): Chat[];
  getChat(chatId: string): Chat;
  updateChat(change: { chatId: string; title: string }): Chat;
  archiveChat(chatId: string): Chat;
  cancelChat(chatId: string): { summary: string; [member: string]: unknown };
  stopAll(): { requested: number; stopped: number; failedJobIds: string[] };
  sendMessage(turn: { chatId: string; message: string; model?: string }): TurnResult;
  continueOrchestration(turn: { chatId: string; jobId: string }): TurnResult;
  streams(query: StreamQuery): StreamChunk[];
  jobTerminal(query: { jobId: string; chatId?: string; afterSeq?: number; limit?: number }): JobTerminalRead;

  // dispatches
  getDispatchBudget(jobId: string): DispatchBudget;
  raiseDispatchBudget(jobId: string, raise: { maxDescendantWallMs: number; maxTotalDescendants?: number }): unknown;
  interruptDispatch(jobId: string): void;
  revokeDispatchGrants(request: { jobId: string }): unknown;
  steerDispatch(jobId: string, message: string): void;
  pauseAutonomyCommitment(commitment: { kind: "schedule" | "dispatch" | "workflow" | "loop"; id: string }): void;
  resumeObjectiveLoop(request: { jobId: string }): { jobId: string };

  // workspace views
  "workspaceLayout.read"(): WorkspaceLayoutRead;
  "workspaceLayout.write"(draft: WorkspaceLayoutDraft): { written: boolean };

  // crew and vendors
  refreshReadiness(): VendorReadiness[] | null;
  setFleet(counts: Record<string, number>): Fleet;
  setFleetResizerFrozen(frozen: boolean): unknown;

  // decisions
  resolveApproval(decision: ApprovalDecision): { receiptSkipped?: true; receiptSkippedReason?: string };
  answerQuestion(answer: { questionId: string; taskId: string; answer: string }): { answered: boolean };
  answerQuestionSet(answer: StructuredAnswer): StructuredAnswerResult;
  shipTask(request: ShipRequest): { approvalId: string; pending: true };
  applyWorkflowProposal(runId: string): void;
  dismissWorkflowProposal(runId: string): void;
  setFullAuto(enabled: boolean): unknown;

  // GitHub sign-in
  continueWithoutSignIn(): { ok: true };
  startGitHubDeviceFlow(): GitHubDeviceFlow;
  pollGitHubDeviceFlow(flowId: string): GitHubDeviceFlowPoll;
  disconnectGitHub(): { warnings?: string[]; [member: string]: unknown };
  openGitHubUrl(url: string): void;
}

/** What each push channel carries. */
export interface PushEvents {
  "zova:assistant": { chatId: string; text: string; mode: "delta" | "message" };
  "zova:status": { chatId: string; line: string; detail?: ToolCallDetail };
  "zova:open-approval": { approvalId: string };
  "zova:update-status": UpdateStatus;
  "zova:job-idle-terminal": { chatId: string; jobId: string };
  "zova:gitnexus": GitNexusIndexStatus;
  "zova:close-active-tab": null;
  "zova:open-command-palette": null;
  "zova:workspaceLayout-changed": null;
  "zova:appearance": DeskAppearanceState;
}

type Untyped = (...args: unknown[]) => Promise<unknown>;

type PageMethod<M extends RequestMethod> = M extends keyof RequestTypes
  ? (...args: Parameters<RequestTypes[M]>) => Promise<ReturnType<RequestTypes[M]>>
  : Untyped;

type Methods<Group extends string> = {
  readonly [M in RequestMethod as M extends `${Group}.${infer Name}` ? Name : never]: PageMethod<M>;
};

type PlainMethods = { readonly [M in RequestMethod as M extends `${string}.${string}` ? never : M]: PageMethod<M> };

/** `window.zova`. */
export interface ZovaBridge extends PlainMethods {
  readonly portfolioPins: Methods<"portfolioPins">;
  readonly workspaceLayout: Methods<"workspaceLayout">;
  readonly terminal: Methods<"terminal"> & {
    open(sessionId: string, spawn: TerminalSpawn): Promise<PagePort>;
  };
  /** Answers the function that ends the subscription. */
  on<C extends BridgeEventChannel>(channel: C, listener: (value: PushEvents[C]) => void): () => void;
  /** The window has a ground of glass. */
  readonly glassVibrancy: boolean;
}

/** `window.zovaCloud`. */
export interface ZovaCloudBridge extends Methods<"cloud"> {
  onJobEvent(listener: (event: CloudJobEvent) => void): () => void;
}

declare global {
  interface Window {
    readonly zova: ZovaBridge;
    readonly zovaCloud: ZovaCloudBridge;
  }
}

/** What a handler gets for a method: the values as the bridge sends them. */
export type SentValues<M extends RequestMethod> = (typeof REQUESTS)[M]["sends"] extends infer Sends
  ? Sends extends (...values: never[]) => infer Value
    ? [Value]
    : Sends extends string
      ? [{ [Key in Sends]: M extends keyof RequestTypes ? Parameters<RequestTypes[M]>[0] : unknown }]
      : M extends keyof RequestTypes
        ? Parameters<RequestTypes[M]>
        : UnknownValues[Sends & keyof UnknownValues]
  : never;

interface UnknownValues {
  0: [];
  1: [unknown];
  2: [unknown, unknown];
  3: [unknown, unknown, unknown];
  4: [unknown, unknown, unknown, unknown];
}

export type RequestAnswer<M extends RequestMethod> = M extends keyof RequestTypes
  ? ReturnType<RequestTypes[M]>
  : unknown;

export interface TerminalSpawn {
  /** "shell", a vendor's id, a custom agent's id, or "<vendor>:resume" for a takeover. */
  file: string;
  cwd: string;
  cols?: number;
  rows?: number;
}

export interface OpenTerminalRequest {
  sessionId: string;
  spawn: TerminalSpawn;
  /** Comes back with the port, so that a port never reaches a later open of the same session. */
  requestId: string;
}

export interface CloudJobEvent {
  subscriptionId: string;
  type: string;
  event: unknown;
}

export interface ObservatorySummary {
  launches: number;
  crashes: Record<string, number>;
  updateChecks: number;
  updatesApplied: number;
  gatePassed: number;
  gateRefused: number;
  mcpToolCalls: number;
  aiGenerations: number;
  surfaceStarts: number;
  dispatchesCompleted: number;
  refusalsRaised: number;
  funnel: { first_chat?: string; first_dispatch?: string; first_merge?: string };
  consentGrantedAt?: string;
  spoolBytes: number;
}

export type FirstTaskResult =
  | {
      ok: true;
      chatId: string;
      taskId: string;
      jobId: string;
      memoryId: string;
      vendor: string;
      workspacePath: string;
      completedAt: string;
    }
  | { ok: false; reason: "canceled" | "no-vendor-ready" }
  | { ok: false; reason: "error"; message: string; fixHint?: string; retryable: boolean };

export type TurnResult = { ok: true } | { ok: false; error: string };

export interface StreamQuery {
  taskId?: string;
  runId?: string;
  afterSeq?: number;
  limit?: number;
  /** The newest records instead of those after the cursor. */
  latest?: boolean;
}

export type JobTerminalRead =
  | {
      status: "ok";
      available: boolean;
      jobStatus: string;
      frames: { seq: number; data: string }[];
      firstSeq: number | null;
      lastSeq: number;
      dropped: number;
    }
  | { status: "unavailable"; reason: string; retryable: boolean };

export interface DispatchBudget {
  poolMs: number;
  reservedMs: number;
  consumedMs: number;
  remainingMs: number;
  children: unknown[];
  [member: string]: unknown;
}

export interface WorkspaceLayoutDraft {
  root: unknown;
  focus: number[];
}

export interface WorkspaceLayoutRead {
  layout: WorkspaceLayoutDraft | null;
  refused: string | null;
  presets: { name: string; layout: WorkspaceLayoutDraft; [member: string]: unknown }[];
}

export interface ApprovalDecision {
  approvalId: string;
  status: "approved" | "rejected";
  receiptTtlMs?: number;
  grantDuration?: string;
  manualReview?: unknown;
}

export interface StructuredAnswer {
  taskId: string;
  questionSetId: string;
  questionId: string;
  audienceRevision: unknown;
  optionId?: string;
  otherText?: string;
}

export type StructuredAnswerResult =
  | { accepted: true; set: unknown; complete: boolean }
  | { accepted: false; code: string; refresh: boolean; message: string };

export interface ShipRequest {
  taskId: string;
  jobId: string;
  kind: "merge";
  reason: string;
  requestedBy: string;
}

export interface GitHubDeviceFlow {
  flowId: string;
  userCode: string;
  verificationUri: string;
  intervalMs: number;
}

export type GitHubDeviceFlowPoll =
  | { status: "pending"; retryAfterMs: number }
  | { status: "connected"; login?: string; expiresAt?: string }
  | { status: string; message: string };
