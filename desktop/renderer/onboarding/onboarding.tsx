/*
 * Shows the guide as a modal that leads from finding an agent to running a first task. Readiness
 * comes in as props and is turned into a state on each render; the body then shows a probe
 * message, the list of agents to choose from, manual steps or the steps of each agent. Component
 * state holds only what the guide itself does: a recheck or task under way, the last outcome, and
 * whether the step was skipped. Closing it means two things, depending on whether any agent is
 * both installed and signed in.
 */
import type { VendorReadiness } from "@zova/contracts/fleet/vendor-readiness";
import { useEffect, useId, useState } from "react";
import type { ReadinessMeta } from "../../shared/desktop-state.ts";
import type { FirstTaskResult } from "../../shared/requests.ts";
import { Button } from "../controls/button.tsx";
import { CheckboxField } from "../controls/checkbox.tsx";
import { InlineCode } from "../controls/inline-code.tsx";
import { Modal } from "../controls/modal.tsx";
import { reasonOf } from "../reason-of.ts";
import { useAttempt } from "../use-attempt.ts";
import { isChecking } from "../vendors/lane-status.ts";
import { ConnectCard } from "./connect-card.tsx";
import { FirstAgentStep } from "./first-agent-step.tsx";
import {
  type FirstTaskOutcome,
  firstTaskOutcome,
  lanesLine,
  onOnboardingReopen,
  readFirstAgentSkip,
  setFirstAgentSkip,
} from "./onboarding-rules.ts";
import { buildOnboardingState } from "./onboarding-state.ts";
import "./onboarding.css";

export interface OnboardingProps {
  /**
   * Null both while the first check runs and when it failed; `readinessMeta` tells the two apart.
   */
  readiness: readonly VendorReadiness[] | null;
  readinessMeta: ReadinessMeta;
  telemetryEnabled: boolean;
  /** False while the settings can't be saved. */
  telemetryWritable: boolean;
  onToggleTelemetry: (enabled: boolean) => Promise<unknown>;
  /**
   * May fail in two ways, with a result that isn't ok or by rejecting; the guide shows either one.
   */
  onRunFirstTask: () => Promise<FirstTaskResult>;
  onRecheck: () => Promise<unknown>;
  recheckError: string | null;
  onDismiss: () => void;
}

