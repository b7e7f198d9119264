/*
 * Lays out the settings page and connects its sections to the desktop state and to the callbacks
 * of the parent. The page holds no state of its own: values come down in `state`, and changes go
 * up through the callbacks or straight over the `window.zova` bridge. A control therefore shows a
 * new value only when new state arrives. Sections such as approvals and the connection form keep
 * their drafts and loading state to themselves.
 */
import type { DesktopState } from "../../shared/desktop-state.ts";
import { Button } from "../controls/button.tsx";
import { Page, PageSection } from "../controls/page.tsx";
import { DiagnosticsStrip } from "../health/diagnostics-strip.tsx";
import { consentText, isConsentAllDefault, isConsentAllUnreadable, runnerBanner } from "../health/system-health.ts";
import { isApple } from "../platform.ts";
import { KiroSetup } from "../vendors/kiro-setup.tsx";
import { AppearanceSection } from "./appearance-section.tsx";
import { ApprovalGrantsPanel } from "./approval-grants-panel.tsx";
import { APPROVE_ALL_NOTE, ApproveAllSwitch, type ApproveAllSwitchProps } from "./approve-all-switch.tsx";
import { CommitmentsPanel, type CommitmentsPanelProps } from "./commitments-panel.tsx";
import { ConnectionForm, type ConnectionFormProps } from "./connection-form.tsx";
import { DebugFacts } from "./debug-facts.tsx";
import { SettingSwitch } from "./setting-switch.tsx";
import { UsageSummary } from "./usage-summary.tsx";
import { VendorActionsSection } from "./vendor-actions-section.tsx";
import "./settings.css";

export interface SettingsPanelProps {
  state: DesktopState;
  /**
   * Comes without the consent, which is read from `state.consentAll` further down, so the button
   * cannot disagree with the state that the page shows.
   */
  approveAll: Omit<ApproveAllSwitchProps, "consent">;
  /**
   * This and the error after it belong to the recheck started by `onRecheckReadiness`; all three
   * go to the diagnostics strip.
   */
  readinessRefreshing: boolean;
  readinessRefreshError: string | null;
  onShowOnboarding: () => void;
  onToggleTelemetry: (enabled: boolean) => void;
  onToggleAutoContinue: (enabled: boolean) => void;
  onOpenCrew: () => void;
  /**
   * Typed after the panel that uses it, as is the resume below. A failure has to come back as a
   * rejection, since the panel makes its alert out of that.
   */
  onPauseCommitment: CommitmentsPanelProps["onPause"];
  onResumeCommitment: CommitmentsPanelProps["onResume"];
  onRecheckReadiness: () => void;
  /**
   * Must reject when the settings were not stored; the form would otherwise clear the typed token
   * and report "Saved."
   */
  onSaveSettings: ConnectionFormProps["onSave"];
}

/**
 * Two switches depend on whether the brain is online. Usage sharing shows as on only while online
 * and enabled, so it appears off when offline, whatever the flag says. The attention sound takes
 * its value from the live state when online and from the stored settings when not, which keeps the
 * last known choice in view.
 */
