/*
 * Decides whether the getting-started card is shown and carries out what is pressed in it. The app
 * state holds whether it was dismissed, asked for, or is running its first task; the desktop state
 * supplies readiness, chats and approvals. Running the first task raises two flags, waits for the
 * result, and on success opens the task's chat and dismisses the card. While the task runs, its
 * gate is opened for review without a press.
 */
import { Activity, useEffect } from "react";
import type { DesktopState } from "../../shared/desktop-state.ts";
import type { FirstTaskResult } from "../../shared/requests.ts";
import { Onboarding } from "../onboarding/onboarding.tsx";
import { firstTaskApprovalId, profileTelemetryWritable, shouldShowOnboarding } from "../onboarding/onboarding-rules.ts";
import { buildOnboardingState } from "../onboarding/onboarding-state.ts";
import { writeStored } from "../storage.ts";
import { ONBOARDED_KEY } from "./app-state.ts";
import { type App, applied } from "./create-app.ts";
import { recheckReadiness } from "./crew-actions.ts";
import { reviewApproval } from "./decision-actions.ts";
import { showChat } from "./navigation.ts";
import { showNotice } from "./notices.ts";
import { useApp, useAppState } from "./use-app.ts";

/** Leads from a fresh machine to the first finished task. */
export function OnboardingHost({ desktop }: { desktop: DesktopState }) {
  const app = useApp();
  const dismissed = useAppState((state) => state.onboardingDismissed);
  const requested = useAppState((state) => state.onboardingRequested);
  const firstTaskRunning = useAppState((state) => state.firstTaskRunning);
  const recheckError = useAppState((state) => state.readinessRefreshError);
  const { readiness, approvals } = desktop;

  // The first task goes on once its gate is decided, so that gate comes up by itself.
  const gateId = firstTaskApprovalId(firstTaskRunning, approvals);
  // The effect depends on the gate's id and not on the list of approvals. A new desktop state with
  // the same gate does not open the dialog again after a person has closed it.
  useEffect(() => {
    if (gateId) reviewApproval(app, gateId);
  }, [app, gateId]);

  // Readiness that is null means not yet known, which is told apart from a known readiness in
  // which no vendor can work.
  const shown = shouldShowOnboarding({
    stateReady: true,
    online: desktop.online,
    dismissed,
    requested,
    firstTaskRunning,
    pendingApprovalCount: approvals.length,
    chatCount: desktop.chats.length,
    readinessKnown: readiness !== null,
    anyVendorReady: buildOnboardingState(readiness).canDispatch,
  });
  // While the first task waits for a decision, the card keeps what it knows of the run.
  if (!shown && !firstTaskRunning) return null;
  // Hiding through Activity keeps the card's local state, so it can show the outcome of the run
  // when it returns. Unmounting it here would lose that.
  return (
    <Activity mode={shown ? "visible" : "hidden"}>
      <Onboarding
        readiness={readiness}
        readinessMeta={desktop.readinessMeta}
        telemetryEnabled={desktop.online ? desktop.telemetryEnabled : true}
        telemetryWritable={profileTelemetryWritable(desktop.profileHealth)}
        onToggleTelemetry={(enabled) => applied(app, app.zova.setTelemetryEnabled(enabled))}
        onRunFirstTask={() => runFirstTask(app)}
        onRecheck={() => recheckReadiness(app)}
        recheckError={recheckError}
        onDismiss={() => dismissOnboarding(app)}
      />
    </Activity>
  );
}

/**
 * A result that is not ok is returned to the card with the onboarding still requested, so that a
 * person can try again from there. A rejected call passes on to the caller in the same way.
 */
async function runFirstTask(app: App): Promise<FirstTaskResult> {
  // Both flags are set before the request goes out, so the card stays mounted from the first
  // moment of the run.
  app.state.set({ onboardingRequested: true, firstTaskRunning: true });
  try {
    const result = await applied(app, app.zova.runFirstTask());
    if (result.ok) {
      showChat(app, result.chatId);
      dismissOnboarding(app);
      showNotice(app, "notice", "First task complete — ZOVA captured its first memory from the run.");
    }
    return result;
  } finally {
    // This runs after success, refusal and rejection alike. If the flag stayed up, the card would
    // never be unmounted, even once it was dismissed.
    app.state.set({ firstTaskRunning: false });
  }
}

/**
 * The stored mark outlasts this window, while the state closes the card at once. The settings
 * panel's way back to the card undoes both.
 */
function dismissOnboarding({ state }: App): void {
  writeStored(ONBOARDED_KEY, "1");
  state.set({ onboardingDismissed: true, onboardingRequested: false });
}
