/*
 * Describes in one table which requests a window can make of the main process, how a call's values
 * are packed, and which requests are served while the sign-in gate is locked. The method type and
 * the list of methods come from the table's keys, so a new row reaches both by itself. A method
 * leads to its row through `requestRow`, and `channelOf` takes the channel from that row or
 * derives it from the method's name. The constants at the end name channels outside the table, for
 * the terminal's port and for events. Nothing here sends a message itself.
 */
import { requireDeskTheme } from "./desk-theme.ts";

/**
 * Every request that a window can make, by its method on the bridge: "stopAll" is `zova.stopAll`,
 * "terminal.close" is `zova.terminal.close`, "cloud.addCell" is `zovaCloud.addCell`.
 * The bridge's methods, the handlers' types and the sign-in gate follow from this table.
 */
export interface RequestRow {
  /**
   * What goes to the main process. A number: that many values as given. A text: the one value as a record's
   * member of that name. A function: the record that it makes of the values.
   */
  sends: 0 | 1 | 2 | 3 | 4 | string | ((...values: never[]) => unknown);
  /** The channel, where it isn't named after the method. */
  channel?: string;
  /** Served while the sign-in gate is locked. */
  open?: true;
  /** The only members of the answer that a window gets while the gate is locked. */
  keptWhileLocked?: readonly string[];
}

/**
 * `as const` keeps the keys and values as literal types, and `satisfies` checks each row against
 * `RequestRow` without widening the table, so a mistyped member fails to compile while the exact
 * method names survive. Leaving out `open` is the closed default: a new row isn't served behind a
 * locked gate unless it says so. For the values, `setAutoUpdate(true)` goes as `{ enabled: true }`
 * because its row says "enabled", `saveSettings` passes its one value as given, and `setDeskTheme`
 * sends what `requireDeskTheme` returns.
 */
