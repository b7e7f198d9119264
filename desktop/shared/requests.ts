/*
 * Types both ends of the bridge between a page and the desktop, without any code that runs.
 * RequestTypes and PushEvents are tables, written as if calls answered at once. The mapped types
 * below join them with the method names of `channels.ts`: the page's side gets promises, the
 * handler's side gets SentValues and RequestAnswer. As both read the same line, a changed
 * signature shows up at both ends. The remaining types describe what is sent and answered.
 */
import type { CustomAgentDefinition } from "@zova/contracts/agents/custom-agent";
import type { ApprovalGrant, ApprovalGrantDuration } from "@zova/contracts/approvals/approval-grant";
import type { Chat } from "@zova/contracts/chat/chat";
import type { StreamChunk, ToolCallDetail } from "@zova/contracts/chat/stream-chunk";
import type {
  AgentControlAnswer,
  AgentControlInventory,
  AgentControlRecovery,
  AgentControlRequest,
} from "@zova/contracts/control/agent-control";
import type { GovernedDescendants } from "@zova/contracts/delegation/native-child";
import type { Fleet } from "@zova/contracts/fleet/fleet";
import type { FleetResizerStatus } from "@zova/contracts/fleet/fleet-resizer";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { DispatchBudget } from "@zova/contracts/jobs/dispatch-budget";
import type { JobConsole } from "@zova/contracts/jobs/job-console";
import type { CoordinationSnapshot } from "@zova/contracts/peer/coordination";
import type { PeerMessage } from "@zova/contracts/peer/message";
import type { StructuredQuestionRecord } from "@zova/contracts/questions/question-record";
import type { CrewRole } from "@zova/contracts/roles/crew-role";
import type { RolePlan } from "@zova/contracts/roles/role-plan";
import type { SessionFeed, SessionRecovery } from "@zova/contracts/session/managed-session";
import type { KiroChecklist } from "@zova/contracts/vendors/kiro-checklist";
import type { VendorId } from "@zova/contracts/vendors/vendor-id";
import type { VendorModel } from "@zova/contracts/vendors/vendor-models";
import type { AttentionPortfolio } from "@zova/contracts/work/attention-portfolio";
import type { HandoffCheck } from "@zova/contracts/work/handoff";
import type { HandoffRecord } from "@zova/contracts/work/handoff-record";
import type { LiveAgentsView } from "@zova/contracts/work/live-agents";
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
  /**
   * The token goes in here but doesn't come back: the settings in the answer only say whether one
   * is set.
   */
  saveSettings(settings: { apiBase: string; apiToken?: string }): DesktopState;
  repairSettingsProfile(choice: { telemetryEnabled: boolean }): DesktopState;
  setTelemetryEnabled(enabled: boolean): DesktopState;
  setAutoUpdate(enabled: boolean): void;
  setAutoContinue(enabled: boolean): void;
  setAttentionSoundEnabled(enabled: boolean): void;
  setPortPreviewEnabled(enabled: boolean): void;
  savePresets(presets: DesktopPreset[]): DesktopState;
  /**
   * Takes the id alone; the answer holds the preset that was applied.
   */
  applyPreset(presetId: string): { preset: DesktopPreset; laneProfileVersion: number };
  saveCrewConfig(crew: CrewConfig): DesktopState;
  checkForUpdates(): void;
  downloadUpdate(): void;
  installUpdate(options?: { force?: boolean }): void;
  /**
   * The answer carries `seq`, as does the push on "zova:appearance", so a page can order the two
   * whichever arrives first.
   */
  setDeskTheme(theme: DeskThemeSource): DeskAppearanceState;
  getDeskAppearance(): DeskAppearanceState;
  runFirstTask(): FirstTaskResult;
  quitAndStop(): void;

  // terminals
  "terminal.close"(sessionId: string): void;
  "terminal.scrollback"(sessionId: string): unknown;
  "terminal.openLink"(target: TerminalLinkTarget): void;

  // chats and turns
  createChat(chat: { workspacePath: string }): Chat;
  /**
   * Null is allowed, for no chat at all.
   */
  selectChat(chatId: string | null): void;
  listChats(): Chat[];
  getChat(chatId: string): Chat;
  updateChat(change: { chatId: string; title: string }): Chat;
  archiveChat(chatId: string): Chat;
  /**
   * Stopping may outlast the call, so jobs that are still on their way down are counted apart.
   */
  cancelChat(chatId: string): { summary: string; stopped: number; stillStopping: number };
  stopAll(): { requested: number; stopped: number; failedJobIds: string[] };
  sendMessage(turn: { chatId: string; message: string; model?: string }): TurnResult;
  continueOrchestration(turn: { chatId: string; jobId: string }): TurnResult;
  streams(query: StreamQuery): StreamChunk[];
  jobTerminal(query: JobTerminalQuery): JobTerminalRead;
  managedSessionFeed(query: ManagedSessionFeedQuery): ManagedSessionFeedPage;
  managedSessionPreflight(query: ManagedSessionQuery): ManagedSessionPreflight;
  getPortfolio(query: { status: "active" | "archived" }): AttentionPortfolio;
  /**
   * The input names either a module or a symbol; null when there is nothing to offer.
   */
  autoContext(taskId: string | null): { input: { module: string } | { symbol: string }; label: string } | null;
  taskHandoffs(query: { taskId: string }): HandoffPage;
  continueOnLane(request: ContinueOnLaneRequest): ContinueOnLaneResult;
  forkMission(request: ForkMissionRequest): ForkMissionResult;

  // dispatches
  getDispatchBudget(jobId: string): DispatchBudget;
  /**
   * The time limit must be given with each raise, even when only the number of descendants is to
   * grow.
   */
  raiseDispatchBudget(
    jobId: string,
    raise: { maxDescendantWallMs: number; maxTotalDescendants?: number },
  ): DispatchBudget;
  interruptDispatch(jobId: string): void;
  revokeDispatchGrants(request: { jobId: string }): { revoked: number };
  steerDispatch(jobId: string, message: string): void;
  nativeDescendants(jobId: string): GovernedDescendants;
  agentControl(request: { jobId: string; request: AgentControlRequest }): AgentControlOutcome;
  agentControlInventory(jobId: string): AgentControlInventory;
  /**
   * The id comes with its kind, since four sorts of record can be paused by this one method.
   */
  pauseAutonomyCommitment(commitment: { kind: "schedule" | "dispatch" | "workflow" | "loop"; id: string }): void;
  resumeObjectiveLoop(request: { jobId: string }): { jobId: string };

  // workspace views
  "workspaceLayout.read"(): WorkspaceLayoutRead;
  "workspaceLayout.write"(draft: WorkspaceLayoutDraft): { written: boolean };

  // crew and vendors
  refreshReadiness(): VendorReadiness[] | null;
  kiroSetupCheck(): KiroChecklist;
  /**
   * Accepts any string as a key, so the type doesn't catch an unknown vendor.
   */
  setFleet(counts: Record<string, number>): Fleet;
  setFleetResizerFrozen(frozen: boolean): FleetResizerStatus;
  crewRoles(chatId: string): CrewRolePlan;
  assignCrewRoles(choice: { chatId: string; roles: CrewRole[]; pinned: CrewRolePin[] }): CrewRolePlan;
  coordination(chatId: string, missionId: string): CoordinationReply;
  liveAgents(chatId: string): { status: "ok"; snapshot: LiveAgentsView } | Unavailable;
  listVendorModels(vendor: string): VendorModelCatalog;
  /**
   * The vendor may be left out; the answer names the one that was meant.
   */
  resolveVendorModel(vendor?: string): ModelResolution;
  vendorModels(vendor: string, options?: { refresh?: boolean }): LaneModels;
  listCustomAgents(): CustomAgentDefinition[];

  // decisions
  resolveApproval(decision: ApprovalDecision): { receiptSkipped?: true; receiptSkippedReason?: string | undefined };
  listApprovalGrants(query?: { activeOnly?: boolean }): ApprovalGrant[];
  revokeApprovalGrant(grantId: string): ApprovalGrant;
  answerQuestion(answer: { questionId: string; taskId: string; answer: string }): { answered: boolean };
  answerQuestionSet(answer: StructuredAnswer): StructuredAnswerResult;
  /**
   * Only asks for the merge: the answer is always pending and gives the id of the approval to wait
   * for.
   */
  shipTask(request: ShipRequest): { approvalId: string; pending: true };
  applyWorkflowProposal(runId: string): void;
  dismissWorkflowProposal(runId: string): void;
  setFullAuto(enabled: boolean): void;
  setFullAutoVendors(vendors: string[]): void;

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

