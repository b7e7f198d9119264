/*
 * Keeps one valid record for each kind of contract, paired with its schema and with the paths of
 * its guarded text fields. Every row goes through sample, which ties the record to the input type
 * of its schema, so the compiler checks the shape while lengths, patterns and refinements wait
 * until someone parses it. Times, digests, tokens and a few nested records are shared constants,
 * declared above the table because the table is built when the module loads. The role contract row
 * calls its seed function at that moment too, so a seed that fails to parse would make this import
 * throw.
 */
import type { z } from "zod";
import { ExternalAdapterManifest } from "./adapters/external.ts";
import { TerminalAdapterManifest } from "./adapters/terminal.ts";
import { ApprovalRecord } from "./approvals/approval-record.ts";
import { Chat } from "./chat/chat.ts";
import { StreamChunk } from "./chat/stream-chunk.ts";
import { Task } from "./chat/task.ts";
import { AgentControlAnswer, AgentControlInventory, AgentControlRequest } from "./control/agent-control.ts";
import { ControlWaitQuery, ControlWaitResult } from "./control/wait.ts";
import { CrewCandidateEvaluation, CrewLaunchPreview } from "./crew/launch-preview.ts";
import { DelegationChildManifest, OrchestratorDelegationManifest, SeatManifest } from "./delegation/manifest.ts";
import { GovernedDescendants, NativeChildReport } from "./delegation/native-child.ts";
import { Fleet } from "./fleet/fleet.ts";
import { VendorReadiness } from "./fleet/vendor-readiness.ts";
import { DispatchJob } from "./jobs/dispatch-job.ts";
import { DispatchRefusalDetail } from "./refusals/record.ts";
import {
  CeilingBoundRoleContract,
  RoleContractEvent,
  RoleContractPin,
  RoleContractsRead,
  seedRoleContractDocument,
} from "./roles/role-contract.ts";
import { RolePlan } from "./roles/role-plan.ts";
import { SessionLaunchFingerprint, ToolPolicy } from "./session/launch.ts";
import { WarmPoolClaim } from "./session/warm-pool.ts";
import { AGENT_SHARED_TOOLS } from "./tools/tiers.ts";
import { laneProfileSchema } from "./vendors/lane-profile.ts";

/**
 * What a text field must keep out: "line" admits one line of plain text, "body" line feeds and tabs besides, and
 * "controls" refuses control characters only.
 */
export type TextGuard = "line" | "body" | "controls";

/**
 * Loses the tie between schema and record that sample checks: the schema is any zod type and the
 * record is unknown. That is what lets rows of unlike shapes share one table, and it means that a
 * reader has to parse a record with the schema beside it before using its members. Build new
 * entries through sample, since an object written out by hand against this interface could pair a
 * record with the wrong schema and still compile.
 */
export interface SampleRecord {
  /**
   * The same schema that the contracts export, refinements included. The role contract row names
   * the ceiling-bound one, so a change that makes its record wider than a reviewer is refused,
   * which plain RoleContract would let through.
   */
  schema: z.ZodType;
  /**
   * Holds the input form, before defaults are filled in. The binding in the RolePlan row leaves
   * out assignedBy and blocked, and parsing adds "zova" and false, so a parsed record need not
   * equal the one stored here.
   */
  record: unknown;
  /** The guarded text fields by their paths, such as "items.0.title". */
  guards: Readonly<Record<string, TextGuard>>;
}

/**
 * Schema is inferred from the first argument and the record is then checked against z.input of it,
 * not z.output, so members with a default may be left out and a misspelt member in a row is a
 * compile error. Without guards a row gets an empty map, which says that it lists no guarded
 * fields; the external adapter manifest is the one row that passes some. Their paths go through
 * record keys and array positions: "entries.my-adapter.args.0" is the first argument, "--stdio".
 */
