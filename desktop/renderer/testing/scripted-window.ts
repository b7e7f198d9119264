// A scripted desktop for the whole window: /testing/window.html?scene=busy&light. Scenes: fresh, first, busy, many.
import "../zod-without-eval.ts";
import type { LaneEvent } from "@zova/contracts/events/lane-event";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { answerStreams, CONVERSATION, record } from "./chat-records.ts";
import { agent, approval, chat, job, onlineState, readiness } from "./desktop-fixtures.ts";
import { installFakeBridge } from "./fake-bridge.ts";

declare global {
  interface Window {
    /** How often React has changed the page. */
    commits: number;
    /** When the desk first stood there. */
    deskAt?: number;
  }
}
// The count has to start as a number, because the hook below only increments it and undefined++
// would give NaN.
window.commits = 0;
// React looks for this global while its renderer module loads, so the hook must be in place before
// the window's React code is evaluated. It lets the page count commits without any change to the
// components.
Object.assign(window, {
  __REACT_DEVTOOLS_GLOBAL_HOOK__: {
    supportsFiber: true,
    // React keeps the returned number as the renderer's id and passes it back with later hook
    // calls.
    inject: () => 1,
    onCommitFiberRoot() {
      window.commits++;
      // React calls the hook after it has changed the DOM, so the first commit that brings in the
      // status bar is the one that finds it. The time is in milliseconds since the page began to
      // load. Once set, it stays, and later commits skip the query.
      if (!window.deskAt && document.querySelector(".status-bar")) window.deskAt = performance.now();
    },
    onCommitFiberUnmount() {},
    onPostCommitFiberRoot() {},
  },
});

const query = new URLSearchParams(location.search);
// Only the presence of the parameter counts, not its value. With both given, light wins; with
// neither, an earlier stored choice stays in force.
if (query.has("light") || query.has("dark")) {
  // The appearance boot reads the same key, so this has to be written before the window's own code
  // starts.
  localStorage.setItem("zova.deskTheme", query.has("light") ? "light" : "dark");
}

/**
 * Counts back from the moment of the call: ago(40) is an ISO time forty minutes before the scene
 * is built, so ages look the same whenever the page is opened.
 */
const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

/**
 * Covers three conditions: two rows with the fixture's defaults, one signed out with a hint, and
 * two that aren't installed.
 */
const AGENTS = [
  readiness("claude-code"),
  readiness("codex"),
  readiness("cursor", { authenticated: false, authState: "signed-out", detail: "Signed out", fixHint: "cursor login" }),
  readiness("opencode", { installed: false, authenticated: false, authState: "signed-out", detail: "not found" }),
  readiness("kiro", { installed: false, authenticated: false, authState: "signed-out", detail: "not found" }),
];

/**
 * Scenes are functions, so only the chosen one is built and its times are fresh.
 */
const SCENES: Record<string, () => DesktopState> = {
  fresh: () =>
    onlineState({
      readiness: AGENTS.map((row) => ({ ...row, installed: false, authenticated: false, fixHint: undefined })),
    }),
  first: () => onlineState({ readiness: AGENTS }),
  busy,
  // A long list, newest first: index 0 gives c1 with the present time, index 999 gives c1000, 999
  // minutes old.
  many: () =>
    onlineState({
      readiness: AGENTS,
      chats: Array.from({ length: 1000 }, (_, index) =>
        chat(`c${index + 1}`, { title: `Session ${index + 1}`, updatedAt: ago(index) }),
      ),
    }),
};

/**
 * Lane and task are fixed, so each event made here belongs to codex and chat c1.
 */
function event(id: string, kind: LaneEvent["kind"], message: string, timestamp: string): LaneEvent {
  return { id, kind, laneId: "codex", taskId: "c1", message, timestamp, metadata: {} };
}

/**
 * The records refer to each other by id, so change an id in all its places. Agent a1 works on job
 * j1, which has r1 as its parent and belongs to chat c1; approval p1 belongs to the waiting job j2
 * in chat c2.
 */
