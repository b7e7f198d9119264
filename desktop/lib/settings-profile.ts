import { lstatSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import { observatoryConsentFromProfileFields } from "@zova/client/observatory";
import { readSettingsFile, settingsLockPath, settingsPath } from "@zova/client/settings-file";
import type { ProfileHealth } from "../shared/desktop-state.ts";
import { DEFAULT_SETTINGS, type SettingsProfile, settingsFromFields } from "./settings.ts";

export type ProfileLockKind = "symlink" | "directory" | "file" | "other";

/** What a person needs to know to mend their settings. */
export interface ProfileSnapshot {
  health: ProfileHealth;
  path: string;
  lockKind?: ProfileLockKind;
}

const LOCK_RECHECK_MS = 250;

/** The settings of this launch. A writer that is just committing gets a moment before it counts as a lock. */
export async function loadSettingsWithSettledHealth(
  dataDir: string,
  { recheckDelayMs = LOCK_RECHECK_MS } = {},
): Promise<{ settings: SettingsProfile; health: ProfileHealth }> {
  const first = observeProfile(dataDir);
  if (first.health !== "locked") return first;
  await wait(recheckDelayMs, undefined, { ref: false });
  return observeProfile(dataDir);
}

export function settingsProfileHealth(dataDir: string): ProfileHealth {
  const lock = probeLock(dataDir);
  if (lock === "inaccessible") return lock;
  return lock ? "locked" : readSettingsFile(dataDir).health;
}

/** A lock may have gone since it was seen, so "locked" is looked at again. */
export function reportableProfileSnapshot(dataDir: string, known: ProfileHealth): ProfileSnapshot {
  const health = known === "locked" ? settingsProfileHealth(dataDir) : known;
  if (health === "inaccessible") return { health, path: dataDir };
  if (health !== "locked") return { health, path: settingsPath(dataDir) };
  return { health, path: settingsLockPath(dataDir), lockKind: settingsProfileLockKind(dataDir) };
}

export function settingsProfileLockKind(dataDir: string): ProfileLockKind | undefined {
  const lock = probeLock(dataDir);
  return lock === "inaccessible" ? undefined : lock;
}

/** At start-up: one line for the log when this launch can't save. */
export function settingsHealthReport(dataDir: string, health: ProfileHealth): string | undefined {
  switch (health) {
    case "ok":
    case "absent":
      return undefined;
    case "locked":
      return `[settings] a previous ZOVA left ${settingsLockPath(dataDir)} behind, so every settings save on this machine will be refused. Close ZOVA and remove that empty directory. ZOVA never removes it itself: the holder may be a live writer committing an opt-out.`;
    case "inaccessible":
      return `[settings] ${dataDir} cannot be read by this user, so ZOVA cannot load or save any settings on this machine. This launch is running on defaults. Fix that directory's ownership/permissions (it belongs to the account running ZOVA); there is nothing for ZOVA to repair inside it.`;
    default:
      return `[settings] ${settingsPath(dataDir)} is ${health}; this launch is running on defaults and every save will be refused until it is repaired. Repairing keeps the existing bytes as ${settingsPath(dataDir)}.corrupt-<timestamp>.`;
  }
}

/** A lock over a healthy file doesn't keep the launch from its settings. */
function observeProfile(dataDir: string): { settings: SettingsProfile; health: ProfileHealth } {
  const lock = probeLock(dataDir);
  const { health, fields } = readSettingsFile(dataDir);
  const consent = observatoryConsentFromProfileFields(health === "absent" ? {} : fields);
  const settings = fields
    ? settingsFromFields(fields, consent.enabled)
    : { ...DEFAULT_SETTINGS, telemetryEnabled: consent.enabled };
  if (lock === "inaccessible") return { settings, health: lock };
  return { settings, health: lock ? "locked" : health };
}

/** What stands at the lock's path, itself and not what it links to. */
function probeLock(dataDir: string): ProfileLockKind | "inaccessible" | undefined {
  try {
    const entry = lstatSync(settingsLockPath(dataDir));
    if (entry.isSymbolicLink()) return "symlink";
    if (entry.isDirectory()) return "directory";
    return entry.isFile() ? "file" : "other";
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "ENOENT" ? undefined : "inaccessible";
  }
}
