import type { ZovaApiClient } from "@zova/client/api-client";
import type { Shell, ShellWindow } from "@zova/shell/shell";
import type { ApprovalsMonitor, ApprovalsState, createApprovalNotifier } from "../lib/approvals-monitor.ts";
import type { BrainSupervisor } from "../lib/brain.ts";
import type { createBrainCoordMoves } from "../lib/brain-coords.ts";
import type { BrainRevision } from "../lib/brain-revision.ts";
import type { ChatTurns } from "../lib/chat-turns.ts";
import type { DebugMode } from "../lib/debug-mode.ts";
import type { DeskAppearance } from "../lib/desk-appearance.ts";
import type { GitHubGate } from "../lib/github-gate.ts";
import type { GraphWarmingView } from "../lib/graph-warming.ts";
import type { JobTerminalMonitor } from "../lib/job-terminal-monitor.ts";
import type { RecordEvent } from "../lib/observatory.ts";
import type { OsAttentionInput } from "../lib/os-attention.ts";
import type { ReadinessCache } from "../lib/readiness-cache.ts";
import type { RendererChatOwnership } from "../lib/renderer-chat-scope.ts";
import type { RequestHandlers } from "../lib/request-handlers.ts";
import type { RunnerSupervisor } from "../lib/runner-supervisor.ts";
import type { ScheduleExecutor } from "../lib/schedule-executor.ts";
import type { ChatSelection } from "../lib/selected-chat-fence.ts";
import type { SettingsStore } from "../lib/settings-store.ts";
import type { StandingConsent } from "../lib/standing-consent.ts";
import type { BrainNews } from "./brain-news.ts";
import type { BrainAnswers } from "./read-brain.ts";

/**
 * The running desktop. Everything reads it at the moment of use and never keeps a copy: the client, the settings and
 * the selection change under every wait.
 */
export interface Desktop {
  readonly dataDir: string;
  readonly appVersion: string;
  readonly shell: Shell;
  readonly settings: SettingsStore;
  readonly debug: DebugMode;
  readonly recordEvent: RecordEvent;
  readonly gate: GitHubGate;
  readonly appearance: DeskAppearance;
  readonly requests: RequestHandlers;
  readonly attention: (input: OsAttentionInput) => void;

  client: ZovaApiClient;
  /** Makes the client anew, for where the brain is by the settings. */
  reconnect(): void;
  readonly coordMoves: ReturnType<typeof createBrainCoordMoves>;
  readonly consent: StandingConsent;
  readonly readiness: ReadinessCache<FleetReadinessReport>;
  brain?: BrainSupervisor;
  brainNews: BrainNews;
  readonly revision: BrainRevision;
  /** What the brain says now. Windows ask all the time, but mostly nothing happened. */
  brainAnswers(chatId: string | null): Promise<BrainAnswers>;
  /** Only while there is something to see. */
  graphWarming?: GraphWarmingView;

  runner?: RunnerSupervisor;
  /** Starts and restarts so far: only the newest one counts. */
  runnerCommands: number;
  /** A change that the runner takes over once no job is in flight. */
  runnerRestartPending: boolean;
  /** As the last look at the brain found it. */
  jobsInFlight: number;

  approvals: ApprovalsState;
  approvalsMonitor?: ApprovalsMonitor;
  readonly approvalNotifier: ReturnType<typeof createApprovalNotifier>;

  readonly turns: ChatTurns;
  jobMonitor?: JobTerminalMonitor;
  readonly schedules: ScheduleExecutor;

  selection: ChatSelection;
  readonly ownedChats: RendererChatOwnership;

  mainWindow?: ShellWindow;
  openingMainWindow?: Promise<ShellWindow>;

  /** The brain was started and everything that follows it runs. */
  bootComplete: boolean;
  quitting: boolean;
  quit(options?: { stopRuntime: boolean }): void;
}

export type FleetReadinessReport = Awaited<ReturnType<ZovaApiClient["getFleetReadinessReport"]>>;