export const REQUESTS = {
  // settings, updates and the window itself
  pickFolder: { sends: 0, open: true },
  observatorySummary: { sends: 0 },
  getState: { sends: 0, open: true },
  saveSettings: { sends: 1, open: true },
  repairSettingsProfile: { sends: 1, open: true },
  setTelemetryEnabled: { sends: "enabled", open: true },
  setAutoUpdate: { sends: "enabled", open: true },
  setAutoContinue: { sends: "enabled", open: true },
  setAttentionSoundEnabled: { sends: "enabled", open: true },
  setPortPreviewEnabled: { sends: "enabled", open: true },
  savePresets: { sends: "presets", open: true },
  saveCrewConfig: { sends: "crew", open: true },
  checkForUpdates: { sends: 0, open: true },
  downloadUpdate: { sends: 0, open: true },
  installUpdate: { sends: 1, open: true },
  setDeskTheme: { sends: requireDeskTheme, open: true },
  getDeskAppearance: { sends: 0, open: true },
  runFirstTask: { sends: 0 },
  quitAndStop: { sends: 0, open: true },

  // terminals
  "terminal.close": { channel: "zova:closeTerminal", sends: "sessionId", open: true },
  "terminal.scrollback": { channel: "zova:terminalScrollback", sends: "sessionId", open: true },
  "terminal.listRuntime": { channel: "zova:listRuntimeTerminals", sends: "chatId" },
  "terminal.adoptRuntime": { channel: "zova:adoptRuntimeTerminal", sends: 1 },
  getHumanTerminalRestore: { sends: 0, open: true },
  "terminal.openLink": { channel: "zova:openTerminalLink", sends: "target" },
  jobResumeProbe: { sends: 1, open: true },

  // chats and turns
  getPortfolio: { sends: 1 },
  createChat: { sends: 1 },
  selectChat: { sends: "chatId", open: true },
  listChats: { sends: 0, open: true },
  getChat: { sends: "chatId", open: true },
  archiveChat: { sends: "chatId" },
  cancelChat: { sends: "chatId", open: true },
  updateChat: { sends: 1 },
  getDispatchBudget: { sends: "jobId", open: true },
  raiseDispatchBudget: {
    // Packs two values into one flat record: job "j1" with `{ maxDescendantWallMs: 60000 }` goes
    // as `{ jobId: "j1", maxDescendantWallMs: 60000 }`. The spread comes after `jobId`, so a
    // member of that name in `raise` would win; its declared type has none. The row isn't open,
    // unlike `getDispatchBudget`: a budget can be read while the gate is locked, but not raised.
    sends: (jobId: string, raise: { maxDescendantWallMs: number; maxTotalDescendants?: number }) => ({
      jobId,
      ...raise,
    }),
  },
  interruptDispatch: { sends: "jobId", open: true },
  revokeDispatchGrants: { sends: 1 },
  steerDispatch: { sends: (jobId: string, message: string) => ({ jobId, message }), open: true },
  agentControl: { sends: 1 },
  agentControlInventory: { sends: "jobId", open: true },
  nativeDescendants: { sends: "jobId", open: true },
  pauseAutonomyCommitment: { sends: 1, open: true },
  resumeObjectiveLoop: { sends: 1 },
  sendMessage: { sends: 1 },
  continueOrchestration: { sends: 1 },
  taskHandoffs: { sends: 1 },
  continueOnLane: { sends: 1 },
  forkMission: { sends: 1 },
  stopAll: { sends: 0, open: true },
  streams: { sends: 1, open: true },
  jobTerminal: { sends: 1, open: true },
  managedSessionFeed: { sends: 1, open: true },
  managedSessionPreflight: { sends: 1, open: true },
  autoContext: { sends: "taskId", open: true },

  // workspace views
  workspaceRepositories: { sends: 1, open: true },
  "portfolioPins.read": { sends: 0, open: true },
  "portfolioPins.write": { sends: 1, open: true },
  getDetectionManifest: { sends: 0 },
  openPortPreview: { sends: "port" },
  "workspaceLayout.read": { sends: 0, open: true },
  "workspaceLayout.write": { sends: 1, open: true },
  "workspaceLayout.savePreset": { sends: 1, open: true },
  "workspaceLayout.detach": { sends: "viewId", open: true },
  "workspaceLayout.reattach": { sends: "viewId", open: true },
  "workspaceLayout.detached": { sends: "viewId", open: true },
  "workspaceLayout.detachedViews": { sends: 0, open: true },

  // agent vendors, models and tooling
  refreshReadiness: { sends: 0, open: true },
  kiroSetupCheck: { sends: 0, open: true },
  mcpStatus: { sends: 0, open: true },
  mcpInstall: { sends: "vendor" },
  cliLinkStatus: { sends: 0 },
  cliLink: { sends: 0 },
  cliUnlink: { sends: 0 },
  mcpAttach: { sends: 1 },
  mcpDetach: { sends: (vendor: string, workspacePath: string) => ({ vendor, workspacePath }), open: true },
  listAttachedSeats: { sends: 0, open: true },
  listCustomAgents: { sends: 0, open: true },
  mcpProbe: { sends: 1 },
  listVendorModels: { sends: "vendor", open: true },
  resolveVendorModel: { sends: "vendor", open: true },
  byokStatus: { sends: 0 },
  byokSet: { sends: 1 },
  byokEnable: { sends: "laneId" },
  byokDisable: { sends: "laneId", open: true, keptWhileLocked: ["ok", "reason", "httpStatus"] },
  byokRemove: {
    // Discarding has to be asked for with exactly `true`. Any other value leaves the member out
    // altogether, so `("codex", { discardUnreadable: false })` goes as `{ laneId: "codex" }`, the
    // same as a call without options. The row is open, so a key can be removed while the gate is
    // locked, but the answer is then cut to the five members listed below; a new member of the
    // answer stays hidden in that state until it is added there.
    sends: (laneId: string, options?: { discardUnreadable?: boolean }) =>
      options?.discardUnreadable === true ? { laneId, discardUnreadable: true } : { laneId },
    open: true,
    keptWhileLocked: ["ok", "reason", "httpStatus", "leftover", "unlocatableItem"],
  },
  rolloverConsentGet: { sends: 0 },
  rolloverConsentGrant: { sends: 1 },
  rolloverConsentRevoke: { sends: 0, open: true, keptWhileLocked: ["ok", "reason", "httpStatus"] },

  // crew and fleet
  setFleet: { sends: "counts" },
  setFleetResizerFrozen: { sends: "frozen" },
  reviewTopology: { sends: "plan" },
  applyTopology: { sends: 1 },
  crewRoles: { sends: "chatId", open: true },
  crewRoster: { sends: "chatId" },
  crewStarters: { sends: "chatId" },
  crewPreview: { sends: 1 },
  crewLaunchPreview: { sends: 1 },
  crewLaunchStart: { sends: 1 },
  crewStart: { sends: 1 },
  assignCrewRoles: { sends: 1 },
  vendorModels: {
    channel: "zova:vendorModelCatalog",
    // `refresh` goes as a boolean in each case: a call with the vendor alone gives `{ vendor,
    // refresh: false }`, and only an exact `true` asks for a refresh. The row names its channel
    // because the method's own name would lead to `zova:vendorModels` instead.
    sends: (vendor: string, options?: { refresh?: boolean }) => ({ vendor, refresh: options?.refresh === true }),
    open: true,
  },
  coordination: { sends: (chatId: string, missionId: string) => ({ chatId, missionId }), open: true },
  liveAgents: { sends: "chatId" },
  applyPreset: { sends: "presetId" },

  // approvals, questions and delegation
  readOrganizationStewardshipQueue: { sends: 1 },
  readOrganizationStewardshipEvidence: { sends: 1 },
  adjudicateOrganizationMemory: { sends: 1 },
  readOrganizationConnection: { sends: 0 },
  disconnectOrganization: { sends: 0, open: true },
  listApprovalGrants: { sends: (query?: { activeOnly?: boolean }) => query ?? {} },
  revokeApprovalGrant: { sends: "grantId" },
  answerQuestion: { sends: 1 },
  answerQuestionSet: { sends: 1 },
  resolveApproval: { sends: 1, open: true },
  shipTask: { sends: 1 },
  applyWorkflowProposal: { sends: "runId" },
  dismissWorkflowProposal: { sends: "runId", open: true },
  setFullAuto: { sends: "enabled", open: true },
  setFullAutoVendors: { sends: "vendors", open: true },
  delegationStatus: { sends: "chatId" },
  delegationPreview: { sends: 1 },
  delegationConfirm: { sends: "previewId" },
  delegationRevoke: { sends: "grantId", open: true, keptWhileLocked: ["ok", "reason", "httpStatus", "refusal"] },
  delegationJournal: { sends: "grantId" },

  // review, landing and GitHub
  reviewApproval: { sends: "approvalId", open: true },
  advanceTaskWorktree: { sends: "taskId", open: true },
  reviewToLand: { sends: "approvalId", open: true },
  reviewThread: { sends: 1 },
  advanceReviewLook: { sends: 1 },
  continueWithoutSignIn: { sends: 0, open: true },
  startGitHubDeviceFlow: { sends: 0, open: true },
  pollGitHubDeviceFlow: { sends: "flowId", open: true },
  disconnectGitHub: { sends: 0, open: true },
  githubReview: { sends: 1, open: true },
  githubIssues: { sends: 1 },
  createGitHubPullRequest: { sends: 1 },
  openGitHubReviewPullRequest: { sends: 1 },
  mergeGitHubPullRequest: { sends: 1 },
  openGitHubUrl: { sends: "url", open: true },
  workspaceReview: { sends: 1, open: true },
  reviewDiff: { sends: 1, open: true },
  independentReviewCapture: { sends: "taskId" },
  dispatchIndependentReviewer: { sends: 1 },
  independentReviewerStatus: { sends: 1 },
  assignIndependentReviewer: { sends: 1 },
  independentReviewCoverage: { sends: "taskId" },

  // code graph
  gitnexusGraph: {
    // `force` is reduced to a strict boolean, while `limit` passes as it came. A call with only
    // "/repo" makes `{ repoPath: "/repo", force: false, limit: undefined }`, so the mere presence
    // of the `limit` member doesn't tell that a limit was given; its value has to be looked at. No
    // range is checked here either, so a zero or negative limit goes through unchanged.
    sends: (repoPath: string, options?: { force?: boolean; limit?: number }) => ({
      repoPath,
      force: options?.force === true,
      limit: options?.limit,
    }),
    open: true,
  },
  clearGitnexusGraphCache: { sends: "repoPath" },
  gitnexusReindex: { sends: "repoPath" },
  readCodeGraphProvider: { sends: 0 },
  reconMap: { sends: 0, open: true },
  dataBoundaries: { sends: 1, open: true },
  coordinationGraph: { sends: 1, open: true },

  // memory library
  memoryGovernance: { sends: 0 },
  memoryColdStart: { sends: 0 },
  setMemoryTtl: { sends: 1 },
  setMemoryMining: { sends: 1 },
  setMemoryCompactionRetentionDays: { sends: 1 },
  sweepExpiredMemory: { sends: 1 },
  compactMemory: { sends: 1 },
  revertExpiredMemoryBatch: { sends: 1 },
  preEditContext: { sends: 1, open: true },
  getMemoryNote: { sends: "noteId", open: true },
  memoryExplain: { sends: "noteId", open: true },
  memoryNeighbors: { sends: "noteId", open: true },
  updateMemoryNote: { sends: 1 },
  deleteMemoryNote: { sends: "noteId" },
  getAutoConfirmAgentMemory: { sends: 0, open: true },
  memoryLibrary: { sends: 1, open: true },

  // observability, cost and governance
  getCostAnalysis: { channel: "cost:analysis", sends: 1 },
  getCostCaptureCandidates: { channel: "cost:capture-candidates", sends: 0 },
  grantCostCapture: { channel: "cost:capture-grant", sends: 1 },
  revokeCostCapture: { channel: "cost:capture-revoke", sends: 1 },
  getCostCaptureStatus: { channel: "cost:capture-status", sends: 1 },
  getOperatorInspector: { sends: 1 },
  explainCrossGraph: { sends: 1 },
  previewContextAllocation: { sends: 1 },
  listJobContext: { sends: 2 },
  getMissionReadiness: { sends: 1 },
  listMemoryConflicts: { sends: 1 },
  inspectMemoryConflict: { sends: 1 },
  groundMemoryConflict: { sends: 2 },
  resolveMemoryConflict: { sends: 2 },
  getConformanceReport: { sends: 0 },
  listConformanceProofs: { sends: 1 },
  listRoleContracts: { sends: 1 },
  getRoleContractChain: { sends: "contractId" },
  getObservabilityAccess: { sends: 0 },
  getAdminAnalyticsAccess: { sends: 0 },
  readAdminAnalytics: { sends: 1 },
  readOperationalBoard: { sends: 1 },
  readObservabilityLandedUnits: { sends: 1 },
  readObservabilityPatterns: { sends: 1 },
  readObservabilityVelocity: { sends: 1 },
  readObservabilityMcpCalls: { sends: 1 },
  getObservabilityUsage: { sends: 1 },
  getObservabilityMissions: { sends: 1 },
  getObservabilityFailureClasses: { sends: 1 },
  getObservabilityBreakers: { sends: 0 },
  getObservabilityLogTail: { sends: 1 },

  // cloud cells and connectors
  listConnectors: { sends: 0 },
  approveConnector: { sends: 1 },
  rejectConnector: { sends: 1 },
  revokeConnector: { sends: 1 },
  listConnectorRequests: { sends: 0 },
  decideConnectorRequest: { sends: 1 },
  listConnectorReconcile: { sends: 0 },
  resolveConnectorRequest: { sends: 1 },
  chatCloudJobs: { sends: 0 },
  "cloud.listCells": { sends: 0, open: true },
  "cloud.addCell": { sends: 1 },
  "cloud.removeCell": { sends: 1 },
  "cloud.listWorkspaces": { sends: 1 },
  "cloud.readiness": { sends: 1 },
  "cloud.listBindings": { sends: 1 },
  "cloud.connectRepository": { sends: 2 },
  "cloud.credentials": { sends: 2 },
  "cloud.listCloudJobs": { sends: 1 },
  "cloud.listApprovals": { sends: 1 },
  "cloud.getReviewCoverage": { sends: 2 },
  "cloud.resolveApproval": { sends: 4 },
  "cloud.dispatchCloud": { sends: 2 },
  "cloud.watchJob": { sends: 3 },
  "cloud.unwatch": { sends: 1, open: true },
  "cloud.listCredentials": { sends: 2 },
  "cloud.startSignin": { sends: 3 },
  "cloud.getSigninSession": { sends: 3 },
  "cloud.submitSigninCode": { sends: 4 },
  "cloud.cancelSignin": { sends: 3 },
  "cloud.openSigninLink": { sends: 3 },
  "cloud.signOut": { sends: 3 },
} as const satisfies Record<string, RequestRow>;

