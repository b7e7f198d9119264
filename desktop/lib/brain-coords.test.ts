/*
 * Checks how the desktop's settings follow a brain that moved, with real lockfiles in a temporary
 * directory and fake followers. Each follower writes its name to a shared list, so a test can
 * compare both which ones ran and in what order. The settings are a shared variable that the moves
 * read and replace, which is why they are made anew before each test.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createBrainCoordMoves } from "./brain-coords.ts";
import { DEFAULT_SETTINGS, type SettingsProfile } from "./settings.ts";

/**
 * 4194305 lies above the highest process id that Linux gives out, so no running process there can
 * have it.
 */
const DEAD_PID = 2 ** 22 + 1;
let brainLockDir: string;
let settings: SettingsProfile;
let done: string[];

beforeEach(() => {
  brainLockDir = mkdtempSync(join(tmpdir(), "zova-coords-"));
  settings = { ...DEFAULT_SETTINGS, apiBase: "http://127.0.0.1:4000", apiToken: "old", agentToken: "old-agent" };
  done = [];
});
afterEach(() => rmSync(brainLockDir, { recursive: true }));

function desktop(bootComplete: boolean) {
  const note = (name: string) => () => void done.push(name);
  return createBrainCoordMoves({
    settings: () => settings,
    brainLockDir: () => brainLockDir,
    clearBrainStatus: () => {},
    // The new settings must really be stored: the next decision compares the coordinates with
    // them.
    takeSettings: (next) => {
      settings = next;
      done.push("settings");
    },
    dropConsent: note("consent"),
    persistUserSettingsBestEffort: note("persist"),
    readiness: { clear: note("clear"), prime: note("prime") },
    bootComplete: () => bootComplete,
    syncGitHubCredential: note("github"),
    restartMonitors: note("monitors"),
    restartRunnerForEnvPreference: note("runner"),
  });
}

function lock(record: object): void {
  // The test's own pid makes the lock that of a living process, unless a record brings another
  // pid.
  writeFileSync(join(brainLockDir, "brain.lock.json"), JSON.stringify({ pid: process.pid, port: 4000, ...record }));
}

test("the whole desktop follows the brain, once it is up", () => {
  const moves = desktop(true);
  moves.applyBrainCoords({ base: "http://127.0.0.1:4001", token: "new" });
  expect(settings).toMatchObject({ apiBase: "http://127.0.0.1:4001", apiToken: "new", agentToken: "old-agent" });
  // The new settings come first, as the later steps are to work with them; the last three run only
  // because boot is complete.
  expect(done).toEqual(["settings", "consent", "persist", "clear", "prime", "github", "monitors", "runner"]);
  // The same base again, without a token, changes nothing, so the count stays at 1.
  moves.applyBrainCoords({ base: "http://127.0.0.1:4001" });
  expect(moves.coordinateMoveCount()).toBe(1);

  done = [];
  // Before boot is complete the move stops after readiness: no credential sync, no restarts.
  desktop(false).applyBrainCoords({ base: "http://127.0.0.1:4002" });
  expect(done).toEqual(["settings", "consent", "persist", "clear", "prime"]);
});

test("a base that the operator typed stays", () => {
  // A typed base wins over both ways in, the brain's own report and the lockfile. Only the report
  // logs a line.
  settings.apiBaseExplicit = true;
  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  lock({ port: 4001 });
  const moves = desktop(true);
  moves.applyBrainCoords({ base: "http://127.0.0.1:4001" });
  expect(log).toHaveBeenCalledWith(expect.stringContaining("pinned to http://127.0.0.1:4000"));
  log.mockRestore();
  expect(moves.rebaseFromLockfile()).toBeUndefined();
  expect(moves.tickBrainLockWatch()).toBe(false);
  expect(done).toEqual([]);
});

test("a client gets the lockfile's answer at once, the desktop moves right after", async () => {
  lock({ port: 4001, agentToken: "new-agent" });
  const moves = desktop(true);
  // The lock has no API token, so the answer pairs the new port with the token in use.
  expect(moves.rebaseFromLockfile()).toEqual({ baseUrl: "http://127.0.0.1:4001", apiToken: "old" });
  // The move waits in setImmediate, so nothing has happened yet while this test still runs
  // synchronously.
  expect(done).toEqual([]);
  await vi.waitFor(() => expect(settings.agentToken).toBe("new-agent"));
});

test("no token goes to the port of a dead brain", () => {
  lock({ pid: DEAD_PID, port: 4001 });
  const moves = desktop(true);
  // Port 4001 differs from the one in use and would be applied if the lock's process were alive.
  expect(moves.rebaseFromLockfile()).toBeUndefined();
  expect(moves.tickBrainLockWatch()).toBe(false);
});
