/*
 * Connects what the windows ask to the code that answers it. registerRequests puts the short
 * handlers on the request table itself, then hands the same table and desktop to every registrar
 * in chatFeatures, and finally registers settings and the continuation without sign-in, which get
 * callbacks into the running desktop instead of the desktop itself. Those callbacks decide whether
 * the runner restarts at once or waits for running jobs.
 */
import { listCustomAgents } from "@zova/client/custom-agents";
import { registerAgentControl } from "../lib/agent-control.ts";
import { registerPresets } from "../lib/apply-preset.ts";
import { registerApprovalDecisions } from "../lib/approval-decisions.ts";
import { registerAutoContext } from "../lib/auto-context.ts";
import { registerAutonomyCommitments } from "../lib/autonomy-commitments.ts";
import { registerChatLifecycle } from "../lib/chat-lifecycle.ts";
import { registerContinueOnLane } from "../lib/continue-on-lane.ts";
import { registerCrewTopology } from "../lib/crew-topology.ts";
import { registerDispatchControl } from "../lib/dispatch-control.ts";
import { runFirstTask } from "../lib/first-task.ts";
import { registerContinueWithoutSignIn } from "../lib/github-gate.ts";
import { registerKiroSetupCheck } from "../lib/kiro-setup-check.ts";
import { publishLaneDefaults } from "../lib/lane-settings.ts";
import { registerMissionFork } from "../lib/mission-fork.ts";
import { registerOrchestratorTurns } from "../lib/orchestrator-turns.ts";
import { pickWorkspace } from "../lib/pick-workspace.ts";
import { registerQuestionAnswers } from "../lib/question-answers.ts";
import { registerManagedSessionReads } from "../lib/renderer-managed-session-feed.ts";
import { registerStreamReads } from "../lib/renderer-stream-scope.ts";
import { normalizeFullAutoVendors } from "../lib/settings.ts";
import { registerSettingsRequests } from "../lib/settings-ipc.ts";
import { registerShipGate } from "../lib/ship-gate.ts";
import { publishStandingConsent } from "../lib/standing-consent.ts";
import { registerTaskHandoffs } from "../lib/task-handoffs.ts";
import { registerTerminalLinks } from "../lib/terminal-links.ts";
import { registerVendorModels } from "../lib/vendor-models.ts";
import { registerWorkflowProposals } from "../lib/workflow-proposals.ts";
import { collectState } from "./collect-state.ts";
import type { Desktop } from "./context.ts";
import { restartMonitors } from "./monitors.ts";
import { restartRunner, restartRunnerForEnvPreference } from "./runner-link.ts";

/** What the windows ask about chats, the work in them and its decisions. */
export const chatFeatures = [
  registerChatLifecycle,
  registerOrchestratorTurns,
  registerStreamReads,
  registerManagedSessionReads,
  registerDispatchControl,
  registerAutonomyCommitments,
  registerAgentControl,
  registerAutoContext,
  registerTaskHandoffs,
  registerContinueOnLane,
  registerMissionFork,
  registerApprovalDecisions,
  registerQuestionAnswers,
  registerShipGate,
  registerWorkflowProposals,
  registerCrewTopology,
  registerVendorModels,
  registerPresets,
  registerKiroSetupCheck,
  registerTerminalLinks,
];

/** Everything that a window can ask, behind the sign-in gate. */
export function registerRequests(desktop: Desktop): void {
  // These are taken once, at registration. The client, the main window and the rest are read
  // through desktop on each request, so a handler works with what they are at that moment.
  const { shell, gate, settings, dataDir, recordEvent, requests } = desktop;
  const { handle } = requests;

  handle("getState", () => collectState(desktop));
  // Shared by the two requests below, so both open the same picker over the current main window.
  const pickFolder = () => pickWorkspace(shell, desktop.client, desktop.mainWindow);
  handle("pickFolder", pickFolder);
  handle("runFirstTask", async () => {
    // The picker's answer goes on unchanged, and the first task starts only after the picker is
    // done.
    const folder = await pickFolder();
    return runFirstTask(desktop.client, folder);
  });
  handle("quitAndStop", () => desktop.quit({ stopRuntime: true }));
  // A refresh without a report answers null.
  handle("refreshReadiness", async () => (await desktop.readiness.refresh()).report?.vendors ?? null);
  handle("setFleet", ({ counts }) => desktop.client.setFleet(counts));
  handle("setFleetResizerFrozen", ({ frozen }) => desktop.client.setFleetResizer(frozen));
  // Only a literal true gives consent: 1, "true" or a missing value counts as false.
  handle("setFullAuto", ({ enabled }) => desktop.consent.set(enabled === true));
  // The list comes from a window, so it is normalized before it is published.
  handle("setFullAutoVendors", ({ vendors }) =>
    publishStandingConsent(desktop.client, normalizeFullAutoVendors(vendors, false)),
  );
  handle("listCustomAgents", () => listCustomAgents(dataDir));

  // Each registrar is called with the same two arguments; one that needs anything else is
  // registered by itself below.
  for (const register of chatFeatures) register(requests, desktop);

  registerSettingsRequests(requests, {
    settings,
    recordEvent,
    collectState: () => collectState(desktop),
    // The connection changes first, then the monitors and the runner start anew on it. This runner
    // restart doesn't wait for jobs in flight, unlike the one for a preference, and it also clears
    // a restart that was still waiting.
    reconnect() {
      desktop.reconnect();
      restartMonitors(desktop);
      void restartRunner(desktop);
    },
    restartRunnerForEnvPreference: (why) => restartRunnerForEnvPreference(desktop, why),
    // The profile's crew is read when the callback runs, not at registration.
    publishCrew: (crew) => publishLaneDefaults(desktop.client, crew, settings.profile.crew),
  });
  registerContinueWithoutSignIn(requests, {
    dataDir,
    gate,
    // The runner takes its auto-continue setting from the gate when it starts, so an opened gate
    // reaches it only through a restart. With 2 jobs in flight that restart waits until a count of
    // 0.
    onOpened() {
      restartMonitors(desktop);
      restartRunnerForEnvPreference(desktop, "sign-in change");
    },
  });
  // Stays behind all registrations above, so that it meets the full set of handlers.
  requests.refuseUnbuilt();
}
