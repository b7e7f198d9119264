/*
 * Sends settings requests through the real handlers and store against a temporary directory, then
 * checks the file on disk, the profile in memory and the calls to the rest of the desktop.
 * `openSettings` collects the handlers in a map of channels, so `request` can call one as a window
 * would. The damaged file is written before opening, because opening loads it; the lock is put
 * there afterwards.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { readSettingsFile, settingsLockPath, settingsPath } from "@zova/client/settings-file";
import type { RequestRegistry } from "@zova/shell/shell";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { createObservatory, summarizeObservatory } from "./observatory.ts";
import { createRequestHandlers } from "./request-handlers.ts";
import { toRendererSettings } from "./settings.ts";
import { registerSettingsRequests } from "./settings-ipc.ts";
import { loadSettingsWithSettledHealth } from "./settings-profile.ts";
import { createSettingsStore } from "./settings-store.ts";

let dataDir: string;
beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), "zova-settings-ipc-"));
});
afterEach(() => rmSync(dataDir, { recursive: true, force: true }));

async function openSettings() {
  const settings = createSettingsStore(dataDir, await loadSettingsWithSettledHealth(dataDir));
  const channels = new Map<string, Parameters<RequestRegistry["handle"]>[1]>();
  const handlers = createRequestHandlers({ handle: (channel, handler) => channels.set(channel, handler), on() {} });
  // Only the settings and the counting are real; the spies show who was disturbed by a change.
  const context = {
    settings,
    recordEvent: createObservatory({ dataDir, version: "1", enabled: () => settings.profile.telemetryEnabled }),
    collectState: vi.fn(),
    reconnect: vi.fn(),
    restartRunnerForEnvPreference: vi.fn(),
    publishCrew: vi.fn(),
  };
  registerSettingsRequests(handlers, context);
  const request = async (method: string, sent: object) =>
    channels.get(`zova:${method}`)!({ sender: {} as never }, sent);
  return { settings, context, request };
}

/**
 * Reads the file afresh, so a change that lives only in memory doesn't pass for a saved one.
 */
const fields = () => readSettingsFile(dataDir).fields;

describe("the brain's address", () => {
  test("a local one is pinned as its origin; an empty one follows the brain again", async () => {
    const { settings, context, request } = await openSettings();
    // Spaces, capitals and the closing slash go, leaving the origin. A token of blanks is not
    // stored.
    await request("saveSettings", { apiBase: " http://LOCALHOST:4001/ ", apiToken: "  " });
    expect(fields()).toMatchObject({ apiBase: "http://localhost:4001", apiBaseExplicit: true });
    expect(fields()).not.toHaveProperty("apiToken");
    expect(context.reconnect).toHaveBeenCalledOnce();

    await request("saveSettings", { apiBase: "", apiToken: "secret" });
    expect(fields()).toMatchObject({ apiBaseExplicit: false, apiToken: "secret" });
    expect(fields()).not.toHaveProperty("apiBase");
    // The file has lost the address, but the running profile keeps the last one for now.
    expect(settings.profile.apiBase).toBe("http://localhost:4001");
    const seen = toRendererSettings(settings.profile, settings.operatorApiToken);
    expect(seen.apiTokenSet).toBe(true);
    expect(JSON.stringify(seen)).not.toContain("secret");
  });

  test("saving the address of now pins nothing and disturbs nobody", async () => {
    const { settings, context, request } = await openSettings();
    // The address already in use isn't marked as explicit and causes no reconnect.
    await request("saveSettings", { apiBase: settings.profile.apiBase });
    expect(settings.profile.apiBaseExplicit).toBeUndefined();
    expect(context.reconnect).not.toHaveBeenCalled();
  });

  // One case for each refusal: another loopback number, a name that merely starts with localhost,
  // another scheme, a path, and credentials.
  test.each([
    "http://127.0.0.2:4000",
    "http://localhost.example.org",
    "ftp://localhost",
    "http://localhost:4000/x",
    "http://a:b@localhost",
  ])("%s is refused before anything changes", async (apiBase) => {
    const { settings, context, request } = await openSettings();
    const before = settings.profile;
    await expect(request("saveSettings", { apiBase, apiToken: "t" })).rejects.toThrow(
      "Refusing a non-loopback brain URL: ",
    );
    // The same object, not just an equal one: the token sent along with the bad address didn't
    // replace the profile either.
    expect(settings.profile).toBe(before);
    expect(context.reconnect).not.toHaveBeenCalled();
  });
});

