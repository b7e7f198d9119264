/*
 * Checks what a launch gets from settings.json when the file is missing, damaged, locked or holds
 * odd values: the settings it runs on and the health reported beside them. Each test has a
 * temporary directory of its own, and one that writes nothing there stands for a first launch.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { settingsLockPath, settingsPath } from "@zova/client/settings-file";
import { afterEach, beforeEach, expect, test } from "vitest";
import { FLEET_VENDORS } from "../shared/fleet.ts";
import { DEFAULT_SETTINGS } from "./settings.ts";
import { loadSettingsWithSettledHealth, reportableProfileSnapshot } from "./settings-profile.ts";

let dataDir: string;
beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), "zova-profile-"));
});
afterEach(() => rmSync(dataDir, { recursive: true, force: true }));

const write = (text: string) => writeFileSync(settingsPath(dataDir), text);
/**
 * Waits 1 ms in place of the usual 250, so a lock that stays doesn't slow the tests.
 */
const load = (recheckDelayMs = 1) => loadSettingsWithSettledHealth(dataDir, { recheckDelayMs });

test("no file: the defaults, and counting is allowed", async () => {
  expect(await load()).toEqual({ settings: DEFAULT_SETTINGS, health: "absent" });
});

// The first four are valid JSON but not an object, the last is cut off. Unlike with no file at
// all, a refusal may have been lost here, so telemetry is off.
test.each(["[]", "42", '"text"', "null", "{half"])(
  "%s is damaged: the defaults, and nothing is counted",
  async (text) => {
    write(text);
    expect(await load()).toEqual({ settings: { ...DEFAULT_SETTINGS, telemetryEnabled: false }, health: "malformed" });
  },
);

test("a link to nothing is unreadable", async () => {
  // The link itself exists, so this must not pass for "absent".
  symlinkSync(join(dataDir, "gone"), settingsPath(dataDir));
  expect((await load()).health).toBe("unreadable");
});

test("a lock over a healthy file: the file's settings, but no saves", async () => {
  write('{"autoUpdate":true}');
  writeFileSync(settingsLockPath(dataDir), "");
  const { settings, health } = await load();
  expect(settings.autoUpdate).toBe(true);
  expect(health).toBe("locked");
  const path = settingsLockPath(dataDir);
  expect(reportableProfileSnapshot(dataDir, health)).toEqual({ health, path, lockKind: "file" });
  rmSync(path);
  // The caller still says "locked"; the snapshot looks again and finds the lock gone.
  expect(reportableProfileSnapshot(dataDir, health).health).toBe("ok");
});

test("a writer that is just committing isn't reported", async () => {
  write("{}");
  mkdirSync(settingsLockPath(dataDir));
  const loading = load(50);
  // load() has already seen the lock when it returns its promise, and this removal runs before its
  // second look can.
  rmSync(settingsLockPath(dataDir), { recursive: true });
  expect((await loading).health).toBe("ok");
});

test("stored members are checked where a wrong one does harm", async () => {
  // The interval of 0 gives way to the default of 5000, not to the minimum of 1000. The sound's 1
  // isn't literally true, so it stays off.
  write(
    JSON.stringify({
      apiBase: "https://example.org",
      pollIntervalMs: 0,
      attentionSoundEnabled: 1,
      presets: 3,
      own: "kept",
    }),
  );
  expect((await load()).settings).toMatchObject({
    apiBase: DEFAULT_SETTINGS.apiBase,
    pollIntervalMs: 5000,
    attentionSoundEnabled: false,
    presets: [],
    own: "kept",
  });
});

// A list of vendors goes before fullAuto, as in the third row, and a stored legacyFullAuto goes
// before both, as in the fourth.
test.each([
  [{ fullAuto: true }, true],
  [{ fullAutoVendors: FLEET_VENDORS }, true],
  [{ fullAuto: true, fullAutoVendors: ["codex"] }, false],
  [{ fullAuto: true, legacyFullAuto: false }, false],
  [{}, false],
])("approve-all of older versions: %j gives %j", async (fields, legacyFullAuto) => {
  write(JSON.stringify(fields));
  expect((await load()).settings).toMatchObject({ legacyFullAuto, fullAuto: false, fullAutoVendors: [] });
});