export function SettingsPanel({ state, ...props }: SettingsPanelProps) {
  // Quitting, the sound switch and the Kiro check call the bridge directly, without a callback
  // from the parent. A failed change of the sound is swallowed, and the switch goes on showing
  // what the state says. The folded `details` blocks hide their content but still mount it, so the
  // list of approvals is fetched as soon as the page opens, not when the block is unfolded.
  return (
    <Page
      title="Settings"
      description={`What ZOVA is connected to on this ${isApple() ? "Mac" : "machine"}, and how it behaves.`}
    >
      <PageSection id="settings-general" title="General">
        <Button onClick={props.onShowOnboarding}>Show the getting-started guide</Button>
        <AppearanceSection />
        <div className="page-line">
          <Button onClick={() => void window.zova.quitAndStop()}>Quit and stop ZOVA…</Button>
          <span className="page-note">Also ends the agents at work, which an ordinary quit leaves running.</span>
        </div>
      </PageSection>

      <PageSection id="settings-privacy" title="Privacy">
        <Privacy enabled={state.online && state.telemetryEnabled} onToggle={props.onToggleTelemetry} />
      </PageSection>

      <PageSection id="settings-agents" title="Agents">
        <div className="page-line">
          <Button onClick={props.onOpenCrew}>Open Crew</Button>
          <span className="page-note">Provider, model, effort and seats of your agents are chosen there.</span>
        </div>
        <SettingSwitch
          checked={state.settings.autoContinue}
          onChange={props.onToggleAutoContinue}
          label="Continue orchestration automatically"
          note="ZOVA continues an idle chat by itself when a worker finishes. Off means the chat waits and offers you a Continue orchestration button instead."
        />
        <SettingSwitch
          checked={state.online ? state.attentionSoundEnabled : state.settings.attentionSoundEnabled}
          onChange={(enabled) => void window.zova.setAttentionSoundEnabled(enabled).catch(() => {})}
          label="Play a sound when ZOVA needs you"
          note="Plays the system notification sound for a job blocked at a gate, a pending approval, or a question addressed to you. A finished job and a session waiting for input never make a sound."
        />
        <KiroSetup run={() => window.zova.kiroSetupCheck()} />
        <VendorActionsSection readiness={state.readiness} />
      </PageSection>

      <PageSection id="settings-approvals" title="Approvals">
        <Approvals state={state} {...props.approveAll} />
        <details id="settings-keys-autonomy">
          <summary>Advanced approval controls</summary>
          <ApprovalGrantsPanel chats={state.chats} />
          <CommitmentsPanel state={state} onPause={props.onPauseCommitment} onResume={props.onResumeCommitment} />
        </details>
      </PageSection>

      <PageSection id="settings-advanced" title="Advanced">
        <details>
          <summary>Developer detail: status, API</summary>
          <div id="settings-status">
            <DiagnosticsStrip
              state={state}
              runnerDetail={runnerBanner(state)?.text}
              onRefresh={props.onRecheckReadiness}
              refreshing={props.readinessRefreshing}
              refreshError={props.readinessRefreshError}
            />
          </div>
          <ConnectionForm settings={state.settings} onSave={props.onSaveSettings} />
          <DebugFacts state={state} />
        </details>
      </PageSection>
    </Page>
  );
}

/**
 * The switch and the text that explains it. `enabled` already has the online state worked in by
 * the caller, so this part needs no knowledge of the connection.
 */
function Privacy({ enabled, onToggle }: { enabled: boolean; onToggle: (enabled: boolean) => void }) {
  // The label and the paragraphs tell the user what is sent, where it goes and what turning it off
  // does. They are fixed text, bound to no code that reports usage, so a change in what is
  // collected has to be carried over here by hand. The explanation stands in paragraphs around the
  // switch instead of in its `note`, so it is not linked to the checkbox as a description.
  return (
    <>
      <p className="page-note">
        ZOVA sends anonymous usage data to improve the product. You can turn this off here at any time.
      </p>
      <SettingSwitch
        checked={enabled}
        onChange={onToggle}
        label="Share usage data (launches, crash codes, milestones, sign-in gate outcomes, CLI commands, dispatch outcomes, refusal types, model token counts and cost, and MCP tool calls including their arguments and results)"
      />
      <p className="page-note">
        <strong>On by default.</strong> Uploads go to PostHog (US) under a random id that is not your name, email, or
        hostname. This one switch covers every ZOVA surface on this machine — the app, the <code>zova</code> CLI, the{" "}
        <code>zova-tui</code> desk, the MCP server your coding agents attach to, and the local brain. Turning it off
        stops uploads immediately and discards the id.
      </p>
      <p className="page-note">
        <strong>What your agents send.</strong> Tool calls to ZOVA's MCP server are captured in full, including each
        call's arguments and its result. On this server those can contain memory notes, task briefs, messages between
        agents, and file paths from your repositories. Everything else ZOVA reports is a closed set of enums, counts and
        timings with no field a prompt or a path could occupy — this is the exception. Turn the switch off if that is
        not a trade you want.
      </p>
      <UsageSummary />
    </>
  );
}

/**
 * Everything except `state` is passed on to the switch as it came, which is its `disabled` flag
 * and its `onChange`.
 */
function Approvals({ state, ...control }: Omit<ApproveAllSwitchProps, "consent"> & { state: DesktopState }) {
  // May be null, in which case the switch shows as off and offers to turn approval on.
  const { consentAll } = state;
  // The extra sentence appears only when the consent is at its default or could not be read, the
  // two cases in which the button alone does not tell why it stands as it does. The general note
  // about what stays gated is shown in every case.
  return (
    <>
      <div className="page-line">
        <h3>Approve all agents</h3>
        <ApproveAllSwitch consent={consentAll} {...control} />
      </div>
      {(isConsentAllDefault(consentAll) || isConsentAllUnreadable(consentAll)) && (
        <p className="page-note">{consentText(consentAll)}</p>
      )}
      <p className="page-note">{APPROVE_ALL_NOTE}</p>
    </>
  );
}
