import { ZovaApiClient } from "@zova/client/api-client";
import { fetchLocal } from "@zova/client/fetch-local";
import { BrainSupervisor } from "../lib/brain.ts";
import { formatBrainLine, safeReason } from "../lib/debug-mode.ts";
import type { BrainCoords } from "../lib/settings.ts";
import { brainNewsAfter, NO_BRAIN_NEWS } from "./brain-news.ts";
import type { Desktop } from "./context.ts";
import { refreshTray } from "./tray.ts";

const LOCK_WATCH_MS = 5000;

/** Starts or adopts the brain and follows it from then on. Without one the desktop runs on and tells why. */
export async function startBrain(desktop: Desktop): Promise<void> {
  const { dataDir, appVersion, coordMoves, debug, recordEvent } = desktop;
  desktop.brain = new BrainSupervisor({
    dataDir,
    appVersion,
    onFirstStart: recordEvent,
    onChange: coordMoves.applyBrainCoords,
    readGraphReadiness: ({ base, token }) => new ZovaApiClient(base, fetchLocal, token).getGraphReadiness(),
    onStatus: (status) => {
      if (status.state === "graph") {
        desktop.graphWarming = status.graph.visible ? status.graph : undefined;
        return;
      }
      desktop.brainNews = brainNewsAfter(status, desktop.brainNews, Date.now());
      refreshTray(desktop);
    },
    onLog: (line) => console.log(`[brain] ${line}`),
    teeToTerminal: debug.childTee(formatBrainLine),
  });
  try {
    const coords = await desktop.brain.start();
    if (coords) takeFirstCoords(desktop, coords);
  } catch (error) {
    const reason = safeReason(error);
    console.error(`[brain] could not start: ${reason}`);
    desktop.brainNews = { boot: null, line: `ZOVA could not start its brain: ${reason}` };
  }
  setInterval(() => watchLock(desktop), LOCK_WATCH_MS).unref();
  desktop.readiness.prime();
  await syncGitHubCredential(desktop);
}

/** The brain forgets the credential when it ends, so each start and each move sends it again. */
export async function syncGitHubCredential({ client, settings }: Desktop): Promise<void> {
  const { githubCredential } = settings.profile;
  if (!githubCredential) return;
  try {
    await client.setGitHubCredential(githubCredential);
  } catch (error) {
    console.error(`[github] could not restore credential to the control plane: ${safeReason(error)}`);
  }
}

function takeFirstCoords(desktop: Desktop, { base, token, agentToken }: BrainCoords): void {
  const { settings } = desktop;
  desktop.brainNews = NO_BRAIN_NEWS;
  // An address that the operator typed stays, and so do the tokens that belong to it.
  if (settings.profile.apiBaseExplicit) return;
  settings.change({ apiBase: base, ...(token && { apiToken: token }), ...(agentToken && { agentToken }) });
  desktop.reconnect();
}

function watchLock({ coordMoves }: Desktop): void {
  try {
    coordMoves.tickBrainLockWatch();
  } catch (error) {
    console.error(`[brain] lockfile watch tick failed: ${safeReason(error)}`);
  }
}