/**
 * The union of the table's keys, dotted ones included, so a name without a row doesn't type-check
 * in `requestRow` or `channelOf`. Renaming a key renames the method and, unless the row sets
 * `channel`, its channel as well.
 */
export type RequestMethod = keyof typeof REQUESTS;

/**
 * `Object.keys` is typed as `string[]`, hence the cast; it holds because the table is one literal
 * whose keys are exactly this union. The methods come in the table's order. The list is made once,
 * when the module loads.
 */
export const REQUEST_METHODS = Object.keys(REQUESTS) as RequestMethod[];

/**
 * Gives a row the common type. The literal type of a row such as `{ sends: 0 }` has no `channel`,
 * `open` or `keptWhileLocked`, whereas here they are optional and read as `undefined` where the
 * row doesn't set them. The result is the table's own object and not a copy, so callers must not
 * change it.
 */
export function requestRow(method: RequestMethod): RequestRow {
  return REQUESTS[method];
}

export function channelOf(method: RequestMethod): string {
  // A channel set in the row wins. Otherwise the first dot becomes a colon behind the prefix:
  // "stopAll" gives `zova:stopAll`, and "cloud.addCell" gives `zova:cloud:addCell`. Replacing one
  // dot is enough, since no method in the table has two; a deeper name would keep its second dot.
  // A channel written by hand must not equal a derived one: "terminal.close" takes
  // `zova:closeTerminal`, which a method named "closeTerminal" would get too.
  return requestRow(method).channel ?? `zova:${method.replace(".", ":")}`;
}

