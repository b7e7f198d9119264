/*
 * Types alone, for the snapshot that the windows draw from. `online` tells its two halves apart:
 * once a reader has checked it, the compiler knows whether `lastError` holds a text and whether
 * `fleet` can be null. What both halves carry stands in CommonState, and the smaller types below
 * describe its members.
 */
import type { CapabilityPreflight } from "@zova/client/capability-preflight";
import type { ApprovalReceipt } from "@zova/contracts/approvals/approval-receipt";
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { Chat } from "@zova/contracts/chat/chat";
import type { Task } from "@zova/contracts/chat/task";
import type { LaneEvent } from "@zova/contracts/events/lane-event";
import type { Fleet } from "@zova/contracts/fleet/fleet";
import type { FleetResizerStatus } from "@zova/contracts/fleet/fleet-resizer";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import type { StoredQuestion } from "@zova/contracts/questions/question-record";
import type { Schedule } from "@zova/contracts/schedules/schedule";
import type { LoopRun } from "@zova/contracts/workflow/loop-run";
import type { WorkflowRun } from "@zova/contracts/workflow/workflow-run";
import type { CrewConfig } from "./crew-config.ts";
import type { DesktopPreset } from "./presets.ts";

/** Everything that the windows know of the desktop, built anew for each poll. */
export type DesktopState = OnlineState | OfflineState;

/**
 * Both halves must fill these, so a reader may use them before it has looked at `online`.
 */
interface CommonState {
  /**
   * Null when no boot is being reported; BrainBootStatus itself has no state for a finished boot.
   */
  brainBoot: BrainBootStatus | null;
  consentAll: ConsentAllStatus | null;
  memoryDegraded: boolean;
  runnerLive: boolean;
  realPty: boolean;
  runnerStatus?: RunnerStatus;
  gitnexus: GitNexusIndexStatus;
  settings: RendererSettings;
  profileHealth: ProfileHealth;
  profilePath: string;
  profileLockKind?: string;
  github: GitHubStatus;
  githubGate: GitHubGateState;
  fullAuto: boolean;
  fullAutoVendors: string[];
  fleetResizer: FleetResizerStatus | null;
  chats: Chat[];
  approvals: ApprovalRecord[];
  questions: StoredQuestion[];
  /**
   * These two flags travel beside the list, because the list alone can't show that it was cut
   * short or couldn't be had.
   */
  questionsTruncated: boolean;
  questionsUnavailable: boolean;
  tasks: Task[];
  workflowProposals: WorkflowRun[];
  workflowRuns: WorkflowRun[];
  loopRuns: LoopRun[];
  schedules: Schedule[];
  dispatchJobs: DispatchJob[];
  auditEvents: LaneEvent[];
  activeReceipts: ApprovalReceipt[];
  /**
   * Null is kept apart from an empty array: no report at all, as against a report that names no
   * vendor.
   */
  readiness: VendorReadiness[] | null;
  readinessMeta: ReadinessMeta;
  preflight: Preflight;
  appVersion: string;
}

/**
 * The literal types of `online` and `lastError` are what makes the narrowing work; widening them
 * to boolean or string would break it for each reader.
 */
export interface OnlineState extends CommonState {
  online: true;
  lastError: null;
  fleet: Fleet;
  archivedChats: Chat[];
  decidedApprovals: ApprovalRecord[];
  mergeOutcomes: Record<string, MergeOutcome>;
  questionsUnsupportedPendingCount: number | null;
  listeningPorts: ListeningPortSnapshot[];
  portPreviewEnabled: boolean;
  attentionSoundEnabled: boolean;
  telemetryEnabled: boolean;
}

/** The brain's lists are empty; a window that had them goes on with those. */
export interface OfflineState extends CommonState {
  online: false;
  lastError: string;
  /**
   * May be null here, unlike online, so code that hasn't narrowed the state must handle a missing
   * fleet.
   */
  fleet: Fleet | null;
  /**
   * Optional, so that a reader can tell a list that wasn't sent from one that is empty.
   */
  archivedChats?: Chat[];
  fullAutoCoveredApprovalIds: string[];
  fullAutoUncoveredApprovalIds: string[];
}

export interface BrainBootStatus {
  state: "booting";
  detail: string;
  elapsedMs: number;
  startedAt: string;
}

export interface ConsentAllStatus {
  enabled: boolean;
  /**
   * Null as long as there is no flip to name. The actor's surface is required, its vendor and job
   * are not.
   */
  lastFlip: { actor: { surface: string; vendor?: string; jobId?: string }; at: string } | null;
  source: string;
}

export interface RunnerStatus {
  phase: "stopped" | "starting" | "live" | "backoff" | "degraded";
  host: string;
  sandboxed: boolean;
  restartAttempt: number;
  note?: string;
  lifecycleUnknown?: boolean;
}

export interface GitNexusIndexStatus {
  status: string;
  note?: string;
  /**
   * Further members are let through as unknown, so each must be narrowed before use.
   */
  [member: string]: unknown;
}

export type ProfileHealth = "ok" | "absent" | "unreadable" | "malformed" | "locked" | "inaccessible";

/** The settings as a page may see them: a flag in place of the token. */
export interface RendererSettings {
  apiBase: string;
  apiTokenSet: boolean;
  autoUpdate: boolean;
  autoContinue: boolean;
  fullAuto: boolean;
  fullAutoVendors: string[];
  portPreviewEnabled: boolean;
  attentionSoundEnabled: boolean;
  telemetryEnabled: boolean;
  presets: DesktopPreset[];
  crew: CrewConfig;
}

export interface GitHubStatus {
  configured: boolean;
  connected: boolean;
  login?: string;
  expiresAt?: string;
}

export interface GitHubGateState {
  required: boolean;
  satisfied: boolean;
  /**
   * Either true or absent, never false.
   */
  localMode?: true;
  identityNeeded?: unknown;
}

/** How fresh the report on the vendors is. */
export interface ReadinessMeta {
  state: "probing" | "unknown" | "fresh" | "refreshing" | "stale";
  checkedAt: string | null;
  /**
   * Null is allowed apart from `checkedAt`; the type doesn't tie the two together, so check the
   * one that is read.
   */
  ageMs: number | null;
  error: string | null;
}

export interface Preflight extends CapabilityPreflight {
  /**
   * The same type as the member of CommonState, so a view that is given only the preflight can
   * still show the boot.
   */
  brainBoot: BrainBootStatus | null;
}

export interface MergeOutcome {
  status: string;
  [member: string]: unknown;
}

export interface ListeningPortSnapshot {
  port: number;
  address: string;
  pid: number;
  command?: string;
  ownerKind?: string;
  workspacePath?: string;
  chatId?: string;
  jobId?: string;
}
