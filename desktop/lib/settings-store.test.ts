/*
 * Checks that saving settings neither undoes what others wrote nor leaves a broken file. The first
 * tests use a store in this process; the last group bundles a small writer script once and runs it
 * as separate Node processes, which can save at the same time and be killed midway. Writers work
 * on the current test's directory, while the script has its own, which lasts for the whole group.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { readSettingsFile, settingsLockPath, settingsPath } from "@zova/client/settings-file";
import { build } from "vite";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { loadSettingsWithSettledHealth } from "./settings-profile.ts";
import { createSettingsStore } from "./settings-store.ts";

let dataDir: string;
beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), "zova-settings-"));
});
afterEach(() => rmSync(dataDir, { recursive: true, force: true }));

const openStore = async () => createSettingsStore(dataDir, await loadSettingsWithSettledHealth(dataDir));
const fields = () => readSettingsFile(dataDir).fields;

test("a save keeps members it doesn't know, and the file is its owner's alone", async () => {
  // Holds an unknown member, two that a save must drop, and a mode wider than the one a save must
  // leave.
  writeFileSync(settingsPath(dataDir), '{"later":{"a":1},"agentToken":"old","fullAuto":true,"autoUpdate":true}', {
    mode: 0o644,
  });
  const store = await openStore();
  // These stand for tokens taken over from the brain; only operatorApiToken may reach the file.
  store.change({ apiToken: "the brain's", agentToken: "the brain's" });
  store.operatorApiToken = "mine";
  store.save();
  expect(fields()).toMatchObject({ later: { a: 1 }, apiToken: "mine", autoUpdate: true, pollIntervalMs: 5000 });
  // The address is missing because nobody chose one: it is saved only while apiBaseExplicit is
  // true.
  for (const member of ["agentToken", "fullAuto", "fullAutoVendors", "apiBase"])
    expect(fields()).not.toHaveProperty(member);
  // The mask drops the bits for the file's type and keeps the permissions.
  expect(statSync(settingsPath(dataDir)).mode & 0o777).toBe(0o600);
});

test("a consent that was withdrawn meanwhile stays withdrawn", async () => {
  const store = await openStore();
  // Written after the store was opened, as another process would do it. The store still holds the
  // default of true, which its save must not carry into the file.
  writeFileSync(settingsPath(dataDir), '{"telemetryEnabled":false}');
  expect(store.profile.telemetryEnabled).toBe(true);
  store.save();
  expect(fields()?.telemetryEnabled).toBe(false);
  store.syncConsent();
  expect(store.profile.telemetryEnabled).toBe(false);
});

test("a save that nobody asked for only logs its refusal, without secrets", async () => {
  const store = await openStore();
  // Made after loading, so it is the save itself that meets the lock.
  mkdirSync(settingsLockPath(dataDir));
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  expect(() => store.save()).toThrow(settingsLockPath(dataDir));
  expect(store.saveBestEffort("brain coordinates moved")).toBe(false);
  expect(error.mock.lastCall?.[0]).toMatch(/^\[settings\] could not persist settings \(brain coordinates moved\): /);
  error.mockRestore();
  expect(fields()).toBeUndefined();
});

describe("real processes", () => {
  let scripts: string;
  const children = new Set<ChildProcess>();

  beforeAll(async () => {
    scripts = mkdtempSync(join(tmpdir(), "zova-writer-"));
    const entry = join(scripts, "writer.ts");
    // Escapes the path, backslashes for instance, for the quoted imports below; the slice takes
    // off the quotes that stringify adds.
    const lib = JSON.stringify(import.meta.dirname).slice(1, -1);
    // The script's interval keeps its process alive: the wait for a lock during loading uses a
    // timer that doesn't, so Node could exit before the first save. "started" is printed only once
    // that save is done.
    writeFileSync(
      entry,
      `import { loadSettingsWithSettledHealth } from "${lib}/settings-profile.ts";
       import { createSettingsStore } from "${lib}/settings-store.ts";
       const [dataDir, member, last, size] = process.argv.slice(2);
       const alive = setInterval(() => {}, 1000);
       const store = createSettingsStore(dataDir, await loadSettingsWithSettledHealth(dataDir));
       for (let count = 1; count <= Number(last); count++) {
         store.change({ [member]: count, filler: String(count % 10).repeat(Number(size)) });
         store.save();
         if (count === 1) console.log("started");
         await new Promise((done) => setTimeout(done, 2));
       }
       clearInterval(alive);`,
    );
    // Dependencies are bundled in, because the script runs from a temporary directory without
    // node_modules. That directory also holds the entry, so it must not be emptied.
    await build({
      configFile: false,
      logLevel: "error",
      ssr: { noExternal: true, resolve: { conditions: ["source"] } },
      build: {
        ssr: entry,
        outDir: scripts,
        emptyOutDir: false,
        rolldownOptions: { output: { entryFileNames: "writer.mjs" } },
      },
    });
  });
  afterAll(() => {
    // Writers that a failed test left behind must end before their script is deleted.
    for (const child of children) child.kill("SIGKILL");
    rmSync(scripts, { recursive: true, force: true });
  });

  // The writer counts the member from 1 up to last with one save for each step; size is the length
  // of a filler that makes the file big.
  function startWriter(member: string, last: number, size = 0): ChildProcess {
    const child = spawn(process.execPath, [join(scripts, "writer.mjs"), dataDir, member, `${last}`, `${size}`], {
      stdio: ["ignore", "pipe", "inherit"],
    });
    children.add(child);
    return child;
  }

  test("two writers never lose a change", async () => {
    writeFileSync(settingsPath(dataDir), '{"first":0,"second":0}');
    // Both start before either is awaited, so that their saves can overlap. Each store holds an
    // ageing copy of the other's counter, and a save that wrote it back would undo the other's
    // progress.
    const ends = [startWriter("first", 40), startWriter("second", 40)].map((child) => once(child, "exit"));
    expect((await Promise.all(ends)).map(([code]) => code)).toEqual([0, 0]);
    expect(fields()).toMatchObject({ first: 40, second: 40 });
  });

  test("a killed writer leaves whole settings", async () => {
    for (let round = 0; round < 8; round++) {
      const writer = startWriter("count", 1e9, 200_000);
      // From here on a complete file exists, so the kill can only hit a later save.
      await once(writer.stdout!, "data");
      // Waits 0, 3, 6 and so on up to 21 ms, to hit the writer at different points.
      await wait(round * 3);
      writer.kill("SIGKILL");
      await once(writer, "exit");
      const { filler, count } = JSON.parse(readFileSync(settingsPath(dataDir), "utf8"));
      // Both members come from the same change(): a count of 13 needs 200,000 times the digit 3. A
      // mixture of two saves fails here, a cut-off file already in JSON.parse.
      expect(filler).toBe(String(count % 10).repeat(200_000));
      // It may have died while it held the lock, which only a person removes.
      rmSync(settingsLockPath(dataDir), { recursive: true, force: true });
    }
  });
});