/**
 * Even without a line in the table a method answers with a promise; its result must be narrowed
 * before use.
 */
type Untyped = (...args: unknown[]) => Promise<unknown>;

/**
 * `getChat(chatId: string): Chat` becomes a function from a string to Promise<Chat>. The promise
 * is added here, so a line of the table must name the plain result.
 */
type PageMethod<M extends RequestMethod> = M extends keyof RequestTypes
  ? (...args: Parameters<RequestTypes[M]>) => Promise<ReturnType<RequestTypes[M]>>
  : Untyped;

/**
 * Picks the methods of one group and takes the prefix off: for "terminal", "terminal.close"
 * becomes `close`. A name of another group maps to never, which drops it. The type is still looked
 * up by the full name.
 */
type Methods<Group extends string> = {
  readonly [M in RequestMethod as M extends `${Group}.${infer Name}` ? Name : never]: PageMethod<M>;
};

/**
 * The names without a dot. A dotted method is left out here, so its group needs a member on one of
 * the bridges below, or pages won't see it.
 */
type PlainMethods = { readonly [M in RequestMethod as M extends `${string}.${string}` ? never : M]: PageMethod<M> };

/** `window.zova`. */
export interface ZovaBridge extends PlainMethods {
  readonly portfolioPins: Methods<"portfolioPins">;
  readonly workspaceLayout: Methods<"workspaceLayout">;
  /**
   * `open` is added by hand because it gives a port, not a result from the table.
   */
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
  /**
   * Answers the function that ends the subscription, like `on` of the other bridge.
   */
  onJobEvent(listener: (event: CloudJobEvent) => void): () => void;
}