function sample<Schema extends z.ZodType>(
  schema: Schema,
  record: z.input<Schema>,
  guards: SampleRecord["guards"] = {},
): SampleRecord {
  // Neither parses nor copies. A record that breaks a rule therefore shows up when its schema is
  // run, not here, and nested constants stay shared: controlIntent is the same object in the
  // AgentControlAnswer and AgentControlInventory rows. Code that wants a changed record should
  // build a new one, as writing into it would alter the other row too.
  return { schema, record, guards };
}

/**
 * A fixed instant in UTC with milliseconds, so that the records are the same on every run and
 * don't depend on the clock. It fills start, update, deadline and expiry alike, which means that a
 * record's createdAt equals its updatedAt, and that a deadline is no later than the observations
 * beside it. A rule that wants one time strictly after another would need a second constant.
 */
const at = "2027-01-01T09:30:00.000Z";
/**
 * Sixteen hexadecimal digits repeated four times make 64, the length of a SHA-256 digest in
 * hexadecimal. It is kept bare because the schemas ask for two forms: contentDigest takes it as it
 * is, while the fingerprint, the tool policy and the sandbox digests in the rows below put
 * "sha256:" in front where they use it. A prefix added here would appear twice in those and break
 * the bare ones.
 */
const digest = "0123456789abcdef".repeat(4);
/**
 * Serves as apiToken, delegationToken and leaseToken, so these are equal across the rows and a
 * test can't tell them apart by value. Its 43 characters lie within the 32 to 512 that
 * RunnerLeaseToken in runner-broker.ts admits. Shortening it below 32 would put it outside that
 * range.
 */
const token = "t".repeat(43);

/**
 * Used in two rows that differ in the generation around it. The intent carries generation 2: in
 * AgentControlInventory the job is at 2 as well, so the intent is current, while
 * AgentControlAnswer has the job at 3 and refuses it as stale. Keep the numbers in step when
 * changing one. "as const" holds verb, state and the like to their literal types, which would
 * otherwise widen to string and no longer fit a schema that takes fixed words. The members that
 * have nothing to say are null, not left out.
 */
const controlIntent = {
  id: "intent-1",
  jobId: "job-1",
  verb: "message",
  state: "queued",
  generation: 2,
  issuerKind: "operator",
  issuerId: "operator-1",
  capability: "session.followup.next_turn",
  capabilityMode: "static",
  capabilityDigest: null,
  detail: null,
  recovery: null,
  ackedAt: null,
  createdAt: at,
  updatedAt: at,
} as const;

/**
 * Explains the refusal in the AgentControlAnswer row, so its verb is the "message" of that answer
 * and of the intent. "as const" also turns alternatives into a read-only tuple, which TypeScript
 * won't accept where a mutable array is wanted; the row therefore spreads the record and copies
 * the list into a new array. The intent above holds no array and can be passed as it is.
 */
const controlRecovery = {
  code: "generation_stale",
  verb: "message",
  detail: "The job was reassigned meanwhile.",
  recovery: "Read the job's controls again.",
  alternatives: ["inspect"],
} as const;

/**
 * The grant of the one descendant in the GovernedDescendants row, and it has to agree with that
 * row: root "job-1", parent "job-2", child "child-1" and depth 4 stand in both, and the budget of
 * 60_000 ms is the reservedMs of the descendant and of the summary. The row passes it "as never",
 * which gets the read-only arrays past the compiler but switches off the type check as well. A
 * wrong or missing member here is thus noticed when the schema parses the row, not when it is
 * compiled.
 */
const nativeGrant = {
  version: 1,
  rootJobId: "job-1",
  parentJobId: "job-2",
  nativeChildId: "child-1",
  depth: 4,
  maxDepth: 3,
  workspacePath: "/repo",
  budget: { maxWallMs: 60_000 },
  deadlineAt: at,
  authority: "work",
  forbiddenAuthority: ["govern", "approve", "merge", "ship"],
  canDelegate: false,
  fileAuthority: "read",
  propagatedTools: ["whoami"],
  narrowingAttested: true,
} as const;

