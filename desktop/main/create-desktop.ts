/*
 * Builds the one desktop object through which the features reach each other. They get functions
 * rather than values, because `desktop`, `revision` and `quit` are declared later than their first
 * mention and the client, settings and selection change while the program runs. Requests of each
 * client go through `askBrain`, which tells `revision` about writes; `brainAnswers` is remembered
 * by that same `revision`. Nothing handed over here may call back before `desktop` is assigned.
 */
import { type Fetcher, ZovaApiClient } from "@zova/client/api-client";
import { fetchLocal } from "@zova/client/fetch-local";
import { createApprovalNotifier } from "../lib/approvals-monitor.ts";
import { createBrainCoordMoves } from "../lib/brain-coords.ts";
import { createBrainRevision } from "../lib/brain-revision.ts";
import { createChatTurns } from "../lib/chat-turns.ts";
import { createObservatory } from "../lib/observatory.ts";
import { createOsAttention } from "../lib/perform-os-attention.ts";
import { createReadinessCache } from "../lib/readiness-cache.ts";
import { createRendererChatOwnership } from "../lib/renderer-chat-scope.ts";
import { createGovernedScheduleExecutor } from "../lib/schedule-executor.ts";
import { mayRunSchedules, runScheduledTurn } from "../lib/scheduled-turn.ts";
import { createStandingConsent } from "../lib/standing-consent.ts";
import { FLEET_VENDORS } from "../shared/fleet.ts";
import { syncGitHubCredential } from "./brain-link.ts";
import { firstBrainNews, NO_BRAIN_NEWS } from "./brain-news.ts";
import type { Desktop } from "./context.ts";
import { focusedChatId, focusMainWindow, openApprovalReview } from "./main-window.ts";
import { restartMonitors } from "./monitors.ts";
import { createQuit } from "./quit.ts";
import { readBrain } from "./read-brain.ts";
import { restartRunnerForEnvPreference } from "./runner-link.ts";

/** What the first window needed already. */
export interface DesktopParts
  extends Pick<
    Desktop,
    "dataDir" | "appVersion" | "shell" | "debug" | "settings" | "gate" | "appearance" | "requests"
  > {
  /**
   * Goes to `createQuit` alone; it is split off from the other parts, so it isn't found on the
   * desktop.
   */
  exit(): void;
}