/**
 * The imports make this a module, so Window can only be extended from within a global block.
 */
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

/**
 * The last case of SentValues: a method without a line in RequestTypes whose `sends` is a count
 * gets that many unknown values. A count above 4 would come out as never, so it needs a line here.
 * Where `sends` is a name, the first argument arrives wrapped in an object: "chatId" on getChat
 * would give { chatId: string }.
 */
interface UnknownValues {
  0: [];
  1: [unknown];
  2: [unknown, unknown];
  3: [unknown, unknown, unknown];
  4: [unknown, unknown, unknown, unknown];
}

/**
 * The plain result, without the promise that PageMethod puts around it.
 */
export type RequestAnswer<M extends RequestMethod> = M extends keyof RequestTypes
  ? ReturnType<RequestTypes[M]>
  : unknown;

export interface TerminalSpawn {
  /** "shell", a vendor's id, a custom agent's id, or "<vendor>:resume" for a takeover. */
  file: string;
  cwd: string;
  /**
   * Both sizes may be missing, so whoever starts the terminal needs a fallback.
   */
  cols?: number;
  rows?: number;
}

/**
 * Used for opening only; the session's id alone can't tell two opens apart.
 */
export interface OpenTerminalRequest {
  sessionId: string;
  spawn: TerminalSpawn;
  /** Comes back with the port, so that a port never reaches a later open of the same session. */
  requestId: string;
}

export interface CloudJobEvent {
  subscriptionId: string;
  type: string;
  /**
   * Left unknown, so a listener must check it, with `type` to go by.
   */
  event: unknown;
}

export interface ObservatorySummary {
  launches: number;
  /**
   * Counts by a free key; a key that never occurred may simply be missing.
   */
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
  /**
   * Each step is optional, so a missing one must be read as not recorded.
   */
  funnel: { first_chat?: string; first_dispatch?: string; first_merge?: string };
  consentGrantedAt?: string;
  spoolBytes: number;
}

/**
 * Check `ok` first, then `reason`: only "error" brings a message and says whether to try again.
 */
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

/**
 * A refused turn comes back as a value, so a page must look at `ok` and not rely on a rejected
 * promise.
 */
export type TurnResult = { ok: true } | { ok: false; error: string };

export interface StreamQuery {
  taskId?: string;
  runId?: string;
  afterSeq?: number;
  limit?: number;
  /** The newest records instead of those after the cursor. */
  latest?: boolean;
}

