/*
 * Builds the state that the windows show, from one set of brain answers and from what the desktop
 * knows itself. The answers first pass through steps with effects (selection, jobs in flight,
 * events, system attention) and then become the online state; a failure in any of these gives the
 * offline state instead. The order matters: `followChats` can change the selection, which
 * `tellSystem` and `onlineState` read afterwards. Both states start from `ownState` and add a
 * preflight from `preflightOf`.
 */
import { describeSandboxAvailability } from "@zova/adapters/sandbox";
import { buildCapabilityPreflight, type PreflightFacts } from "@zova/client/capability-preflight";
import { isGitHubClientId } from "@zova/client/github-identity-gate";
import type { GitHubCredential } from "@zova/contracts/github/github-credential";
import { osAttentionJobOf } from "../lib/os-attention.ts";
import { bindChat } from "../lib/selected-chat.ts";
import { toRendererSettings } from "../lib/settings.ts";
import type { DesktopState, GitHubStatus, OfflineState, OnlineState, Preflight } from "../shared/desktop-state.ts";
import type { Desktop } from "./context.ts";
import { latestDecisions, mergeJobs } from "./job-list.ts";
import { focusedChatId } from "./main-window.ts";
import type { BrainAnswers } from "./read-brain.ts";
import { noteJobsInFlight } from "./runner-link.ts";

/**
 * What the windows show, built anew. They ask every two seconds, so this is the desktop's heartbeat too: the selected
 * chat follows the list, a waiting runner restart gets its chance, and the system learns what waits for the person.
 */
export async function collectState(desktop: Desktop): Promise<DesktopState> {
  desktop.settings.syncConsent();
  // Taken before the wait and compared after it. If it is 4 here and 5 once the answers are in,
  // they were read for an earlier selection and must not move the new one.
  const { version } = desktop.selection;
  try {
    const answers = await desktop.brainAnswers(desktop.selection.chatId);
    // A chat that was selected meanwhile is never replaced.
    if (desktop.selection.version === version) followChats(desktop, answers);
    noteJobsInFlight(desktop, answers);
    recordFirsts(desktop, answers);
    tellSystem(desktop, answers);
    return onlineState(desktop, answers);
  } catch (error) {
    // Only the message survives; the windows get a state in either case and no rejected call.
    return offlineState(desktop, (error as Error).message);
  }
}

/**
 * Keeps the selected chat while it is listed, else takes the first one, or null for an empty list.
 * With "b" selected and only "a" and "c" listed, "a" is bound.
 */
function followChats(desktop: Desktop, { chats }: BrainAnswers): void {
  const { chatId } = desktop.selection;
  const isListed = chats.some((chat) => chat.id === chatId);
  bindChat(desktop, isListed ? chatId : (chats[0]?.id ?? null));
}

/**
 * Reports a milestone on each pass where it holds; nothing here remembers that it was reported
 * before.
 */
function recordFirsts({ recordEvent, readiness }: Desktop, { chats, latestJobs }: BrainAnswers): void {
  // Reads the cached report and starts no probe. Without a report there are no vendors, so the
  // event waits for a later pass.
  const vendors = readiness.read().report?.vendors ?? [];
  // One and the same vendor must be both installed and signed in; two vendors with one half each
  // don't count.
  if (vendors.some((vendor) => vendor.installed && vendor.authenticated)) {
    recordEvent({ name: "funnel.first_vendor_ready" });
  }
  if (chats.length > 0) recordEvent({ name: "funnel.first_chat" });
  if (latestJobs.length > 0) recordEvent({ name: "funnel.first_dispatch" });
}

/**
 * Looks across all chats: the proposals counted here aren't narrowed to the selected chat, as they
 * are in `onlineState`. Jobs with a parent are left out, so a dispatched job doesn't appear beside
 * its root.
 */
function tellSystem(desktop: Desktop, answers: BrainAnswers): void {
  const approvals = answers.approvals.filter(isPending);
  const questions = answers.openQuestions?.questions ?? [];
  desktop.attention({
    approvals,
    questions,
    jobs: answers.activeJobs.filter(isRoot).map((job) => osAttentionJobOf(job, approvals, questions)),
    workflowProposals: answers.workflowRuns.filter(isProposed).length,
    focusedChatId: focusedChatId(desktop),
    incompleteSources: answers.incompleteSources,
  });
}

