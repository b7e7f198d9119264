// Whole records with sensible members, so that a test names only what it is about.
import type { ApprovalRecord } from "@zova/contracts/approvals/approval-record";
import type { Chat } from "@zova/contracts/chat/chat";
import type { FleetAgent } from "@zova/contracts/fleet/fleet";
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { DEFAULT_CREW_CONFIG } from "../../shared/crew-config.ts";
import type { OfflineState, OnlineState } from "../../shared/desktop-state.ts";
import { DEFAULT_DESKTOP_PRESETS } from "../../shared/presets.ts";

/**
 * Builds complete records and desktop states from an id or vendor and the few members that a test
 * cares about. Each builder lays the given fields over its defaults, so a given member wins, even
 * when it is explicitly undefined. The merge is shallow: a nested object such as `settings` or
 * `preflight` is replaced whole, and a caller who wants to change one member of it spreads the old
 * one first. Both desktop states start from the same `COMMON` object.
 */
const START = "2026-05-04T09:00:00.000Z";

/**
 * Task and title repeat the id that was passed in. Overriding `id` through the fields does not
 * change them.
 */
export function chat(id: string, fields: Partial<Chat> = {}): Chat {
  return {
    id,
    taskId: id,
    title: id,
    status: "active",
    workspacePath: "/home/ada/work/orbit",
    createdAt: START,
    updatedAt: START,
    ...fields,
  };
}

/**
 * The default is a running job at the top of its own tree: no parent, depth 0, and itself as root.
 * A child needs `parentJobId`, `rootJobId` and `delegationDepth` together, and a queued job needs
 * `startedAt` set to null, since the default has already started.
 */
export function job(id: string, fields: Partial<DispatchJob> = {}): DispatchJob {
  return {
    id,
    chatId: null,
    taskId: "task",
    parentJobId: null,
    rootJobId: id,
    delegationDepth: 0,
    kind: "oneshot",
    capabilityMode: "worker",
    role: null,
    harnessKey: null,
    vendor: "codex",
    agentId: null,
    model: null,
    effort: null,
    brief: "",
    status: "running",
    workspacePath: null,
    executionPath: null,
    ptySessionId: null,
    vendorSessionId: null,
    exitCode: null,
    result: null,
    failureClass: null,
    currentActivity: null,
    interruptRequested: false,
    waitingApproval: false,
    terminalSeenByParent: false,
    resumedAt: null,
    resumedByJobId: null,
    createdAt: START,
    startedAt: START,
    lastProgressAt: null,
    endedAt: null,
    ...fields,
  };
}

/**
 * An idle agent without work. Its ordinal is 1 for every id, so a test with several agents that
 * depends on their numbers has to set them.
 */
export function agent(id: string, fields: Partial<FleetAgent> = {}): FleetAgent {
  return {
    id,
    vendor: "codex",
    name: id,
    ordinal: 1,
    status: "idle",
    currentTaskId: null,
    currentJobId: null,
    ...fields,
  };
}

/**
 * Still pending, so the members about the decision are null. A decided approval needs its status
 * and those members set together.
 */
export function approval(id: string, fields: Partial<ApprovalRecord> = {}): ApprovalRecord {
  return {
    id,
    kind: "command",
    status: "pending",
    taskId: "task",
    chatId: null,
    jobId: null,
    requestedBy: "codex",
    reason: "Run the tests",
    gateTag: null,
    toolName: null,
    evidence: null,
    createdAt: START,
    expiresAt: null,
    cancelledAt: null,
    decidedAt: null,
    decidedBy: null,
    decisionNotes: null,
    ...fields,
  };
}

/**
 * Signed in by default, which three members state separately: `authenticated`, `authState` and
 * `detail`. They don't follow one another, so a test for a signed-out tool has to change each one
 * that it relies on.
 */
export function readiness(vendor: string, fields: Partial<VendorReadiness> = {}): VendorReadiness {
  return {
    vendor,
    installed: true,
    authenticated: true,
    authState: "authenticated",
    detail: "Signed in",
    cliVersion: "1.0.0",
    ...fields,
  };
}

/**
 * `satisfies` checks the members against the online state without widening their types or
 * demanding the missing ones. The builders copy only the top level, so the nested lists and
 * objects are the same in each state they make. Replace them through the fields; pushing into
 * `chats`, for example, would show up in every other state that kept the default.
 */
const COMMON = {
  brainBoot: null,
  consentAll: { enabled: true, lastFlip: null, source: "default" },
  memoryDegraded: false,
  runnerLive: true,
  realPty: true,
  runnerStatus: { phase: "live", host: "child", sandboxed: true, restartAttempt: 0 },
  gitnexus: { status: "unknown" },
  settings: {
    apiBase: "http://127.0.0.1:4000",
    apiTokenSet: false,
    autoUpdate: true,
    autoContinue: true,
    fullAuto: false,
    fullAutoVendors: [],
    portPreviewEnabled: false,
    attentionSoundEnabled: false,
    telemetryEnabled: true,
    presets: [...DEFAULT_DESKTOP_PRESETS],
    crew: DEFAULT_CREW_CONFIG,
  },
  profileHealth: "ok",
  profilePath: "/home/ada/.config/zova/settings.json",
  github: { configured: false, connected: false },
  githubGate: { required: false, satisfied: true },
  fullAuto: false,
  fullAutoVendors: [],
  fleetResizer: null,
  chats: [],
  approvals: [],
  questions: [],
  questionsTruncated: false,
  questionsUnavailable: false,
  tasks: [],
  workflowProposals: [],
  workflowRuns: [],
  loopRuns: [],
  schedules: [],
  dispatchJobs: [],
  auditEvents: [],
  activeReceipts: [],
  readiness: [],
  readinessMeta: { state: "fresh", checkedAt: START, ageMs: 4000, error: null },
  preflight: {
    brainBoot: null,
    brainHealth: { state: "ok" },
    runnerHealth: { state: "live", detail: "The runner is answering." },
    readiness: { source: "backend", readyVendors: [] },
    degradations: [],
    vendors: [],
  },
  appVersion: "0.1.0",
} satisfies Partial<OnlineState>;

/** A quiet desktop: everything answers, nothing runs. */
export function onlineState(fields: Partial<OnlineState> = {}): OnlineState {
  // The switches for port preview, sound and telemetry stand here and inside `settings` as well.
  // Overriding one place leaves the other as it was.
  return {
    ...COMMON,
    online: true,
    lastError: null,
    fleet: { counts: {}, agents: [] },
    archivedChats: [],
    decidedApprovals: [],
    mergeOutcomes: {},
    questionsUnsupportedPendingCount: null,
    listeningPorts: [],
    portPreviewEnabled: false,
    attentionSoundEnabled: false,
    telemetryEnabled: true,
    ...fields,
  };
}

/**
 * Consent and the runner flag are set after `COMMON`, because there they have their online values.
 * The other shared members, `runnerStatus` and `readiness` among them, stay as they are for an
 * online desktop unless the fields change them.
 */
export function offlineState(fields: Partial<OfflineState> = {}): OfflineState {
  return {
    ...COMMON,
    consentAll: null,
    runnerLive: false,
    online: false,
    lastError: "connect ECONNREFUSED 127.0.0.1:4000",
    fleet: null,
    fullAutoCoveredApprovalIds: [],
    fullAutoUncoveredApprovalIds: [],
    ...fields,
  };
}
