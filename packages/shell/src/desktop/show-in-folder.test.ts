/*
 * Runs `showInFolder` without a bus, with a script in place of xdg-open that records its argument,
 * to see which path would be opened.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { showInFolder } from "./show-in-folder.ts";

test("without a file manager on the bus the folder opens, and never a file", async () => {
  const folder = mkdtempSync(join(tmpdir(), "zova-folder-"));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  const [file, opened] = [join(folder, "page.html"), join(folder, "opened")];
  writeFileSync(file, "");
  // It comes first on the PATH below, so no real program opens.
  writeFileSync(join(folder, "xdg-open"), `#!/bin/sh\nprintf %s "$1" > "${opened}"\n`, { mode: 0o755 });
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);

  // The parent of this path is the page itself, a file, so it must be refused.
  await expect(showInFolder(join(file, "x"), Promise.resolve(null))).rejects.toThrow("There is no folder");
  await showInFolder(file, Promise.resolve(null));
  // The call settles when the script starts, which may be before it has written anything.
  await vi.waitUntil(() => existsSync(opened) && readFileSync(opened, "utf8"));
  expect(readFileSync(opened, "utf8")).toBe(folder);
});