function onlineState(desktop: Desktop, answers: BrainAnswers): OnlineState {
  // `openQuestions` is null when the questions couldn't be read. The list is then empty as well,
  // so `questionsUnavailable` is what tells "unknown" from "none".
  const { fleet, runner, openQuestions, workflowRuns } = answers;
  const { portPreviewEnabled, attentionSoundEnabled, telemetryEnabled } = desktop.settings.profile;
  // Read only now, after `followChats` may have changed it. With a chat selected, the proposals
  // are those of that chat; with none, all of them.
  const { chatId } = desktop.selection;
  return {
    ...ownState(desktop),
    online: true,
    lastError: null,
    fleet,
    fleetResizer: answers.fleetResizer,
    chats: answers.chats,
    archivedChats: answers.archivedChats,
    tasks: answers.tasks,
    approvals: answers.approvals.filter(isPending),
    decidedApprovals: latestDecisions(answers.approvals),
    mergeOutcomes: {},
    questions: openQuestions?.questions ?? [],
    questionsTruncated: openQuestions?.truncated ?? false,
    questionsUnavailable: openQuestions === null,
    questionsUnsupportedPendingCount: openQuestions?.unsupportedPendingCount ?? null,
    workflowRuns,
    workflowProposals: workflowRuns.filter((run) => isProposed(run) && (!chatId || run.chatId === chatId)),
    loopRuns: answers.loopRuns,
    schedules: answers.schedules,
    dispatchJobs: mergeJobs(answers.latestJobs, answers.activeJobs),
    auditEvents: answers.auditEvents,
    activeReceipts: answers.activeReceipts,
    memoryDegraded: answers.failedMirrors.length > 0,
    runnerLive: runner?.live ?? false,
    github: answers.github ?? storedGitHubStatus(desktop.settings.profile.githubCredential),
    preflight: preflightOf(desktop, {
      brain: { reachable: true },
      readiness: desktop.readiness.read().report,
      runner,
      fleet,
    }),
    listeningPorts: [],
    portPreviewEnabled,
    attentionSoundEnabled,
    telemetryEnabled,
  };
}

/**
 * Empty lists mean "not known" here, so `questionsUnavailable` is true. The GitHub status still
 * comes from the stored credential, which needs no brain.
 */
function offlineState(desktop: Desktop, failure: string): OfflineState {
  return {
    ...ownState(desktop),
    online: false,
    lastError: desktop.brainNews.line ?? (failure || "unreachable"),
    fleet: null,
    fleetResizer: null,
    chats: [],
    tasks: [],
    approvals: [],
    questions: [],
    questionsTruncated: false,
    questionsUnavailable: true,
    workflowRuns: [],
    workflowProposals: [],
    loopRuns: [],
    schedules: [],
    dispatchJobs: [],
    auditEvents: [],
    activeReceipts: [],
    memoryDegraded: false,
    runnerLive: false,
    github: storedGitHubStatus(desktop.settings.profile.githubCredential),
    preflight: preflightOf(desktop, { brain: { reachable: false, detail: failure }, readiness: null, runner: null }),
    fullAutoCoveredApprovalIds: [],
    fullAutoUncoveredApprovalIds: [],
  };
}

/** What the desktop knows by itself, whether the brain answers or not. */
function ownState(desktop: Desktop) {
  const { settings, readiness, brainNews, consent, gate, runner, appVersion } = desktop;
  const { health, path, lockKind } = settings.snapshot();
  // This is the cached report, so the vendors stay visible while the brain is away, although the
  // offline preflight gets no readiness.
  const { report, meta } = readiness.read();
  const { fullAuto, fullAutoVendors } = settings.profile;
  return {
    appVersion,
    brainBoot: brainNews.boot,
    consentAll: consent.status,
    fullAuto,
    fullAutoVendors,
    runnerStatus: runner?.getStatus(),
    realPty: false,
    gitnexus: { status: "unknown", note: "Select a chat to bind a workspace." },
    settings: toRendererSettings(settings.profile, settings.operatorApiToken),
    profileHealth: health,
    profilePath: path,
    profileLockKind: lockKind,
    githubGate: gate.state(),
    readiness: report?.vendors ?? null,
    readinessMeta: meta,
  };
}

function preflightOf({ runner, brainNews, graphWarming }: Desktop, facts: PreflightFacts): Preflight {
  const status = runner?.getStatus();
  // Without a runner this stays undefined as a whole, so the preflight never sees a supervisor
  // that has a sandbox answer but no status.
  const supervisor = status && { ...status, sandboxAvailability: describeSandboxAvailability() };
  const preflight = buildCapabilityPreflight({ ...facts, supervisor });
  // Copied, so that the push below doesn't change the list that buildCapabilityPreflight returned.
  const degradations: Preflight["degradations"] = [...preflight.degradations];
  if (graphWarming) {
    degradations.push({
      code: "GRAPH_DEGRADED",
      surface: "brain",
      severity: "info",
      reason: graphWarming.label,
      nextAction: "Graph readiness is checked automatically.",
    });
  }
  return { ...preflight, brainBoot: brainNews.boot, degradations };
}

/** The sign-in that the settings hold, while the brain can't tell of it. */
export function storedGitHubStatus(credential: GitHubCredential | undefined, now = Date.now()): GitHubStatus {
  // Tells whether a sign-in is possible at all, independent of whether there is one.
  const configured = isGitHubClientId(process.env.ZOVA_GITHUB_CLIENT_ID);
  if (!credential) return { configured, connected: false };
  const { login, expiresAt, refreshExpiresAt } = credential;
  // A missing end counts as valid for good. A date that can't be parsed gives NaN, which is never
  // greater than `now`, so it counts as expired.
  const isValid = (end: string | undefined) => !end || Date.parse(end) > now;
  // An expired sign-in still counts as connected while it can be renewed: if access ended an hour
  // ago and the refresh token lasts until tomorrow, `connected` is true; without a refresh token
  // it is false.
  const canRenew = credential.refreshToken !== undefined && isValid(refreshExpiresAt);
  return { configured, connected: isValid(expiresAt) || canRenew, login, ...(expiresAt && { expiresAt }) };
}

const isPending = ({ status }: { status: string }) => status === "pending";
const isProposed = ({ status }: { status: string }) => status === "proposed";
const isRoot = ({ parentJobId }: { parentJobId: string | null }) => parentJobId === null;
