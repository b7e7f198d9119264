/*
 * Checks with real `sleep` processes whom the cleanup ends and whom it spares. The registry file
 * is rewritten by hand to play what a dead runner left, first with start times and then with a
 * family mark. The last part ends a child that this process itself tracks.
 */
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { FAMILY_MARK, startTimeOf } from "@zova/core/process-family";
import { expect, onTestFinished, test, vi } from "vitest";
import { endLeftoverPtyChildren, terminateLanePtyChildren, trackLanePtyChild } from "./pty-children.ts";

test("agents that a dead runner left behind are ended, strangers with their numbers aren't", async () => {
  const dataDir = mkdtempSync(join(tmpdir(), "zova-children-"));
  vi.stubEnv("ZOVA_DATA_DIR", dataDir);
  const [left, tracked, stranger] = [1, 2, 3].map(() => spawn("sleep", ["60"], { detached: true, stdio: "ignore" }));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    for (const child of [left, tracked, stranger]) child?.kill("SIGKILL");
    rmSync(dataDir, { recursive: true });
  });
  const registry = join(dataDir, "runner-children.json");
  const forget = trackLanePtyChild(left?.pid ?? 0);
  const saved = JSON.parse(readFileSync(registry, "utf8"));
  forget();
  // With no child left to remember, the file goes away too.
  expect(existsSync(registry)).toBe(false);

  // The saved entry has the true start time, so `left` is ended. The stranger's is false, as if
  // its number had been given to a new process.
  writeFileSync(registry, JSON.stringify({ ...saved, [String(stranger?.pid)]: { started: "1" } }));
  const ended = once(left!, "exit");
  endLeftoverPtyChildren();
  await ended;
  // Both codes are null only while the process runs.
  expect(stranger?.exitCode ?? stranger?.signalCode).toBeNull();

  // Its parent ended, and so did the tie between them.
  const script = "setsid sleep 61 >/dev/null 2>&1 & echo $!";
  const orphan = Number(execFileSync("sh", ["-c", script], { env: { ...process.env, [FAMILY_MARK]: "run-1" } }));
  // The number leads to the stranger, whose start time doesn't fit; only the mark leads to the
  // orphan.
  writeFileSync(registry, JSON.stringify({ [String(stranger?.pid)]: { started: "1", mark: "run-1" } }));
  endLeftoverPtyChildren();
  // The orphan is no child of this process, so there is no exit event to wait for.
  await vi.waitUntil(() => startTimeOf(orphan) === undefined, 10_000);
  expect(stranger?.exitCode ?? stranger?.signalCode).toBeNull();

  trackLanePtyChild(tracked?.pid ?? 0);
  const terminated = once(tracked!, "exit");
  terminateLanePtyChildren();
  await terminated;
});
