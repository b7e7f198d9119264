import { readObservatoryConsent, writeSettingsPreservingObservatoryConsent } from "@zova/client/observatory";
import { readSettingsFile } from "@zova/client/settings-file";
import type { ProfileHealth } from "../shared/desktop-state.ts";
import { safeReason } from "./debug-mode.ts";
import { persistableSettings, type SettingsProfile } from "./settings.ts";
import { type ProfileSnapshot, reportableProfileSnapshot, settingsProfileHealth } from "./settings-profile.ts";

/** The one copy of the settings that a launch works with. A change holds for this launch even when it can't be saved. */
export interface SettingsStore {
  readonly dataDir: string;
  readonly profile: SettingsProfile;
  /** The token that is saved. The profile's own one follows the brain and never reaches the file. */
  operatorApiToken: string | undefined;
  /** In memory only. */
  change(members: Partial<SettingsProfile>): void;
  /** Throws the sentence that tells why it couldn't. */
  save(): void;
  /** For changes that nobody asked for. */
  saveBestEffort(why: string): boolean;
  /** Takes over a consent that another process changed. */
  syncConsent(): void;
  snapshot(): ProfileSnapshot;
  recheckHealth(): ProfileHealth;
}

export function createSettingsStore(
  dataDir: string,
  loaded: { settings: SettingsProfile; health: ProfileHealth },
): SettingsStore {
  let { settings: profile, health } = loaded;
  let saved = readSettingsFile(dataDir).fields ?? {};

  const store: SettingsStore = {
    dataDir,
    operatorApiToken: profile.apiToken,
    get profile() {
      return profile;
    },
    change(members) {
      profile = { ...profile, ...members };
    },
    save() {
      const record = persistableSettings(profile, store.operatorApiToken);
      writeSettingsPreservingObservatoryConsent(dataDir, record, saved);
      saved = record;
    },
    saveBestEffort(why) {
      try {
        store.save();
        return true;
      } catch (error) {
        console.error(
          `[settings] could not persist settings (${why}): ${safeReason(error)} — ZOVA keeps running on the coordinates it just adopted; this launch's change will not survive a restart.`,
        );
        return false;
      }
    },
    syncConsent() {
      const { enabled, deviceId } = readObservatoryConsent(dataDir);
      store.change({ telemetryEnabled: enabled, telemetryDeviceId: deviceId });
    },
    snapshot() {
      const snapshot = reportableProfileSnapshot(dataDir, health);
      health = snapshot.health;
      return snapshot;
    },
    recheckHealth() {
      health = settingsProfileHealth(dataDir);
      return health;
    },
  };
  return store;
}