/** One-way: its answer is a port, pushed on `TERMINAL_PORT_CHANNEL`. */
export const OPEN_TERMINAL_CHANNEL = "zova:openTerminal";
/**
 * Isn't among `BRIDGE_EVENT_CHANNELS`, so `zova.on` doesn't take it, though the main process
 * pushes on it.
 */
export const TERMINAL_PORT_CHANNEL = "zova:terminal-port";
/**
 * Has the form of a channel derived from a `cloud.` method, so a request named "cloud.jobEvent"
 * would collide with it. It is kept out of `BRIDGE_EVENT_CHANNELS` too.
 */
export const CLOUD_JOB_EVENT_CHANNEL = "zova:cloud:jobEvent";

/** What the main process tells the windows unasked; `zova.on` takes these channels and no other. */
export const BRIDGE_EVENT_CHANNELS = [
  "zova:assistant",
  "zova:status",
  "zova:open-approval",
  "zova:update-status",
  "zova:job-idle-terminal",
  "zova:gitnexus",
  "zova:close-active-tab",
  "zova:open-command-palette",
  "zova:workspaceLayout-changed",
  "zova:appearance",
] as const;

/**
 * The union of the exact names, which `as const` on the list preserves; without it this would be
 * plain `string`, and a misspelled channel would type-check. A name added to the list joins the
 * type by itself.
 */
export type BridgeEventChannel = (typeof BRIDGE_EVENT_CHANNELS)[number];
