/*
 * Starts a program in a Node process of its own, reaches its window through the tap, then kills
 * the program and expects its Chromium to end too. It needs a Chromium and the built shell, and is
 * skipped without them.
 */
import { spawn } from "node:child_process";
import { existsSync, mkdtempSync, readlinkSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";
import { findChromium } from "../find-chromium.ts";
import { tapChromium } from "./tap-chromium.ts";

const built = fileURLToPath(new URL("../../dist/index.js", import.meta.url));

const isAlive = (pid: number): boolean => {
  try {
    // Signal 0 is not delivered: it asks whether the process exists, and throws when it doesn't.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

test.skipIf(!findChromium() || !existsSync(built))(
  "a program's windows can be driven, and end with it however it ends",
  async () => {
    const dir = mkdtempSync(join(tmpdir(), "zova-program-"));
    const profileDir = join(dir, "profile");
    writeFileSync(join(dir, "index.html"), "<!doctype html><button>Press</button>");
    const program = `
    import { startShell } from ${JSON.stringify(built)};
    const shell = await startShell({ profileDir: ${JSON.stringify(profileDir)}, pageDir: ${JSON.stringify(dir)},
      bridgeSource: "var bridge = { expose() {} }", headless: true, log() {} });
    const window = await shell.openWindow({ page: "index.html#main", width: 800, height: 600, background: "#ffffff" });
    await window.show();`;

    // Comes before the program, which needs the tap's environment to start the Chromium that the
    // test can reach.
    const tap = await tapChromium();
    const child = spawn(process.execPath, ["--input-type=module", "-e", program], { env: tap.env, stdio: "inherit" });
    const page = await tap.window("#main");
    await page.click("button", "Press");
    expect(await page.evaluate("[innerWidth, innerHeight]")).toEqual([800, 600]);

    // The lock is a link whose target ends in the process id: "my-host-1234" gives 1234, whatever
    // hyphens come before.
    const chromium = Number(readlinkSync(join(profileDir, "SingletonLock")).split("-").at(-1));
    expect(isAlive(chromium)).toBe(true);
    // SIGKILL leaves the program no chance to clean up, so Chromium has to end without being told
    // to.
    child.kill("SIGKILL");
    await expect.poll(() => isAlive(chromium), { timeout: 5000 }).toBe(false);
    await tap.close();
    rmSync(dir, { recursive: true, force: true, maxRetries: 5 });
  },
);