/**
 * A member in the middle of a lease: state is "leased", leaseJobId names the holder "job-2", and
 * the members about closing and archiving are null. The WarmPoolClaim row wraps it with the same
 * generation, 2, and with "job-1" as the prior job, so the two job ids differ on purpose of the
 * record and not by chance. The runner's lease hash is a bare digest, whereas the fingerprint
 * carries the "sha256:" prefix. It has no arrays, so "as const" leaves it fit to be passed without
 * a copy.
 */
const warmMember = {
  id: "member-1",
  sessionId: "session-1",
  generation: 2,
  revisionId: "revision-1",
  revisionEpoch: 0,
  runnerLeaseHash: digest,
  vendorId: "codex",
  fingerprint: `sha256:${digest}`,
  state: "leased",
  leaseJobId: "job-2",
  expiresAt: at,
  closeRequestedAt: null,
  archivedAt: null,
  archiveReason: null,
} as const;

/** One valid record of each kind: a row here puts its text fields under test and its parse under measure. */
export const sampleRecords: Readonly<Record<string, SampleRecord>> = {
  Chat: sample(Chat, {
    id: "chat-1",
    taskId: "chat-1",
    title: "Faster start",
    status: "active",
    workspacePath: "/repo",
    createdAt: at,
    updatedAt: at,
  }),
  Task: sample(Task, { id: "task-1", chatId: "chat-1", title: "Measure", status: "open", lastActivityAt: at }),
  StreamChunk: sample(StreamChunk, {
    seq: 1,
    kind: "activity",
    content: "Read contracts/chat/chat.ts",
    laneId: "codex-1",
    taskId: "task-1",
    timestamp: at,
    detail: { args: "{}", result: "done" },
  }),
  DispatchJob: sample(DispatchJob, {
    id: "job-1",
    chatId: "chat-1",
    taskId: "task-1",
    parentJobId: null,
    rootJobId: "job-1",
    delegationDepth: 0,
    kind: "oneshot",
    capabilityMode: "orchestrator",
    role: "orchestrator",
    harnessKey: null,
    vendor: "codex",
    agentId: "codex-1",
    model: "gpt-5.5",
    effort: "high",
    brief: "GOAL: find what delays the start",
    status: "running",
    workspacePath: "/repo",
    executionPath: "/repo",
    ptySessionId: null,
    exitCode: null,
    result: null,
    failureClass: null,
    currentActivity: "Reading",
    interruptRequested: false,
    waitingApproval: false,
    terminalSeenByParent: false,
    resumedAt: null,
    resumedByJobId: null,
    createdAt: at,
    startedAt: at,
    lastProgressAt: at,
    endedAt: null,
  }),
  Fleet: sample(Fleet, {
    counts: { codex: 1 },
    agents: [
      {
        id: "codex-1",
        vendor: "codex",
        name: "Codex 1",
        ordinal: 1,
        status: "working",
        currentTaskId: "task-1",
        currentJobId: "job-1",
      },
    ],
  }),
  VendorReadiness: sample(VendorReadiness, {
    vendor: "codex",
    installed: true,
    authenticated: true,
    authState: "signed-in",
    credentialMethod: "vendor-login",
    detail: "Signed in",
    cliVersion: "0.145.0",
    quota: { state: "ready", observedAt: at },
  }),
  ApprovalRecord: sample(ApprovalRecord, {
    id: "approval-1",
    kind: "gate",
    status: "pending",
    taskId: "task-1",
    chatId: "chat-1",
    jobId: "job-1",
    requestedBy: "codex-1",
    reason: "Two more scouts would halve the wait",
    gateTag: "set_fleet:codex=3",
    toolName: null,
    evidence: null,
    createdAt: at,
    expiresAt: null,
    cancelledAt: null,
    decidedAt: null,
    decidedBy: null,
    decisionNotes: null,
  }),
  LaneProfile: sample(laneProfileSchema, {
    model: "gpt-5.5",
    permissionMode: "default",
    sandbox: "read-only",
    mcpServers: [{ name: "zova", command: "zova-mcp", args: ["--stdio"] }],
    contextFiles: ["AGENTS.md"],
    deniedTools: ["Task"],
    env: { LANG: "C" },
  }),
  TerminalAdapterManifest: sample(TerminalAdapterManifest, {
    version: 1,
    entries: {
      "my-agent": {
        slug: "my-agent",
        displayName: "My agent",
        command: "/usr/bin/my-agent",
        args: ["--plain"],
        env: { AGENT_MODE: "lane" },
        readinessArgs: ["--version"],
      },
    },
  }),
  ExternalAdapterManifest: sample(
    ExternalAdapterManifest,
    {
      version: 1,
      entries: {
        "my-adapter": {
          slug: "my-adapter",
          displayName: "My adapter",
          command: "/usr/bin/my-adapter",
          args: ["--stdio"],
          codec: "map-ndjson-v1",
          operations: ["session.start", "session.wait"],
          capabilities: ["streaming"],
          auth: { envKeys: ["MY_ADAPTER_KEY"] },
          models: ["model-1"],
          isolation: {
            sandbox: "required",
            process: "out-of-process",
            processGroup: "owned",
            network: "vendor-egress",
          },
          artifacts: { policy: "declared-run-directory-only" },
          conformance: { operation: "conformance.describe" },
          runtime: { poolable: false, hotReload: false },
        },
      },
    },
    {
      "entries.my-adapter.displayName": "controls",
      "entries.my-adapter.command": "controls",
      "entries.my-adapter.args.0": "controls",
      "entries.my-adapter.capabilities.0": "controls",
      "entries.my-adapter.models.0": "controls",
    },
  ),
  RolePlan: sample(RolePlan, {
    version: 1,
    chatId: "chat-1",
    bindings: [{ vendor: "codex", role: "implementer", fit: 0.9, reason: "Best fit that is ready", model: "gpt-5.5" }],
    unfilled: ["docs"],
  }),
  RoleContract: sample(CeilingBoundRoleContract, {
    ...seedRoleContractDocument("reviewer"),
    additionalDeniedTools: ["WebFetch"],
    budgetHooks: { maxUsdPerJob: 2 },
    defaultHarnessKey: "review",
  }),
  RoleContractEvent: sample(RoleContractEvent, {
    contractId: "reviewer",
    version: 1,
    kind: "activated",
    principal: "operator",
    reason: "Ready for use",
    occurredAt: at,
  }),
  RoleContractPin: sample(RoleContractPin, {
    contractId: "reviewer",
    version: 1,
    state: "active",
    enforcementRole: "reviewer",
    contentDigest: digest,
  }),
  RoleContractsRead: sample(RoleContractsRead, {
    status: "unavailable",
    code: "store_unavailable",
    reason: "The store is locked",
    recovery: "Try again",
  }),
  DispatchRefusalDetail: sample(DispatchRefusalDetail, {
    code: "budget.exhausted",
    reason: "Refused — budget exhausted",
    next: { kind: "command", command: "zova budget", action: "see what is left" },
    retryable: false,
    surface: "dispatch",
    disclosure: "full",
    evidence: [{ label: "remainingMs", value: 0 }],
  }),
  SeatManifest: sample(SeatManifest, {
    version: 1,
    apiBase: "http://127.0.0.1:7417",
    apiToken: token,
    jobId: "job-1",
    delegationToken: token,
    chatId: "chat-1",
    chatTaskId: "chat-1",
    workspacePath: "/repo",
    vendor: "codex",
    expiresAt: at,
    operatorGitHubLogin: "operator",
  }),
  OrchestratorDelegationManifest: sample(OrchestratorDelegationManifest, {
    version: 2,
    jobId: "job-1",
    workspacePath: "/repo",
    maxDepth: 3,
    maxChildrenPerParent: 6,
    maxTotalDescendants: 24,
    maxIterations: 10,
    deadlineAt: at,
    authority: "orchestrator",
    childAuthority: "work",
    narrowingRequired: true,
    maxDescendantWallMs: 14_400_000,
  }),
  DelegationChildManifest: sample(DelegationChildManifest, {
    version: 1,
    rootJobId: "job-1",
    parentJobId: "job-1",
    jobId: "job-2",
    depth: 1,
    maxDepth: 3,
    maxChildrenPerParent: 6,
    maxTotalDescendants: 24,
    rootWorkspace: "/repo/",
    workspacePath: "/repo/pkg",
    budget: { maxWallMs: 600_000, startupTimeoutMs: 30_000 },
    deadlineAt: at,
    delegationIterationCap: 10,
    authority: "work",
    forbiddenAuthority: ["govern", "approve", "merge", "ship"],
    canDelegate: false,
    propagatedTools: [...AGENT_SHARED_TOOLS],
    narrowingAttested: true,
  }),
  NativeChildReport: sample(NativeChildReport, {
    host: "workstation",
    leaseToken: token,
    facts: [
      {
        kind: "native_child_observed",
        vendorId: "claude-code",
        nativeChildId: "child-1",
        signal: "tool_started",
        toolName: "Task",
        observedAt: at,
        terminal: false,
        detailDigest: digest,
      },
    ],
  }),
  GovernedDescendants: sample(GovernedDescendants, {
    jobId: "job-2",
    rootJobId: "job-1",
    nativeDescendantsIssued: 1,
    enforcement: "parent_turn_cancel",
    enforcementDetail: "Cancelling the turn ends the child.",
    adoptionProven: true,
    summary: {
      observed: 0,
      adopted: 1,
      refused: 0,
      cancelled: 0,
      terminal: 0,
      reservedMs: 60_000,
      consumedMs: 0,
    },
    descendants: [
      {
        id: "descendant-1",
        parentJobId: "job-2",
        rootJobId: "job-1",
        nativeChildId: "child-1",
        vendorId: "claude-code",
        toolName: "Task",
        state: "adopted",
        depth: 4,
        grant: nativeGrant as never,
        grantDigest: digest,
        reservedMs: 60_000,
        consumedMs: 0,
        refusalReason: null,
        refusalDetail: null,
        enforcement: "parent_turn_cancel",
        enforcementDetail: null,
        controlIntentId: null,
        observationDigest: digest,
        observedAt: at,
        adoptedAt: at,
        cancelledAt: null,
        endedAt: null,
        endedReason: null,
        createdAt: at,
        updatedAt: at,
      },
    ],
    truncated: false,
  }),
  AgentControlRequest: sample(AgentControlRequest, { verb: "fork", brief: "Try it with a cache", note: "Second idea" }),
  AgentControlAnswer: sample(AgentControlAnswer, {
    verb: "message",
    outcome: "refused",
    intent: controlIntent,
    controlState: "active",
    controlGeneration: 3,
    recovery: { ...controlRecovery, alternatives: [...controlRecovery.alternatives] },
    result: null,
  }),
  AgentControlInventory: sample(AgentControlInventory, {
    jobId: "job-1",
    status: "running",
    controlState: "active",
    controlGeneration: 2,
    assignedAgentId: "codex-1",
    reassignedFromAgentId: null,
    transport: { vendorId: "codex", acpLane: false },
    matrix: [
      { verb: "message", supported: true, capability: null, authority: "job_control", executor: "runner" },
      {
        verb: "pause",
        supported: false,
        capability: "session.interrupt",
        authority: "job_control",
        executor: "runner",
        recovery: "This lane can't pause; interrupt it instead.",
      },
    ],
    applicable: ["message"],
    intents: [controlIntent],
  }),
  ControlWaitQuery: sample(ControlWaitQuery, { jobIds: "job-1,job-2", cursor: "v1.0123456789abcdef.0" }),
  ControlWaitResult: sample(ControlWaitResult, {
    cursor: "v1.0123456789abcdef.12",
    woke: "change",
    waitedMs: 120,
    jobs: [
      {
        jobId: "job-1",
        status: "running",
        interruptRequested: false,
        steerPending: 0,
        controlPending: 1,
        controlGeneration: 2,
      },
    ],
    notOwned: ["job-9"],
  }),
  CrewLaunchPreview: sample(CrewLaunchPreview, {
    version: 1,
    origin: {
      kind: "auto_plan",
      evaluationStatus: "evaluated",
      unavailableReason: null,
      candidateId: "candidate-1",
      candidateCount: 3,
      searchTruncated: false,
      diagnosticsOmitted: 0,
      rolePlanStatus: "ready",
      fleetAgents: 2,
      readinessVendors: 2,
      repoMap: { status: "unknown", reason: "No code index yet" },
    },
    seats: [
      {
        seatId: "seat-1",
        parentSeatId: null,
        memberKey: "lead",
        role: "implementer",
        roleContract: { contractId: "implementer", version: 1 },
        lane: "codex",
        model: "gpt-5.5",
        effort: "high",
        unknownFields: [],
        laneProof: "proven",
        roleProof: "proven",
        capability: { verdict: "supported", source: "conformance_ledger", evidenceDigest: digest },
        defaultPosture: { id: "build", version: 1 },
      },
    ],
    topology: { status: "selected", candidateId: "candidate-1", seatCount: 1, reasons: ["Smallest that covers it"] },
    budget: {
      dimensions: [
        { dimension: "wallMinutes", enforcement: "enforced", detail: null },
        { dimension: "descendants", enforcement: "enforced", detail: null },
        { dimension: "maxUsd", enforcement: "unknown", detail: "No price for this model" },
        { dimension: "maxTokens", enforcement: "unenforceable", detail: null },
      ],
      reportingGaps: ["Codex reports no cost"],
    },
    consent: { status: "known", required: ["dispatch"] },
    refusals: [],
    startable: true,
    previewDigest: digest,
  }),
  CrewCandidateEvaluation: sample(CrewCandidateEvaluation, {
    evaluationStatus: "evaluated",
    unavailableReason: null,
    decision: { status: "selected", candidateId: "candidate-1", reasons: ["Ready"] },
    selectedCandidate: {
      candidateId: "candidate-1",
      legality: "legal",
      readiness: "ready",
      seats: [{ seatId: "seat-1", parentSeatId: null, role: "scout", vendor: "cursor", model: "auto" }],
    },
    candidateCount: 3,
    searchTruncated: false,
    diagnosticsOmitted: 0,
    rolePlanStatus: "ready",
    fleetAgents: 2,
    readinessVendors: 2,
  }),
  SessionLaunchFingerprint: sample(SessionLaunchFingerprint, {
    version: 1,
    vendorId: "codex",
    principalId: "principal-1",
    chatId: "chat-1",
    missionId: "job-1",
    workspacePath: "/repo",
    roleContractId: "implementer",
    roleContractVersion: 1,
    toolPolicyDigest: `sha256:${digest}`,
    sandboxDigest: `sha256:${digest}`,
    model: "gpt-5.5",
    mode: "one-shot",
    mcpBindings: ["zova"],
    capabilityMode: "delegate",
  }),
  ToolPolicy: sample(ToolPolicy, {
    version: 1,
    enforcementRole: "implementer",
    allowedTools: ["Read"],
    deniedTools: ["Task"],
    permissionMode: "auto-edits",
    allowsWriteTools: true,
    mcpServerPolicy: { governedServerName: "zova", serverNames: ["zova"] },
    acpClientCapabilities: [],
    launchGuard: `sha256:${digest}`,
  }),
  WarmPoolClaim: sample(WarmPoolClaim, { outcome: "claimed", member: warmMember, priorJobId: "job-1", generation: 2 }),
};