/** What can't be read now, and whether another try may help. */
export interface Unavailable {
  /**
   * The literal sets this apart from the "ok" member in the unions below.
   */
  status: "unavailable";
  reason: string;
  retryable?: boolean;
}

export interface JobTerminalQuery {
  jobId: string;
  /** The selected one unless named. */
  chatId?: string;
  afterSeq?: number;
  limit?: number;
}

/**
 * The intersection makes `retryable` required here, which Unavailable alone leaves open.
 */
export type JobTerminalRead = ({ status: "ok" } & JobConsole) | (Unavailable & { retryable: boolean });

export interface ManagedSessionQuery {
  jobId: string;
  sessionId?: string;
  /** The selected one unless named. */
  chatId?: string;
}

/**
 * Adds paging to the query; the session stays optional, and the answer names the one that was
 * read.
 */
export interface ManagedSessionFeedQuery extends ManagedSessionQuery {
  afterCursor?: number;
  limit?: number;
}

export interface ManagedSessionDisplay {
  /**
   * Looked up in the contract, so a verdict added there is allowed here at once.
   */
  truth: SessionRecovery["classification"]["verdict"];
  live: boolean;
  label: string;
}

/**
 * A fallback has no session to name, so `sessionId` and `display` can be read only after the
 * status is checked.
 */
export type ManagedSessionPreflight =
  | { status: "supervised"; jobId: string; sessionId: string; display: ManagedSessionDisplay }
  | { status: "fallback"; reason: string; retryable: boolean };

/**
 * A name for the nested member, used twice below.
 */
type SessionSnapshot = SessionFeed["page"]["snapshot"];

export type ManagedSessionFeedPage =
  | {
      status: "ok";
      jobId: string;
      sessionId: string;
      display: ManagedSessionDisplay;
      recovery: SessionRecovery["classification"] & Pick<SessionRecovery, "owner">;
      /**
       * The session is taken out of the snapshot and only its generation is put beside the other
       * fields, so a page doesn't get the rest of it.
       */
      snapshot: Omit<SessionSnapshot, "session"> & Pick<SessionSnapshot["session"], "generation">;
      /**
       * Each record is reduced to a line of text with a key and its place in the feed.
       */
      records: { kind: "event"; key: string; cursor: number; text: string }[];
      /**
       * Goes into the next query as `afterCursor` as long as `hasMore` is true.
       */
      nextCursor: number;
      hasMore: boolean;
      truncated: boolean;
    }
  | (Unavailable & { retryable: boolean });

/** A refusal of the brain says what can be done instead. */
export type AgentControlOutcome =
  | { ok: true; response: AgentControlAnswer }
  | { ok: false; status: number; code: string | null; message: string; recovery: AgentControlRecovery | null };

export interface HandoffPage {
  /** Newest first. */
  items: {
    id: string;
    packetTitle: string;
    packetBody: string;
    contract: "typed" | "typed_degraded" | "packet_parse_failed" | "prose_only";
    status: HandoffRecord["status"];
    createdAt: string;
    /**
     * A lane may be unknown on either side, so a view must cope with null.
     */
    fromLane: string | null;
    toLane: string | null;
    changedFiles: string[];
    /**
     * How many files the list leaves out; without it a shortened list would look complete.
     */
    changedFilesOmitted: number;
    /**
     * Only name and outcome of each check are passed on.
     */
    checks: Pick<HandoffCheck, "name" | "outcome">[];
    degradedReasons: string[];
    diffVerified: boolean;
  }[];
  /** How many older ones there are. */
  omitted: number;
}

export interface ContinueOnLaneRequest {
  taskId: string;
  chatId?: string;
  vendor: string;
}

/**
 * The vendor is repeated in the answer beside the new job; a refusal carries only its reason.
 */
export type ContinueOnLaneResult =
  { ok: true; jobId: string; packetId: string; vendor: string } | { ok: false; reason: string };

export interface ForkMissionRequest {
  sourceJobId: string;
  brief: string;
  vendor: string;
  title?: string;
}

/**
 * A fork has a chat and a task of its own, hence the ids that the request didn't hold.
 */
export type ForkMissionResult =
  | { ok: true; chatId: string; chatTitle: string; taskId: string; jobId: string; vendor: string }
  | { ok: false; reason: string };

