/*
 * Chooses the screen for a panel kind and joins each panel to its data and actions. PanelScreen
 * takes the desktop state from the app state and passes it down, so the screens can rely on its
 * being there. Changes go out through the bridge or through shared action functions. Some failures
 * are shown here as a notice, while other calls return their promise to the panel that made them.
 */
import type { ComponentType } from "react";
import { useMemo } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import { scopeDesktopStateToChat } from "../chat/chat-scope.ts";
import { CrewPanel } from "../crew/crew-panel.tsx";
import { DecisionsPanel } from "../decisions/decisions-panel.tsx";
import { requestOnboardingReopen } from "../onboarding/onboarding-rules.ts";
import { SettingsPanel } from "../settings/settings-panel.tsx";
import { SettingsProfileBanner } from "../settings/settings-profile-banner.tsx";
import { removeStored } from "../storage.ts";
import { TimelinePanel } from "../timeline/timeline-panel.tsx";
import { ONBOARDED_KEY, type PanelKind } from "./app-state.ts";
import { type App, applied } from "./create-app.ts";
import { applyPreset, crewOf, saveCrew, stepSeats } from "./crew-actions.ts";
import { answerQuestion, answerQuestionSet, approveAll, reviewApproval } from "./decision-actions.ts";
import { navigate } from "./navigation.ts";
import { showFailure } from "./notices.ts";
import { useApp, useAppState } from "./use-app.ts";
import { useModelCatalog } from "./use-model-catalog.ts";
import { useReadinessCheck } from "./use-readiness-check.ts";

interface ScreenProps {
  state: DesktopState;
}

/**
 * The Record type demands a screen for each panel kind, so a new kind does not compile until it is
 * listed here. The screens are function declarations and can be named before they appear.
 */
const SCREENS: Record<PanelKind, ComponentType<ScreenProps>> = {
  control: ControlScreen,
  crew: CrewScreen,
  settings: SettingsScreen,
  timeline: TimelineScreen,
};

/** The panels of the window, each joined to what it shows and changes. */
export function PanelScreen({ kind }: { kind: PanelKind }) {
  const state = useAppState(({ desktop }) => desktop);
  const Screen = SCREENS[kind];
  // Without a desktop state nothing is drawn, which spares the screens a null check.
  return state && <Screen state={state} />;
}

function ControlScreen({ state }: ScreenProps) {
  const app = useApp();
  return (
    <DecisionsPanel
      state={state}
      approveAll={useApproveAll()}
      onReview={(approvalId) => reviewApproval(app, approvalId)}
      onAnswer={(answer) => answerQuestion(app, answer)}
      onAnswerSet={(answer) => answerQuestionSet(app, answer)}
    />
  );
}

function CrewScreen({ state }: ScreenProps) {
  const app = useApp();
  // The model catalog follows the orchestrator's vendor in the current crew, so a change of that
  // vendor asks for another catalog.
  const { catalog } = useModelCatalog(useAppState(crewOf).orchestratorVendor);
  const fleetError = useAppState((one) => one.fleetError);
  return (
    <CrewPanel
      state={state}
      modelCatalog={catalog}
      fleetError={fleetError}
      onSave={(crew) => void showFailure(app, saveCrew(app, crew), "The crew could not be saved")}
      onStepSeats={(lane, step) => void stepSeats(app, lane, step)}
      onApplyPreset={(presetId) => applyPreset(app, presetId)}
      {...useReadinessCheck()}
    />
  );
}

function TimelineScreen({ state }: ScreenProps) {
  const chat = useAppState((one) => one.chat);
  // Scoping goes over several lists, so the result is kept until the desktop state or the chat
  // changes. Jobs, proposals and tasks are passed along with the events, though the panel receives
  // the events alone.
  const events = useMemo(() => {
    const { dispatchJobs: jobs, workflowProposals: proposals, approvals, auditEvents, tasks } = state;
    return scopeDesktopStateToChat({ chat, jobs, proposals, approvals, auditEvents, tasks }).auditEvents;
  }, [state, chat]);
  return <TimelinePanel events={events} />;
}

function SettingsScreen({ state }: ScreenProps) {
  const app = useApp();
  const { zova } = app;
  // For the plain switches, whose promise is dropped here. A failure appears as "The setting could
  // not be saved: " and the reason. Saving the form, repairing the profile and pausing or resuming
  // hand their promise back to the component instead, which learns the outcome itself.
  const set = (change: Promise<unknown>) =>
    void showFailure(app, applied(app, change), "The setting could not be saved");
  return (
    <>
      <SettingsProfileBanner profile={state} onRepair={(choice) => applied(app, zova.repairSettingsProfile(choice))} />
      <SettingsPanel
        state={state}
        approveAll={useApproveAll()}
        onShowOnboarding={() => showGettingStarted(app)}
        onToggleTelemetry={(enabled) => set(zova.setTelemetryEnabled(enabled))}
        onToggleAutoContinue={(enabled) => set(zova.setAutoContinue(enabled))}
        onSaveSettings={(settings) => applied(app, zova.saveSettings(settings))}
        onOpenCrew={() => navigate(app, "crew")}
        onPauseCommitment={({ kind, id }) => applied(app, zova.pauseAutonomyCommitment({ kind, id }))}
        onResumeCommitment={(jobId) => applied(app, zova.resumeObjectiveLoop({ jobId }))}
        {...useReadinessCheck()}
      />
    </>
  );
}

/**
 * The control and settings screens share this hook, so both switches are locked by the same
 * conditions.
 */
function useApproveAll() {
  const app = useApp();
  // A missing desktop state makes online undefined, which disables the switch just as an outage
  // does. It is also locked while a consent is being saved, so a second change cannot start from
  // it meanwhile.
  const disabled = useAppState(({ desktop, savingConsent }) => !desktop?.online || savingConsent);
  return { disabled, onChange: (enabled: boolean) => void approveAll(app, enabled) };
}

/**
 * Takes back what dismissing the onboarding wrote, in storage as well as in the state. Clearing
 * the state alone would leave the stored mark behind.
 */
function showGettingStarted({ state }: App): void {
  removeStored(ONBOARDED_KEY);
  requestOnboardingReopen();
  state.set({ onboardingDismissed: false, onboardingRequested: true });
}