/** Joins the features to one desktop. Nothing runs yet. */
export function createDesktop({ exit, ...parts }: DesktopParts): Desktop {
  const { dataDir, appVersion, shell, settings } = parts;

  const readiness = createReadinessCache({
    // A failed probe gives undefined instead of a rejection, so the cache has to cope with a
    // missing report.
    probe: (refresh) => desktop.client.getFleetReadinessReport({ refresh }).catch(() => undefined),
  });
  const coordMoves = createBrainCoordMoves({
    settings: () => settings.profile,
    brainLockDir: () => dataDir,
    clearBrainStatus() {
      desktop.brainNews = NO_BRAIN_NEWS;
    },
    // The settings must change before the reconnect, because the new client takes its address and
    // token from them.
    takeSettings(profile) {
      settings.change(profile);
      desktop.reconnect();
    },
    dropConsent: () => desktop.consent.forget(),
    persistUserSettingsBestEffort: settings.saveBestEffort,
    readiness,
    // Asked at the moment of use, since the flag is still false when this is built.
    bootComplete: () => desktop.bootComplete,
    syncGitHubCredential: () => void syncGitHubCredential(desktop),
    restartMonitors: () => restartMonitors(desktop),
    restartRunnerForEnvPreference: (why) => restartRunnerForEnvPreference(desktop, why),
  });
  // While the brain starts, its address is a guess: whoever listens there must not get the token.
  const askBrain: Fetcher = async (url, request) => {
    // An address that was set explicitly is no guess, so its requests go out even during the
    // start. The refusal stands before the `try`, so a write that was never sent isn't noted as
    // one.
    if (desktop.brainNews.boot && !settings.profile.apiBaseExplicit) throw new Error("The brain is starting.");
    try {
      return await fetchLocal(url, request);
    } finally {
      // In `finally`, because a write whose answer failed may have reached the brain all the same.
      // GET requests change nothing and aren't noted.
      if (request.method !== "GET") revision.noteWrite();
    }
  };
  // Uses the settings and `coordMoves` but never `desktop`, because the first client is made while
  // that object is still being built.
  const createClient = () => {
    // The environment's token is used only where the settings have none, and is looked up anew for
    // each client.
    const { apiBase, apiToken = process.env.ZOVA_API_TOKEN } = settings.profile;
    return new ZovaApiClient(apiBase, askBrain, apiToken, undefined, coordMoves.rebaseFromLockfile);
  };
  // Asks for the client each time, so it goes on working after `reconnect` has replaced it.
  const revision = createBrainRevision(() => desktop.client);

  const desktop: Desktop = {
    ...parts,
    recordEvent: createObservatory({
      dataDir,
      version: appVersion,
      // Read at use, so a changed setting counts without a restart.
      enabled: () => settings.profile.telemetryEnabled,
    }),
    attention: createOsAttention({
      shell,
      soundEnabled: () => settings.profile.attentionSoundEnabled,
      openTarget({ approvalId }) {
        // Without an approval to show, a click only brings the main window forward.
        void (approvalId ? openApprovalReview(desktop, approvalId) : focusMainWindow(desktop));
      },
    }),
    readiness,
    coordMoves,
    client: createClient(),
    reconnect() {
      desktop.client = createClient();
    },
    consent: createStandingConsent({
      client: () => desktop.client,
      hasLegacyFlag: () => settings.profile.legacyFullAuto === true,
      clearLegacyFlag() {
        settings.change({ legacyFullAuto: false });
        settings.saveBestEffort("approve-all migration");
      },
      onStatus(status) {
        // An unknown status (null) counts as not enabled: approving everything is switched off
        // until the brain confirms it.
        const fullAuto = status?.enabled === true;
        // Has to be compared before the change below, after which both sides would be equal. Null
        // switches the setting off but isn't a change that restarts the runner: with `fullAuto`
        // true and a null status, `changed` is false.
        const changed = status !== null && fullAuto !== settings.profile.fullAuto;
        settings.change({ fullAuto, fullAutoVendors: fullAuto ? [...FLEET_VENDORS] : [] });
        // During the boot only the settings change; a restart is asked for once the boot is
        // complete.
        if (changed && desktop.bootComplete) restartRunnerForEnvPreference(desktop, "standing-consent change");
      },
    }),
    brainNews: firstBrainNews(Date.now()),
    revision,
    brainAnswers: revision.remember(
      () => readBrain(desktop),
      ({ incompleteSources }) => incompleteSources.length === 0,
    ),
    runnerCommands: 0,
    runnerRestartPending: false,
    jobsInFlight: 0,
    approvals: { online: false, pending: [], lastError: null },
    approvalNotifier: createApprovalNotifier((approval) =>
      desktop.attention({ mode: "event", approvals: [approval], focusedChatId: focusedChatId(desktop) }),
    ),
    selection: { chatId: null, version: 0 },
    ownedChats: createRendererChatOwnership(),
    turns: createChatTurns(),
    schedules: createGovernedScheduleExecutor({
      client: () => desktop.client,
      canClaim: () => mayRunSchedules(desktop),
      execute: (claim) => runScheduledTurn(desktop, claim),
    }),
    bootComplete: false,
    quitting: false,
    // Wrapped in a function because `quit` is made below from the finished desktop: each needs the
    // other, and the late lookup breaks the circle.
    quit: (options) => quit(options),
  };
  const quit = createQuit(desktop, exit);
  return desktop;
}