export interface CrewRolePin {
  role: CrewRole;
  vendor: VendorId;
  /**
   * May be absent or null, here and for the effort, so test for both.
   */
  model?: string | null;
  effort?: string | null;
}

export type CrewRolePlan =
  | {
      status: "ok";
      plan: RolePlan;
      /**
       * Tells a plan that was put in place from one that is only suggested.
       */
      planStatus: "assigned" | "proposed";
      lanes: { vendor: VendorId; displayName: string; costOrdinal: number }[];
    }
  | Unavailable;

export type CoordinationReply =
  | {
      status: "ok";
      snapshot: CoordinationSnapshot;
      messages: PeerMessage[];
      /** There are some, which couldn't be read. */
      messagesOmitted: boolean;
    }
  | Unavailable;

/** What a vendor says of the model that it runs when none is named. */
export interface ModelResolution {
  vendor: string;
  state: "reported" | "unreported";
  /**
   * Null is allowed in both states, so check the model itself and not only `state`.
   */
  model: string | null;
  /** The command that asked. */
  probe?: string;
  reason?: string;
}

export interface VendorModelCatalog {
  models: VendorModel[];
  /** "cli" when the vendor's own tool listed them. */
  source: "cli" | "registry";
}

/**
 * Differs from VendorModelCatalog in that it can be unavailable and says whether a model outside
 * the list may be entered.
 */
export type LaneModels =
  | {
      status: "ok";
      vendor: string;
      declared: boolean;
      models: { id: string; label?: string; tier: string; default?: boolean; governable?: boolean }[];
      allowCustom: boolean;
      idShape: "provider-qualified" | null;
      discovery: {
        source: "registry" | "vendor";
        listable: boolean;
        /**
         * True or absent, never false.
         */
        stale?: true;
        discoveredAt?: string;
        reason?: string;
      };
    }
  | Unavailable;

/**
 * `kind` decides which of the two members exists, so an address and a file path can't be mixed up.
 */
export type TerminalLinkTarget = { kind: "url"; url: string } | { kind: "path"; absolutePath: string };

export interface WorkspaceLayoutDraft {
  /**
   * The tree isn't typed here, so it must be checked before it is walked.
   */
  root: unknown;
  focus: number[];
}

export interface WorkspaceLayoutRead {
  layout: WorkspaceLayoutDraft | null;
  /**
   * Kept apart from `layout`, so a page can tell a layout that was turned down from one that was
   * never there.
   */
  refused: string | null;
  presets: { name: string; layout: WorkspaceLayoutDraft; [member: string]: unknown }[];
}

export interface ApprovalDecision {
  approvalId: string;
  status: "approved" | "rejected";
  /**
   * In milliseconds; optional, as is the duration of a grant.
   */
  receiptTtlMs?: number;
  grantDuration?: ApprovalGrantDuration;
  manualReview?: unknown;
}

export interface StructuredAnswer {
  taskId: string;
  questionSetId: string;
  questionId: string;
  audienceRevision: unknown;
  /**
   * A chosen option or a text of one's own; the type demands neither, so sender and receiver must
   * see to it that one is there.
   */
  optionId?: string;
  otherText?: string;
}

/**
 * A refusal says whether the page should load the questions again before another try; an accepted
 * answer brings the updated set.
 */
export type StructuredAnswerResult =
  | { accepted: true; set: StructuredQuestionRecord; complete: boolean }
  | { accepted: false; code: string; refresh: boolean; message: string };

export interface ShipRequest {
  taskId: string;
  jobId: string;
  /**
   * The only kind there is; the type refuses any other.
   */
  kind: "merge";
  reason: string;
  requestedBy: string;
}

/**
 * The person enters `userCode` at the address given, while the page asks with `flowId` how it
 * stands, waiting `intervalMs` between the calls.
 */
export interface GitHubDeviceFlow {
  flowId: string;
  userCode: string;
  verificationUri: string;
  intervalMs: number;
}

/**
 * The last member's status is any string, so comparing with "pending" or "connected" doesn't rule
 * it out for the compiler; `retryAfterMs` or `login` needs a further check, such as `in`.
 */
export type GitHubDeviceFlowPoll =
  | { status: "pending"; retryAfterMs: number }
  | { status: "connected"; login?: string; expiresAt?: string }
  | { status: string; message: string };
