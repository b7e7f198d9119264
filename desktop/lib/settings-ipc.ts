/*
 * Answers the requests by which the desktop's pages change settings. Most handlers change the
 * shared SettingsStore in memory and then save it, so a save that throws fails the request while
 * the new value holds for this launch. Telemetry consent and the repair of a damaged file are
 * written by the observatory's functions instead, and the store looks at the disk again
 * afterwards. The connection, the crew and auto-continue also reach beyond the store, through the
 * context or the environment, and there the order of the steps matters.
 */
import { replaceMalformedObservatoryProfile, writeObservatoryConsent } from "@zova/client/observatory";
import { settingsLockPath, settingsPath } from "@zova/client/settings-file";
import { type CrewConfig, normalizeCrewConfig } from "../shared/crew-config.ts";
import type { DesktopState } from "../shared/desktop-state.ts";
import { settingsProfileLockNoun } from "../shared/ipc.ts";
import { normalizeDesktopPresets } from "../shared/presets.ts";
import { type RecordEvent, summarizeObservatory } from "./observatory.ts";
import type { RequestHandlers } from "./request-handlers.ts";
import { brainOrigin, persistableSettings } from "./settings.ts";
import { settingsProfileLockKind } from "./settings-profile.ts";
import type { SettingsStore } from "./settings-store.ts";

export interface SettingsContext {
  settings: SettingsStore;
  recordEvent: RecordEvent;
  collectState(): Promise<DesktopState>;
  /** The brain's address or token changed: the client, the monitors and the runner start anew. */
  reconnect(): void;
  /** Restarts the runner once no jobs are in flight. */
  restartRunnerForEnvPreference(reason: string): void;
  /** Has the workers launched as the crew that is about to be saved says. */
  publishCrew(crew: CrewConfig): Promise<void>;
}

export function registerSettingsRequests({ handle }: RequestHandlers, context: SettingsContext): void {
  const { settings, collectState } = context;

  handle("saveSettings", (sent) => {
    // Each change() puts a new object in the profile's place, so comparing identities tells
    // whether saveConnection() called it.
    const before = settings.profile;
    saveConnection(settings, String(sent.apiBase ?? "").trim(), String(sent.apiToken ?? "").trim());
    // It stops running agents: not for nothing.
    if (settings.profile !== before) context.reconnect();
    return collectState();
  });

  handle("repairSettingsProfile", ({ telemetryEnabled }) => {
    // Only a literal true is consent; a missing or odd value counts as a refusal.
    repairProfile(settings, telemetryEnabled === true);
    return collectState();
  });

  handle("setTelemetryEnabled", ({ enabled }) => {
    // Worked out before the write, because syncConsent() overwrites the profile's value. It is
    // true only for a step from off to on, so a repeated "on" records no second event.
    const granted = enabled === true && !settings.profile.telemetryEnabled;
    if (!writeObservatoryConsent(settings.dataDir, enabled === true)) {
      throw new Error("Could not update telemetry. Check settings.json and its write lock; no preference was changed.");
    }
    // The write went past the store, so the profile takes the consent and the device id from the
    // file here.
    settings.syncConsent();
    if (granted) context.recordEvent({ name: "consent.granted" });
    return collectState();
  });

  handle("observatorySummary", () => summarizeObservatory(settings.dataDir));

  handle("setAutoUpdate", ({ enabled }) => {
    settings.change({ autoUpdate: Boolean(enabled) });
    settings.save();
  });

  handle("setAutoContinue", ({ enabled }) => {
    settings.change({ autoContinue: Boolean(enabled) });
    // Set before the save, so that profile and environment agree even when the save throws. The
    // restart comes last and is reached only after a successful save.
    setAutoContinueEnvironment(Boolean(enabled));
    settings.save();
    context.restartRunnerForEnvPreference("auto-continue change");
  });

  handle("setPortPreviewEnabled", ({ enabled }) => {
    settings.change({ portPreviewEnabled: Boolean(enabled) });
    settings.save();
  });

  handle("setAttentionSoundEnabled", ({ enabled }) => {
    settings.change({ attentionSoundEnabled: enabled === true });
    settings.save();
  });

  handle("savePresets", ({ presets }) => {
    settings.change({ presets: normalizeDesktopPresets(presets) });
    settings.save();
    return collectState();
  });

  handle("saveCrewConfig", async (sent) => {
    const crew = normalizeCrewConfig(sent.crew);
    // First, so that the panel never shows what the workers don't run with.
    await context.publishCrew(crew);
    // Reached only when publishing worked: if publishCrew() rejects, profile and file keep the old
    // crew.
    settings.change({ crew });
    settings.save();
    return collectState();
  });
}

/** The runner and the turns read the preference from here. */
export function setAutoContinueEnvironment(on: boolean): void {
  process.env.ZOVA_AUTO_CONTINUE = on ? "1" : "0";
}

/** An empty base follows the brain again; an empty token leaves the saved one. */
function saveConnection(settings: SettingsStore, base: string, token: string): void {
  const origin = brainOrigin(base);
  if (base && !origin) {
    throw new Error(
      `Refusing a non-loopback brain URL: ${base}. ZOVA's desktop app talks only to a local brain (http/https on 127.0.0.1, ::1 or localhost).`,
    );
  }
  // The operator's token is the one that gets saved, the profile's is the one in use now; a new
  // token has to become both.
  if (token) {
    settings.operatorApiToken = token;
    settings.change({ apiToken: token });
  }
  // Without an origin only the pin goes: apiBase keeps its value in memory but is left out of the
  // file. Entering the address already in use changes nothing, so it doesn't pin an address that
  // so far followed the brain.
  if (!origin) settings.change({ apiBaseExplicit: false });
  else if (origin !== settings.profile.apiBase) settings.change({ apiBase: origin, apiBaseExplicit: true });
  settings.save();
}

function repairProfile(settings: SettingsStore, telemetryEnabled: boolean): void {
  const { dataDir } = settings;
  // Looked at anew, since the file or its lock may have changed since the launch. Each refusal
  // below comes before anything is written.
  const health = settings.recheckHealth();
  if (health === "locked") {
    const noun = settingsProfileLockNoun(settingsProfileLockKind(dataDir));
    throw new Error(
      `ZOVA will not remove ${settingsLockPath(dataDir)}. A write lock is never stolen — its holder may be a live ZOVA committing a preference. Quit every ZOVA on this machine, delete that ${noun}, then repair.`,
    );
  }
  if (health === "inaccessible") {
    throw new Error(
      `${dataDir} cannot be read by the account running ZOVA, so there is nothing here to repair — a fresh settings file could not be written either. Fix that directory's ownership and permissions, then reopen ZOVA. No settings were replaced.`,
    );
  }
  if (health !== "malformed" && health !== "unreadable") {
    throw new Error(`settings.json is ${health}; there is nothing to repair. No settings were replaced.`);
  }
  // Built from what this launch runs on, so changes made in memory since the start go into the new
  // file, with the operator's token and not the brain's.
  const record = persistableSettings(settings.profile, settings.operatorApiToken);
  const { backupPath } = replaceMalformedObservatoryProfile(dataDir, record, { telemetryEnabled });
  console.log(`[settings] repaired ${settingsPath(dataDir)}; the previous bytes are kept at ${backupPath}.`);
  // Replaces the damaged state that the store remembers, which snapshot() would otherwise go on
  // reporting.
  settings.recheckHealth();
}
