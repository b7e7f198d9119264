import type { Coordinates } from "@zova/client/api-client";
import { readLiveLockfile } from "@zova/client/lockfile";
import { brainCoordsFromLock, createBrainLockWatch } from "./brain-lock-watch.ts";
import { type BrainCoords, decideBrainCoordsApply, type SettingsProfile } from "./settings.ts";

/** What of the desktop follows the brain to another port or other tokens. */
export interface BrainFollowers {
  settings(): SettingsProfile;
  /** Where the brain's lockfile lies. */
  brainLockDir(): string;
  clearBrainStatus(): void;
  /** Takes the settings and makes a new API client of them. */
  takeSettings(settings: SettingsProfile): void;
  /** Forgets the approve-all consent and all reads of it that are still on their way. */
  dropConsent(): void;
  persistUserSettingsBestEffort(reason: string): void;
  readiness: { clear(): void; prime(): void };
  bootComplete(): boolean;
  syncGitHubCredential(): void;
  restartMonitors(): void;
  restartRunnerForEnvPreference(reason: string): void;
}

/** Moves the whole desktop along when the brain comes back on another port or with new tokens. */
export function createBrainCoordMoves(desktop: BrainFollowers) {
  let moves = 0;
  const readLock = () => readLiveLockfile(desktop.brainLockDir());

  function applyBrainCoords(coords: BrainCoords): void {
    desktop.clearBrainStatus();
    const settings = desktop.settings();
    const decision = decideBrainCoordsApply({ current: settings, coords });
    if (decision.action === "skip") {
      if (decision.reason === "pinned") {
        console.log(
          `[brain] brain reported ${coords.base}, but this desktop is pinned to ${settings.apiBase} by an operator-entered API base — leaving it alone. Clear the base in Settings to follow the embedded brain again.`,
        );
      }
      return;
    }
    moves += 1;
    desktop.takeSettings({
      ...settings,
      apiBaseExplicit: false,
      apiBase: coords.base,
      apiToken: coords.token ?? settings.apiToken,
      agentToken: coords.agentToken ?? settings.agentToken,
    });
    desktop.dropConsent();
    desktop.persistUserSettingsBestEffort("brain coordinates moved");
    desktop.readiness.clear();
    desktop.readiness.prime();
    if (!desktop.bootComplete()) return;
    desktop.syncGitHubCredential();
    desktop.restartMonitors();
    desktop.restartRunnerForEnvPreference("the brain moved to new coordinates");
  }

  const lockWatch = createBrainLockWatch({
    readLock,
    current: desktop.settings,
    apply: applyBrainCoords,
  });

  /** For an API client that lost the brain: the lockfile's answer at once, the desktop's own move right after. */
  function rebaseFromLockfile(): Coordinates | undefined {
    const settings = desktop.settings();
    const lock = settings.apiBaseExplicit ? undefined : readLock();
    if (!lock) return undefined;
    const coords = brainCoordsFromLock(lock);
    if (decideBrainCoordsApply({ current: settings, coords }).action === "apply") {
      setImmediate(() => lockWatch.tick());
    }
    return { baseUrl: coords.base, apiToken: coords.token ?? settings.apiToken ?? process.env.ZOVA_API_TOKEN };
  }

  return {
    applyBrainCoords,
    rebaseFromLockfile,
    /** Looks whether the lockfile names other coordinates; true when it moved the desktop. */
    tickBrainLockWatch: lockWatch.tick,
    /** Grows with every applied move. */
    coordinateMoveCount: () => moves,
  };
}