test("a refused save rejects, and the change holds for this launch", async () => {
  const { settings, request } = await openSettings();
  // An existing lock file makes the write fail, while the change in memory stays.
  writeFileSync(settingsLockPath(dataDir), "");
  await expect(request("setAutoUpdate", { enabled: true })).rejects.toThrow("locked");
  expect(settings.profile.autoUpdate).toBe(true);
  await expect(request("repairSettingsProfile", { telemetryEnabled: true })).rejects.toThrow(
    "delete that file, then repair.",
  );
});

test("a damaged file is set aside, privately, and fresh settings take its place", async () => {
  // Readable by others at first, so the 0600 below shows that setting it aside narrows the mode.
  writeFileSync(settingsPath(dataDir), "{half", { mode: 0o644 });
  const { settings, request } = await openSettings();
  settings.change({ autoUpdate: true });
  await expect(request("savePresets", { presets: [] })).rejects.toThrow("is malformed");

  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  // The string "yes" is no consent and ends as false. The autoUpdate changed before the repair is
  // carried into the fresh file.
  await request("repairSettingsProfile", { telemetryEnabled: "yes" });
  log.mockRestore();
  const kept = join(dataDir, readdirSync(dataDir).find((name) => name.startsWith("settings.json.corrupt-"))!);
  expect(readFileSync(kept, "utf8")).toBe("{half");
  expect(statSync(kept).mode & 0o777).toBe(0o600);
  expect(fields()).toMatchObject({ autoUpdate: true, telemetryEnabled: false });
  await expect(request("repairSettingsProfile", { telemetryEnabled: true })).rejects.toThrow(
    "settings.json is ok; there is nothing to repair. No settings were replaced.",
  );
});

test("counting: first things once, off means off and forgotten", async () => {
  const { settings, context, request } = await openSettings();
  for (const name of ["app.launch", "app.launch", "funnel.first_chat", "funnel.first_chat"])
    context.recordEvent({ name });
  context.recordEvent({ name: "app.crash.renderer", reason: "oom" });
  // The funnel holds times, which vary, so it is checked apart from the fixed counts.
  const { funnel, ...summary } = summarizeObservatory(dataDir);
  expect(summary).toMatchObject({ launches: 2, crashes: { oom: 1 }, spoolBytes: expect.any(Number) });
  expect(funnel.first_chat).toMatch(/Z$/);

  await request("setTelemetryEnabled", { enabled: false });
  // Sent after telemetry went off, so this launch must leave no trace in the counts or the spool.
  context.recordEvent({ name: "app.launch" });
  expect(summarizeObservatory(dataDir)).toMatchObject({ launches: 0, spoolBytes: 0 });
  expect(settings.profile.telemetryDeviceId).toBeUndefined();

  await request("setTelemetryEnabled", { enabled: true });
  expect(summarizeObservatory(dataDir).consentGrantedAt).toMatch(/Z$/);
});

test("the runner learns a changed preference", async () => {
  const { context, request } = await openSettings();
  // The number 0 is taken as off and reaches the environment as the string "0".
  await request("setAutoContinue", { enabled: 0 });
  expect(process.env.ZOVA_AUTO_CONTINUE).toBe("0");
  expect(context.restartRunnerForEnvPreference).toHaveBeenCalledWith("auto-continue change");
  // The environment belongs to the whole process and would reach later tests.
  delete process.env.ZOVA_AUTO_CONTINUE;
});