function busy(): DesktopState {
  const in_ = (folder: string) => `/home/ada/work/${folder}`;
  // Shared by the two orchestrator jobs, r1 and r3. It's spread first, so a field written after it
  // would win.
  const root = { capabilityMode: "orchestrator", vendor: "claude-code", role: "orchestrator" };
  return onlineState({
    readiness: AGENTS,
    chats: [
      chat("c1", { title: "Drafts vanish on the settings page", workspacePath: in_("orbit"), updatedAt: ago(3) }),
      chat("c2", { title: "Release 0.4", workspacePath: in_("orbit"), updatedAt: ago(40) }),
      chat("c3", { title: "Why is the import slow?", workspacePath: in_("orbit"), updatedAt: ago(190) }),
      chat("c4", { title: "New landing page", workspacePath: in_("site"), updatedAt: ago(2000) }),
      chat("c5", { title: "Spike: offline maps", workspacePath: in_("atlas"), updatedAt: ago(9000) }),
    ],
    archivedChats: [chat("old", { title: "First steps", status: "archived", workspacePath: in_("site") })],
    fleet: {
      counts: { codex: 2, "claude-code": 1 },
      agents: [agent("a1", { status: "working", currentJobId: "j1" })],
    },
    dispatchJobs: [
      job("j1", {
        chatId: "c1",
        taskId: "c1",
        parentJobId: "r1",
        role: "implementer",
        brief: "Write a test that shows how the draft is lost",
        currentActivity: "Running the tests",
        createdAt: ago(4),
        startedAt: ago(4),
      }),
      job("j2", {
        chatId: "c2",
        taskId: "c2",
        parentJobId: "r2",
        vendor: "cursor",
        role: "reviewer",
        waitingApproval: true,
        createdAt: ago(22),
        startedAt: ago(22),
      }),
      job("r1", { ...root, chatId: "c1", taskId: "c1", status: "done", createdAt: ago(30), endedAt: ago(3) }),
      job("r3", { ...root, chatId: "c3", taskId: "c3", status: "failed", createdAt: ago(200), endedAt: ago(190) }),
    ],
    approvals: [
      approval("p1", {
        taskId: "c2",
        chatId: "c2",
        jobId: "j2",
        requestedBy: "cursor",
        toolName: "Shell",
        reason: "Publishes version 0.4.0 to the package registry.",
        evidence: {
          action: "Bash",
          scope: in_("orbit"),
          riskLevel: "unknown",
          impactIfApproved: "This command runs once on your machine.",
          payloadDigest: "a".repeat(64),
          details: { command: "npm publish --access public" },
        },
        createdAt: ago(12),
      }),
      approval("p2", {
        kind: "gate",
        taskId: "c5",
        chatId: "c5",
        requestedBy: "claude-code",
        gateTag: "[gate:apply_workflow runId=w1 proposal=4f1d8c02aa57]",
        reason: "Maps that work without a network, first for one city.",
        evidence: {
          steps: [
            { stepKey: "1", title: "Measure the tiles", brief: "How large is one city at zoom 14?", laneKey: "codex" },
            { stepKey: "2", title: "Choose the city", brief: "Vienna or Graz?", role: "human" },
            {
              stepKey: "3",
              title: "Keep the tiles on disk",
              brief: "Write a cache with a fixed size.\nThe oldest tile goes first.",
              role: "implementer",
              laneKey: "claude-code",
              gate: "gate",
            },
          ],
        },
        createdAt: ago(5),
      }),
    ],
    auditEvents: [
      event("e4", "task.started", "Write a test that shows how the draft is lost", ago(4)),
      event("e3", "approval.auto", "Codex may use Bash", ago(9)),
      event("e2", "task.blocked", "The registry wants a new sign-in.", ago(30)),
      event("e1", "task.completed", "The draft is kept in a map that the settings page never reads.", ago(64)),
    ],
    questions: [
      {
        id: "q1",
        taskId: "c4",
        jobId: "j9",
        askedByVendor: "codex",
        status: "open",
        askedAt: ago(60),
        subject: "Which colour leads?",
        body: "The brand sheet has two blues. Which of them is for buttons?",
      },
    ],
  });
}

// There are two fallbacks: a missing scene parameter becomes "busy", and a name that isn't in the
// table gives the busy function itself. The trailing call then builds the state.
installFakeBridge((SCENES[query.get("scene") ?? "busy"] ?? busy)(), {
  // Only chat c1 and run j1 have a recorded conversation; a request for another one gets an empty
  // list.
  streams: (asked) => (asked.taskId === "c1" || asked.runId === "j1" ? answerStreams(record(CONVERSATION), asked) : []),
  listVendorModels: () => ({ models: [], source: "registry" }),
  resolveVendorModel: ({ vendor = "codex" }) => ({ vendor, state: "unreported", model: null }),
});

/** Built as the script that runs before a page, it takes the real bridge's place. */
export function expose(): void {}