/** From a fresh machine to the first finished task. */
export function Onboarding(props: OnboardingProps) {
  const { readiness, readinessMeta, onRunFirstTask, onRecheck, recheckError, onDismiss } = props;
  const titleId = useId();
  // Passed as a function, so storage is read once on mount and not on every render.
  const [skipped, setSkipped] = useState(readFirstAgentSkip);
  const [checking, setChecking] = useState(false);
  // Set once a recheck has ended, so the guide can confirm it even when nothing has changed.
  const [checked, setChecked] = useState(false);
  const [running, setRunning] = useState(false);
  const [outcome, setOutcome] = useState<FirstTaskOutcome | null>(null);
  // Stays subscribed while the guide is skipped, because the component is still mounted when it
  // returns null. Without this it couldn't come back before the next mount.
  useEffect(() => onOnboardingReopen(() => setSkipped(readFirstAgentSkip())), []);

  // Null or an empty list doesn't count as having no agent; that takes at least one row and none
  // that is both installed and signed in.
  const noAgent = !!readiness?.length && !readiness.some((row) => row.installed && row.authenticated);
  // Must stay below the hooks, which have to run in every render. Once an agent is connected the
  // old skip no longer hides the guide.
  if (noAgent && skipped) return null;

  const probing = readiness === null && isChecking(readinessMeta);
  // Undefined stands for a check still running and null for one that gave nothing, which brings up
  // the manual steps.
  const state = buildOnboardingState(probing ? undefined : readiness);
  const dismiss = () => {
    // With an agent, or with readiness unknown, the owner is told. Without one the step is only
    // put off for this session, and `onDismiss` isn't called.
    if (!noAgent) return onDismiss();
    setSkipped(true);
    setFirstAgentSkip();
  };
  const recheck = async () => {
    setChecking(true);
    // Takes down the confirmation of the previous check while the new one runs.
    setChecked(false);
    // The rejection has to be caught here, or the button would stay disabled at "Checking…".
    await onRecheck().catch(() => {}); // Its reason comes back as `recheckError`.
    setChecking(false);
    setChecked(true);
  };
  const runFirstTask = async () => {
    setRunning(true);
    // The old outcome goes first, so a failure from the last try doesn't stand beside a running
    // task.
    setOutcome(null);
    try {
      // A canceled run gives null, which leaves the footer without a message.
      setOutcome(firstTaskOutcome(await onRunFirstTask()));
    } catch (error) {
      setOutcome({ tone: "error", text: reasonOf(error, "could not start your first task") });
    }
    // Reached after success and failure alike, since the catch above doesn't throw again.
    setRunning(false);
  };

  return (
    <Modal sticky onClose={dismiss} scrimClassName="onboarding" className="onboarding-card" aria-labelledby={titleId}>
      <header>
        <p className="onboarding-brand">
          <img src="./assets/zova-mark.svg" alt="" />
          ZOVA
        </p>
        <h2 id={titleId}>{state.headline}</h2>
        <p>{probing ? "Looking for the agent CLIs you already have installed." : state.subhead}</p>
      </header>
      <div className="onboarding-body">
        <TelemetryChoice {...props} />
        {state.vendors.length > 0 && (
          <p role="status" className="onboarding-lanes">
            {lanesLine(state)}
          </p>
        )}
        {state.canDispatch && (
          <p>Onboarding ends only after a completed task and captured memory, not when a vendor merely connects.</p>
        )}
        {probing ? (
          <div role="status">
            <h3>Checking your agents…</h3>
            <p>ZOVA is running each vendor CLI's own install and sign-in check. This takes a few seconds.</p>
          </div>
        ) : noAgent ? (
          <FirstAgentStep readiness={readiness} />
        ) : state.phase === "unavailable" ? (
          <ol className="onboarding-manual">
            {state.manualSteps.map((step) => (
              <li key={step}>
                <InlineCode text={step} />
              </li>
            ))}
          </ol>
        ) : (
          <ul>
            {state.vendors.map((vendor) => (
              <ConnectCard key={vendor.vendor} step={vendor} />
            ))}
          </ul>
        )}
      </div>
      <footer>
        {recheckError && <p role="alert">{recheckError}</p>}
        {noAgent && checked && !recheckError && (
          <p role="status">Readiness checked. Install and sign in to one agent to continue.</p>
        )}
        {outcome && <p role={outcome.tone === "error" ? "alert" : "status"}>{outcome.text}</p>}
        <div className="onboarding-actions">
          <Button variant="ghost" onClick={dismiss}>
            Skip for now
          </Button>
          <Button
            variant={noAgent ? "default" : "outline"}
            data-autofocus={state.canDispatch ? undefined : ""}
            disabled={checking || running}
            onClick={recheck}
          >
            {checking ? "Checking…" : noAgent ? "Check again" : "Re-check"}
          </Button>
          {!noAgent && (
            <Button
              variant="default"
              data-autofocus=""
              disabled={!state.canDispatch || running}
              title={
                state.canDispatch
                  ? "Pick a folder, ZOVA seeds a tiny sample task and runs it so you see the whole loop"
                  : "Connect at least one agent first"
              }
              onClick={runFirstTask}
            >
              {firstTaskLabel({ running, probing, canDispatch: state.canDispatch })}
            </Button>
          )}
        </div>
      </footer>
    </Modal>
  );
}

function firstTaskLabel(now: { running: boolean; probing: boolean; canDispatch: boolean }): string {
  // Running is tested first because an agent can still be ready for dispatch while the task runs.
  if (now.running) return "Running task + capturing memory…";
  if (now.canDispatch) return "Run your first task";
  // Tells a check still under way from one that found no agent fit for the task; the button is
  // disabled in both cases.
  return now.probing ? "Checking your agents…" : "Connect an agent to start";
}

/**
 * The notice is shown even when the setting can't be saved; only the checkbox is left out then.
 * The box shows the value from the props, so it changes only when the owner passes a new one.
 */
function TelemetryChoice({ telemetryEnabled, telemetryWritable, onToggleTelemetry }: OnboardingProps) {
  const noticeId = useId();
  const { busy, fault, run } = useAttempt("Could not save telemetry setting. Try again.");
  return (
    <div className="onboarding-telemetry">
      <p id={noticeId}>
        {telemetryEnabled ? (
          "ZOVA sends anonymous usage data to improve the product. You can turn this off any time in Settings → Privacy."
        ) : (
          <>
            Anonymous usage telemetry is off. You can turn it on any time in Settings → Privacy, or run{" "}
            <code>zova telemetry on</code>.
          </>
        )}
      </p>
      {telemetryWritable && (
        <CheckboxField
          checked={telemetryEnabled}
          disabled={busy}
          aria-describedby={noticeId}
          onCheckedChange={(enabled) => run(() => onToggleTelemetry(enabled))}
        >
          Share anonymous usage telemetry
        </CheckboxField>
      )}
      {fault && <p role="alert">{fault}</p>}
    </div>
  );
}
